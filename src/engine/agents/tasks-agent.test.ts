/*
 * Runs TasksAgent against small shell scripts that bear the names of the agents' programs, in a
 * home folder made anew for each test. The choice goes in through the area's own method, the
 * question through ask, whose result names the agent that answered. A script that exits with 1
 * plays an agent that fails.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, assert, beforeEach, test } from 'vitest';
import type { TasksAgentState, TasksChoice } from '../../shared/tasks-agent.ts';
import type { Method } from '../method.ts';
import { TasksAgent } from './tasks-agent.ts';

let home: string;
let env: Record<string, string>;

const put = (name: string, script: string): void =>
  writeFileSync(join(home, 'bin', name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });

beforeEach(() => {
  home = mkdtempSync('/tmp/kt-');
  mkdirSync(join(home, 'bin'));
  const path = `${join(home, 'bin')}:/usr/bin:/bin`;
  // The greeting opens an answer mark and never closes it, so what the start-up file prints looks
  // like the beginning of an answer.
  writeFileSync(join(home, '.bash_profile'), `PATH=${path}\necho '<resposta>Bem-vindo'\n`);
  // Built from nothing instead of process.env, so that keys and sign-ins of whoever runs the tests
  // do not decide which agent comes first.
  env = { HOME: home, SHELL: '/bin/bash', PATH: path, CLAUDE_CONFIG_DIR: home, CODEX_HOME: home };
});

afterEach(() => rmSync(home, { recursive: true, force: true }));

/**
 * Output of "[]" and "eu" on two lines gives "eu"; empty output gives null, not an empty string.
 */
const last = (output: string): string | null => output.trim().split('\n').at(-1) || null;
const ask = async (tasks: TasksAgent): Promise<string> =>
  (await tasks.ask({ question: 'Quem?', timeout: 20_000, read: last })).agent;
const choose = async (tasks: TasksAgent, choice: TasksChoice, refresh?: true): Promise<TasksAgentState> => {
  const { parse, run } = tasks.area.methods['tasks.agent'] as Method;
  return run(parse({ choice, ...(refresh && { refresh }) }) as never) as Promise<TasksAgentState>;
};

/**
 * Each of the keys is set to "k" in the environment and counts as a sign-in: with OPENAI_API_KEY
 * alone, "auto" puts codex before claude.
 */
const CASES: [what: string, choice: TasksChoice, programs: string[], keys: string[], who: string][] = [
  ['Claude Code before Codex', 'auto', ['claude', 'codex'], [], 'claude'],
  ['whoever is signed in before that', 'auto', ['claude', 'codex'], ['OPENAI_API_KEY'], 'codex'],
  ['the person’s choice before all', 'codex', ['claude', 'codex'], ['ANTHROPIC_API_KEY'], 'codex'],
  ['another one when the chosen is not there', 'codex', ['claude'], [], 'claude'],
];

test.each(CASES)('%s does the tasks', async (_, choice, programs, keys, who) => {
  for (const name of programs) put(name, 'echo "[]"; echo eu');
  const tasks = new TasksAgent({ ...env, ...Object.fromEntries(keys.map((key) => [key, 'k'])) }, home);
  assert.equal((await choose(tasks, choice)).using, who);
  assert.equal(await ask(tasks), who);
});

// The first ask finds codex without a refresh, because an empty list makes it look again. Claude,
// installed later, needs the refresh, since the earlier look is kept. Under "auto" its failure
// passes the question on to codex; once claude is chosen, the same failure rejects.
test('an agent that was installed meanwhile is found, and one that fails gives way only when nobody was chosen', async () => {
  const tasks = new TasksAgent(env, home);
  assert.isNull((await choose(tasks, 'auto')).using);
  put('codex', 'echo "[]"; echo eu');
  assert.equal(await ask(tasks), 'codex');
  put('claude', 'exit 1');
  assert.equal((await choose(tasks, 'auto', true)).using, 'claude');
  assert.equal(await ask(tasks), 'codex');
  await choose(tasks, 'claude');
  assert.equal(await ask(tasks).catch(() => 'nobody'), 'nobody');
});

test('Codex answers without the servers of tools that the person has given it', async () => {
  // The list names the server "mail", whose transport has a "name" of its own. Only the outer one
  // may be switched off: an argument about "x" fails, and so does a call that leaves "mail" on.
  put(
    'codex',
    `if [ "$1" = mcp ]; then printf '[\\n  {\\n    "name": "mail",\\n    "transport": {\\n      "name": "x"\\n    }\\n  }\\n]\\n'; exit; fi
case "$*" in *mcp_servers.x.*) exit 1;; *mcp_servers.mail.enabled=false*) echo eu;; *) exit 1;; esac`,
  );
  assert.equal(await ask(new TasksAgent(env, home)), 'codex');
});
