// A test waits for what will come: on a busy machine that may take much longer than the second which the runner allows.
import { vi } from 'vitest';

const PATIENCE = 10_000;
const { waitFor } = vi;

vi.waitFor = (callback, options) => waitFor(callback, options ?? PATIENCE);
