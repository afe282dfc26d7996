// One home for this computer and for a server, with a program that stands in for every coding agent, and with the
// person's own tmux.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Target } from '../src/shared/target.ts';
import { until, type TestTerminal } from './engine.ts';
import { SSHServer } from './ssh-server.ts';

export const HERE: Target = { kind: 'local' };
export const THERE: Target = { kind: 'host', alias: 'areia' };
export const MACHINES = [
  ['this computer', HERE],
  ['a server', THERE],
] as const;

/** Its title tells that it works, as those of the real ones do. */
const OBEDIENT = `#!/bin/bash
echo '[pronto]'
work() {
  printf '\\033]0;\u280b\\007'
  eval "$1"
  printf '\\033]0;\\007'
}
work "$(sed -n '/^\\[Kestrun/,/^(/{/^[[(]/!p}' <<<"\${!#}")"
while IFS= read -r line; do work "$line"; done
`;

const AGENTS = ['claude', 'codex', 'cursor-agent', 'agy'];
export const PROJECTS = ['loja', 'site'];

export class AgentHome {
  readonly server = new SSHServer();
  readonly path = this.server.home;
  private orders = 0;
  private jobs = 0;
  /** For a program that runs in it. */
  readonly env = { HOME: this.path, TMUX_TMPDIR: this.server.folder, SHELL: '/bin/bash' };

  async open(): Promise<this> {
    await this.server.start();
    for (const folder of ['bin', ...PROJECTS]) mkdirSync(join(this.path, folder));
    for (const name of AGENTS)
      symlinkSync(join(import.meta.dirname, 'stand-in-agent.mjs'), join(this.path, 'bin', name));
    // a log-in shell sets the path anew
    writeFileSync(join(this.path, '.bash_profile'), `PATH=${this.path}/bin:${process.env.PATH}\nPS1='pronto> '\n`);
    writeFileSync(join(this.path, '.bashrc'), 'echo "Bem-vindo!"; echo\n'); // also before what a command on a server prints
    return this;
  }

  /** In place of an agent by this name: one that runs what it is told, also with its command line. */
  makeObedient(program: string): void {
    rmSync(join(this.path, 'bin', program));
    writeFileSync(join(this.path, 'bin', program), OBEDIENT, { mode: 0o755 });
  }

  /** Work for a stand-in: the line to type, and what ends it. */
  work(): { line: string; done(): void } {
    const file = join(this.path, `done-${++this.jobs}`);
    return { line: `work ${file}`, done: () => writeFileSync(file, '') };
  }

  /** What a command of such an agent printed, and its code. */
  async order(agent: TestTerminal, command: string): Promise<string> {
    const file = join(this.path, `said-${++this.orders}`);
    agent.type(`{ ${command}; } >${file}.new 2>&1; echo "code:$?" >>${file}.new; mv ${file}.new ${file}\r`);
    await until(command, () => existsSync(file));
    return readFileSync(file, 'utf8').trimEnd();
  }

  /** Runs the person's own tmux, and answers what it prints. */
  tmux(...args: readonly string[]): string {
    const env = { ...process.env, ...this.env, TMUX: undefined };
    return spawnSync('tmux', args, { env, encoding: 'utf8' }).stdout;
  }

  async dispose(): Promise<void> {
    this.tmux('kill-server');
    await this.server.dispose();
  }
}

/** What a stand-in tells when it opens. */
export async function opened(terminal: TestTerminal, from = 0) {
  const line = /\[([a-z-]+) (\w+):(\S+) in:(\S+) of:(\S+) key:(\S+) lamp:(\S+)\]/;
  const shown = (): string => terminal.text.slice(from).replace(/\r?\n/g, '');
  await until('the agent', () => line.test(shown()));
  const [, program, how, id, folder, root, key, lamp] = line.exec(shown())!;
  return { program, how, id: id!, folder, root, key, lamp };
}

export async function say(terminal: TestTerminal, text: string): Promise<void> {
  terminal.type(`${text}\r`);
  await until('an answer', () => terminal.text.includes(`[heard ${text}]`));
}
