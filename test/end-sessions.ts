import { spawnSync } from 'node:child_process';
import { join } from 'node:path';

/** Ends the tmux of an engine's folder. A shell in the middle of a loop would live on without its terminal, and spin. */
export function endSessions(folder: string): void {
  const tmux = (...args: string[]): string =>
    spawnSync('tmux', ['-S', join(folder, 'engine/tmux.sock'), ...args], { encoding: 'utf8' }).stdout ?? '';
  for (const pid of tmux('list-panes', '-a', '-F', '#{pane_pid}').match(/\d+/g) ?? []) {
    spawnSync('pkill', ['-HUP', '-P', pid]);
  }
  tmux('kill-server');
}
