// `vi.waitFor` waits for a second unless it is told otherwise: too short for a busy machine.
import { vi } from 'vitest';
import { PATIENCE } from './patience.ts';

const { waitFor } = vi;

vi.waitFor = (callback, options = {}) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout: PATIENCE, ...options });
