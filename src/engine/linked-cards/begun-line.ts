import { setTimeout as pause } from 'node:timers/promises';
import type { Look, Pane } from '../sessions/pane.ts';

/** A busy computer takes its time to show what was pressed. */
const PATIENCE_MS = 3000;
const LOOK_MS = 20;

type Shell = Pick<Pane, 'look' | 'press'>;

/** How the screen looks once these keys have moved the cursor. */
async function pressed(shell: Shell, from: Look, ...keys: readonly string[]): Promise<Look> {
  await shell.press(...keys);
  for (const end = performance.now() + PATIENCE_MS; ; await pause(LOOK_MS)) {
    const look = (await shell.look()) ?? from;
    if (look.x !== from.x || look.y !== from.y || performance.now() > end) return look;
  }
}

const textOf = ({ rows }: Look): string => rows.join('\n').trimEnd();

/**
 * Whether something stands at a shell's prompt already: it is taken away to find out, and given back. With a blank behind it,
 * since shells ring the bell when there is nothing to take away.
 */
export async function isBegun(shell: Shell): Promise<boolean> {
  const before = await shell.look();
  if (!before) return false;
  const longer = await pressed(shell, before, 'C-e', 'Space');
  const empty = await pressed(shell, longer, 'C-u');
  if (textOf(empty) === textOf(before)) return false;
  await shell.press('C-y', 'BSpace');
  return true;
}
