// Stands in for the server that Codex offers other programs: JSON-RPC, a message on each line. "rode COMANDO" asks for leave
// first, "trabalhe MS" takes its time, "edite" changes a file; it answers everything.
import { randomUUID } from 'node:crypto';
import { appendFileSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';

const cwd = process.cwd();
const root = process.env.CODEX_HOME ?? join(process.env.HOME, '.codex');
/**
 * One folder for each day, by UTC, as year/month/day. It is settled once at the start, so
 * conversations are looked for in that day's folder only.
 */
const folder = join(root, 'sessions', new Date().toISOString().slice(0, 10).replaceAll('-', '/'));
const print = (record) => process.stdout.write(`${JSON.stringify(record)}\n`);
const tell = (method, params) => print({ method, params });
const asked = new Map();
let thread = '';
let items = [];
let stop = () => {};

/**
 * The name of a new file holds the second in which it was made. Looking for the id first keeps
 * later records in the same file instead of starting another one a second later.
 */
const fileOf = (id) => {
  const known = existsSync(folder) && readdirSync(folder).find((name) => name.includes(id));
  return join(folder, known || `rollout-${new Date().toISOString().slice(0, 19).replaceAll(':', '-')}-${id}.jsonl`);
};
const keep = (...records) => {
  mkdirSync(folder, { recursive: true });
  const now = new Date().toISOString();
  for (const record of records) appendFileSync(fileOf(thread), `${JSON.stringify({ timestamp: now, ...record })}\n`);
};
const started = (item) => tell('item/started', { threadId: thread, item });
/**
 * Each finished item goes to three places: the list in memory, the file from which thread/resume
 * reads it back, and the other program.
 */
const completed = (item) => {
  items.push(item);
  keep({ type: 'stand_in', item });
  tell('item/completed', { threadId: thread, item });
};

const ask = (method, params) => {
  // Numbered by the finished items: in a fresh thread the user's message is the first, so a
  // command in that turn asks with id 1001. No item is finished while it waits, and the next
  // request comes after at least one more.
  const id = items.length + 1000;
  print({ id, method, params });
  return new Promise((resolve) => asked.set(id, resolve));
};

const orders = {
  async rode(command) {
    const item = {
      id: randomUUID(),
      type: 'commandExecution',
      command: `/bin/bash -lc '${command}'`,
      commandActions: [],
    };
    started({ ...item, status: 'inProgress' });
    const { decision } = await ask('item/commandExecution/requestApproval', { itemId: item.id, command: item.command });
    tell('item/commandExecution/outputDelta', { itemId: item.id, delta: 'um pouco' });
    if (decision === 'decline') return completed({ ...item, status: 'declined' });
    // Any decision but "decline" counts as leave, and its name comes back as the output, so that a
    // test can see which one arrived.
    completed({ ...item, status: 'completed', exitCode: 0, aggregatedOutput: decision });
  },
  edite() {
    const changes = [
      { path: join(cwd, 'a.ts'), kind: { type: 'update' }, diff: '@@ -1,2 +1,2 @@\n x\n-velho\n+novo\n' },
    ];
    completed({ id: randomUUID(), type: 'fileChange', changes, status: 'completed' });
  },
  // Time running out gives undefined, an interrupt gives "stopped"; by that word the turn knows
  // that it must end as interrupted, without an answer.
  trabalhe: (time) => Promise.race([pause(Number(time)), new Promise((resolve) => (stop = resolve))]),
};

async function turn(id, input) {
  const said = input.map(({ text }) => text).join(' ');
  let status = 'completed';
  tell('turn/started', { threadId: thread, turn: { id, status: 'inProgress' } });
  completed({ id: randomUUID(), type: 'userMessage', content: input });
  const [order, ...rest] = said.split(' ');
  if ((await orders[order]?.(rest.join(' '))) === 'stopped') status = 'interrupted';
  else {
    const item = { id: randomUUID(), type: 'agentMessage', text: `Ouvi: ${said}` };
    started({ ...item, text: '' });
    tell('item/agentMessage/delta', { itemId: item.id, delta: 'Ouvi' });
    completed(item);
  }
  tell('turn/completed', { threadId: thread, turn: { id, status } });
}

/**
 * Sets the thread that all later notices and kept records name, so it has to run before anything
 * is kept.
 */
const begin = (id, turns = []) => {
  thread = id;
  return { thread: { id, turns }, cwd, model: 'gpt', sandbox: { type: 'workspaceWrite' }, reasoningEffort: 'medium' };
};

const methods = {
  initialize: () => ({ userAgent: 'stand-in' }),
  'model/list': () => ({ data: [{ id: 'gpt', model: 'gpt', displayName: 'GPT' }] }),
  'thread/start'() {
    const result = begin(randomUUID());
    keep({ type: 'session_meta', payload: { id: thread, timestamp: new Date().toISOString(), cwd, source: 'vscode' } });
    return result;
  },
  'thread/resume'({ threadId }) {
    const lines = readFileSync(fileOf(threadId), 'utf8').trim().split('\n');
    // Lines without an item, such as session_meta, add nothing to the list.
    items = lines.flatMap((line) => JSON.parse(line).item ?? []);
    return begin(threadId, [{ id: 't', items }]);
  },
  'turn/start'({ input }) {
    const id = randomUUID();
    // Put off to a later tick, so that the reply with the turn's id is printed before
    // turn/started.
    setTimeout(() => turn(id, input));
    return { turn: { id } };
  },
  'turn/interrupt'() {
    stop('stopped');
    return {};
  },
};

const lines = createInterface({ input: process.stdin });
lines.on('line', (line) => {
  const { id, method, params, result } = JSON.parse(line);
  // Without a method it is an answer to a request made here; with a method but no id it is a
  // notice, which gets no reply.
  if (method === undefined) return asked.get(id)?.(result);
  if (id === undefined) return;
  const run = methods[method];
  print(run ? { id, result: run(params) } : { id, error: { code: -32601, message: `unknown: ${method}` } });
});
lines.on('close', () => process.exit(0));
