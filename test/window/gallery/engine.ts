/*
 * Shows what the window says while the engine is gone, and brings the engine back afterwards.
 */
import { renameSync } from 'node:fs';
import { join } from 'node:path';
import type { Screens } from './stage.ts';

export const engine: Screens = {
  'engine-away': async (stage) => {
    const { app } = stage;
    await stage.show('Shop');
    const program = join(app.folder, 'dist/engine/kest-engine');
    // Moved away before the process is killed, so that it cannot be started again from its usual
    // place.
    renameSync(program, `${program}.away`);
    process.kill(app.enginePid);
    stage.after = async () => {
      // The program must be back in place before the app starts again.
      renameSync(`${program}.away`, program);
      await app.end();
      await app.again(); // it starts the engine
    };
    await app.until(`__kest.status !== 'ready'`);
    await stage.page.waitForTimeout(3000);
    return stage.page.locator('#engine-state');
  },
};
