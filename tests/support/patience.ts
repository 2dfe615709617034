import { vi } from 'vitest';

/** In milliseconds. A busy machine is slow, and only a failure takes that long. */
const PATIENCE = 15_000;

const { waitFor, waitUntil } = vi;
vi.waitFor = (check, options = PATIENCE) => waitFor(check, options);
vi.waitUntil = (check, options = PATIENCE) => waitUntil(check, options);
