import { rm } from 'node:fs/promises';

/** Programs write until their last moment, also into what was emptied already. `rmSync` would not look for that again. */
export const removeFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true, maxRetries: 12, retryDelay: 100 });
