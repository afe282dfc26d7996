#!/usr/bin/env node
// Stands in for a coding agent, by the name under which it is started. It answers each line that is typed, and keeps its
// conversations in the form of the real ones (those of cursor-agent and agy are nobody else's to read). A line that begins
// with "work" keeps it busy for so many milliseconds, or until that file is there; "ask" makes it wait for a permission, which
// the next line gives; "run" has it run the rest as a command, and write into the file "ran" at home what that printed;
// "/resume" takes it to another conversation.
import { exec, execSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { appendFileSync, mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { createInterface } from 'node:readline';

const program = basename(process.argv[1]);
const args = process.argv.slice(2);
const { env } = process;
const home = env.HOME ?? env.USERPROFILE;
const cwd = process.cwd();
const now = () => new Date().toISOString();
const after = (...names) => args.find((_, index) => names.includes(args[index - 1]));

const agents = {
  claude: {
    root: env.CLAUDE_CONFIG_DIR ?? join(home, '.claude'),
    resumed: () => after('--resume', '-r'),
    key: () =>
      args.includes('--settings') &&
      execSync(JSON.parse(after('--settings')).apiKeyHelper, { encoding: 'utf8' }).trim(),
    file: (root, id) => join(root, 'projects', cwd.replace(/[^a-zA-Z0-9]/g, '-'), `${id}.jsonl`),
    begin: () => [],
    said: (id, text) => [
      {
        parentUuid: null,
        isSidechain: false,
        type: 'user',
        message: { role: 'user', content: text },
        timestamp: now(),
        cwd,
        sessionId: id,
      },
      {
        isSidechain: false,
        type: 'assistant',
        message: { role: 'assistant', content: [{ type: 'text', text: 'ok' }] },
        cwd,
        sessionId: id,
      },
    ],
    farewell: (id) => `claude --resume ${id}`,
  },
  codex: {
    root: env.CODEX_HOME ?? join(home, '.codex'),
    resumed: () => after('resume'),
    key: () => /env_key="(\w+)"/.exec(args.join(' ')) && env[/env_key="(\w+)"/.exec(args.join(' '))[1]],
    file(root, id) {
      const folder = join(root, 'sessions', now().slice(0, 10).replaceAll('-', '/'));
      const known = exists(folder) && readdirSync(folder).find((name) => name.includes(id));
      return join(folder, known || `rollout-${now().slice(0, 19).replaceAll(':', '-')}-${id}.jsonl`);
    },
    begin: (id) => [{ timestamp: now(), type: 'session_meta', payload: { id, timestamp: now(), cwd, source: 'cli' } }],
    said: (_, text) => [
      { timestamp: now(), type: 'event_msg', payload: { type: 'user_message', message: text } },
      { timestamp: now(), type: 'event_msg', payload: { type: 'agent_message', message: 'ok' } },
      {
        timestamp: now(),
        type: 'event_msg',
        payload: { type: 'task_complete', turn_id: randomUUID(), last_agent_message: 'ok' },
      },
    ],
    farewell: (id) => `codex resume ${id}`,
  },
  'cursor-agent': {
    resumed: () => after('--resume'),
    key: () => null,
    farewell: (id) => `cursor-agent --resume ${id}`,
  },
  agy: { resumed: () => after('--conversation'), key: () => null, farewell: (id) => `agy --conversation ${id}` },
};

function exists(path) {
  return statSync(path, { throwIfNoEntry: false }) !== undefined;
}

if (args.includes('features')) process.exit(0); // it knows every option
if (args.includes('-p')) {
  process.stdin.resume().on('end', () => console.log('Menu do site'));
} else if (args.includes('--print')) {
  await import('./stand-in-claude-chat.mjs');
} else {
  const agent = agents[program];
  if (args.includes('--continue')) process.exit(1); // it never has a last conversation
  const resumed = agent.resumed();
  let id = resumed ?? randomUUID();
  const { root } = agent;
  let path = root && agent.file(root, id);
  if (resumed && path && !exists(path)) {
    console.log(`No conversation found with session ID: ${resumed}`);
    process.exit(1);
  }
  const status = join(root ?? '/', 'sessions', `${process.pid}.json`);
  const write = (lines) => {
    mkdirSync(join(path, '..'), { recursive: true });
    for (const line of lines) appendFileSync(path, `${JSON.stringify(line)}\n`);
  };
  const tell = {
    claude(doing) {
      mkdirSync(join(status, '..'), { recursive: true });
      const told = { working: 'busy', asking: 'waiting', still: 'idle' }[doing];
      const more = { statusUpdatedAt: Date.now(), ...(doing === 'asking' && { waitingFor: 'permission prompt' }) };
      writeFileSync(status, JSON.stringify({ pid: process.pid, sessionId: id, cwd, status: told, ...more }));
    },
    codex(doing) {
      const sign = { working: '⠋ ', asking: '[ ! ] Action Required | ', still: '' }[doing];
      process.stdout.write(`\x1b]0;${sign}${basename(cwd)}\x07`);
    },
  }[program];
  let spinner;
  const show = (doing) => {
    tell?.(doing);
    clearInterval(spinner);
    if (doing === 'working') spinner = setInterval(() => process.stdout.write('.'), 200);
  };
  const greet = (how) => {
    show('still');
    console.log(`[${program} ${how}:${id} in:${cwd} of:${root} key:${agent.key() || 'none'} lamp:${env.LAMP}]`);
  };
  greet(resumed ? 'resumed' : 'new');
  let begun = Boolean(resumed);
  const hear = async (text) => {
    const [order, time] = text.replace(/^\[Kestrun.*\n+/, '').split(/\s/);
    if (order === 'ask') return show('asking');
    if (order === 'run')
      return exec(text.slice(4), (error, out, err) =>
        writeFileSync(join(home, 'ran'), `${out}${err}[code ${error?.code ?? 0}]`),
      );
    if (order === '/resume') {
      id = time;
      path = agent.file(root, id);
      begun = true;
      return greet('resumed');
    }
    if (order === 'work') {
      show('working');
      const rest = (ms) => new Promise((resolve) => setTimeout(resolve, ms));
      if (Number(time)) await rest(Number(time));
      else while (!exists(time)) await rest(50);
    }
    if (path) write([...(begun ? [] : agent.begin(id)), ...agent.said(id, text)]);
    begun = true;
    console.log(`[heard ${text}]`);
    show('still');
  };
  createInterface({ input: process.stdin }).on('line', hear);
  const first = args.at(-1); // what it is told with its command line
  if (first?.startsWith('[Kestrun')) void hear(first);
  let presses = 0;
  process.on('SIGINT', () => {
    setTimeout(() => presses--, 700); // a later one is the first again
    if (++presses < 2) return console.log('Press Ctrl-C again to exit');
    if (program === 'claude') rmSync(status);
    console.log(`Resume this session with:\n${agent.farewell(id)}`);
    process.exit(0);
  });
}
