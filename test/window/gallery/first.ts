/*
 * Reloads the window and hands over the sheet that it shows afterwards.
 */
import type { Screens } from './stage.ts';

export const first: Screens = {
  'first-workspace': async (stage) => {
    await stage.reload();
    const sheet = stage.sheet();
    await sheet.waitFor();
    return sheet;
  },
};
