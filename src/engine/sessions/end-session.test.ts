// Real sessions in containers, which number their terminals as this computer does.
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { runProgram } from '../run-program.ts';
import type { Machine } from '../terminals/machine.ts';
import { endSession } from './end-session.ts';
import { runningSessions } from './running.ts';

const folder = mkdtempSync('/tmp/ke-');
const sockets = ['own', 'other'].map((name) => join(folder, name)) as [string, string];

const tmux = (socket: string, ...args: string[]): string =>
  execFileSync('tmux', ['-S', socket, ...args], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim();

/** A container begins with terminals of its own. */
const contained = (...command: string[]): string[] => {
  const terminals =
    'mount -t devpts -o newinstance,ptmxmode=666 devpts /dev/pts && mount --bind /dev/pts/ptmx /dev/ptmx';
  return ['-Urm', 'sh', '-c', `${terminals} && exec "$@"`, 'sh', ...command];
};

afterAll(() => {
  for (const socket of sockets) spawnSync('tmux', ['-S', socket, 'kill-server']);
  rmSync(folder, { recursive: true });
});

test.skipIf(spawnSync('unshare', contained('true')).status !== 0)(
  'what runs in a container, in a terminal of the same name, is no part of a session and outlives it',
  async () => {
    const agent = join(folder, 'claude');
    symlinkSync('/bin/sleep', agent);
    const [own, other] = sockets;
    for (const [socket, program] of [
      [own, 'sleep'],
      [other, agent],
    ] as const) {
      execFileSync('unshare', contained('tmux', '-S', socket, '-f', '/dev/null', 'new-session', '-d', program, '600'));
    }
    expect(tmux(own, 'list-panes', '-F', '#{pane_tty}')).toBe(tmux(other, 'list-panes', '-F', '#{pane_tty}'));

    const inside = ['nsenter', '--preserve-credentials', '-U', '-m', '-t', tmux(own, 'display', '-p', '#{pid}')];
    const machine = { run: (argv: readonly string[]) => runProgram([...inside, ...argv]) } as Machine;
    const servers = { socket: ['-S', own], personal: join(folder, 'none') };
    const [session] = await runningSessions(machine, servers);
    expect(session).toMatchObject({ command: 'sleep', agent: null });
    await endSession(machine, servers, session!);
    expect(tmux(other, 'list-panes', '-F', '#{pane_dead} #{pane_current_command}')).toBe('0 claude');
    expect(() => tmux(own, 'list-panes')).toThrow();
  },
);
