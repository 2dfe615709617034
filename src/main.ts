import './styles/base.css';
import { start } from './startup';

void start();
