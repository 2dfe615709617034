import './styles/base.css';
import { start } from './startup';

// Not from within this script's own run: for a stack trace from there, which a warning takes as well as
// an error, the browser parses all of the script once more.
queueMicrotask(() => void start());
