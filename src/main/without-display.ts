// On a machine without a display the window runs unseen. A picture shows the person what they would see.
import { writeFile } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import type { ShellWindow } from '../shell/index.ts';

/** The engine mostly answers within a fraction of this. */
const PATIENCE = 10_000;
/** From the engine's answer until the cards have drawn their content. */
const SETTLING = 1500;

export async function savePicture(window: ShellWindow, file: string, ready: () => boolean): Promise<void> {
  const limit = Date.now() + PATIENCE;
  while (!ready() && Date.now() < limit) await pause(50);
  await pause(SETTLING);
  await writeFile(file, await window.picture());
}
