// What the engine does around the chats of real agents: alerts, the queue, accounts, servers, and what lies beside the
// conversation.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, expect, test } from 'vitest';
import type { AgentAccount } from '../../src/shared/agent-accounts.ts';
import type { AttentionItem, Work } from '../../src/shared/attention.ts';
import type { ChatConnection } from '../../src/shared/chat.ts';
import type { SavedConversation } from '../../src/shared/conversations.ts';
import type { Target } from '../../src/shared/target.ts';
import { HERE, MACHINES, THERE } from '../agent-home.ts';
import { ChatPage } from '../chat-page.ts';
import { TestEngine, until, type TestClient } from '../engine.ts';
import { Network, settingsOf, SSHServer, trustServer } from '../ssh-server.ts';
import { allowing, COLS, RealAgents, ROWS, shows, write } from './real-agents.ts';

/**
 * Drives cards of the agents on this machine and on a host behind an SSH server, and checks what
 * the engine tells around a conversation: alerts, the queue, held and lost connections, accounts
 * and processes. The tests share one server, one engine and one client, while each makes cards of
 * its own. They run one after another, because some stop the engine or the server; whoever
 * restarts the engine must put a new client in the shared variable for those that follow. A test
 * posts through its page, then waits until the page's state or an alert shows the effect.
 */
const server = new SSHServer();
const agents = new RealAgents(server.home);
let engine: TestEngine;
let client: TestClient;

// The engine starts with the environment of the opened agents, and tmux keeps its sockets under
// the server's folder. The host is trusted last, since that goes through a connected client.
beforeAll(async () => {
  await server.start();
  await agents.open();
  engine = await new TestEngine({ ...agents.env, TMUX_TMPDIR: server.folder }).start();
  client = await engine.connect();
  await trustServer(client, settingsOf(server));
});

// The engine goes first, while the server and the agents' home it works with still exist.
afterAll(async () => {
  await engine.dispose();
  await server.dispose();
  await agents.dispose();
});

/**
 * Reads the shared client when it is called, so a chat made after a restart of the engine uses the
 * new connection.
 */
const chat = async (agent = 'claude', target: Target = HERE): Promise<ChatPage> =>
  new ChatPage(client, await client.card({ agent, target, directory: '~/work', chat: true })).attached();

/**
 * The agent answers plain words with "You said: " and the same words, so when this returns the
 * answer is on the page and not merely the message sent.
 */
const say = async (page: ChatPage, text: string): Promise<void> => {
  await page.send(text);
  await page.hears(`You said: ${text}`);
};

// The first value of a row only fills the title; the target decides on which machine the same
// steps run.
test.each(MACHINES)('a conversation with tools on %s', async (_, target) => {
  const page = await chat('claude', target);
  assert.equal(page.calls[0], 'reset');
  assert.deepInclude(page.info, { agent: 'claude', permissionMode: 'default' });
  await page.send('run touch made.txt');
  const request = await page.request();
  assert.deepInclude(request, { kind: 'permission', toolName: 'Bash' });
  await page.post('allow', { id: request.id });
  // The second answer to one request must be refused. The catch turns the rejection into its
  // message, so the comparison also fails if the engine accepts the answer twice.
  const twice = await page.post('allow', { id: request.id }).catch((error: Error) => error.message);
  assert.equal(twice, 'Isso não espera mais uma resposta.');
  await page.hears('It has run.');
  await page.send('several');
  // The last text may come before the turn is over, and the group is compared as a whole below, so
  // both are awaited.
  await allowing(page, () => page.texts.includes('All four have answered.') && !page.status.busy);
  const [group] = page.groups.values();
  // Four uses of tools fold into two lines: three runs and one read make the four that answered.
  // The single read names its file, while the three runs have a count and no subject.
  assert.deepEqual(group!.did, [
    { kind: 'run', count: 3 },
    { kind: 'read', count: 1, subject: 'notes.txt' },
  ]);
  assert.include(group, { failed: 0, waiting: false });
  // The group's own list of members must match the items that point to it, in the order of the
  // page as well.
  assert.deepEqual(
    page.sorted.filter((item) => item.group === group!.id).map(({ id }) => id),
    [...group!.members],
  );
});

/**
 * Asks the engine anew at each call, so it can be polled. Joining writes a missing part as
 * nothing: a card without an alert gives two spaces, not an empty string.
 */
async function alertOf(node: string): Promise<string> {
  const { items } = await client.ask<{ items: AttentionItem[] }>('attention.list');
  const { kind, reason, text } = items.find((item) => item.node === node) ?? {};
  return [kind, reason, text].join(' ');
}

test('the alert of a Codex terminal says for what it asks, and why it has stopped', async () => {
  const card = await client.card({ agent: 'codex', directory: '~/work' });
  const terminal = await client.attach(card, COLS, ROWS);
  await shows(terminal, /Ask Codex/);
  await write(terminal, 'run touch asked.txt');
  await expect.poll(() => alertOf(card.node), { timeout: 30_000 }).toBe('asking Pediu permissão touch asked.txt');
  // Escape turns the request down. The next order is written only when the screen shows the
  // interruption, or its keys would go to the open request.
  terminal.type('\x1b');
  await shows(terminal, /interrupted/i);
  await write(terminal, 'limit');
  // The kind stays "asking" for an agent that a usage limit has stopped; 429 is the HTTP status
  // for too many requests, and must stand somewhere in the text.
  await expect.poll(() => alertOf(card.node), { timeout: 30_000 }).toMatch(/^asking Parou: limite de uso .*429/);
});

test('a chat tells when its agent works, asks and has finished; messages also come from outside the page', async () => {
  const page = await chat();
  const { node } = page.card;
  const alert = () => alertOf(node);
  // Events pile up in the client, so the last one of this name tells the present state.
  const work = () => client.events.findLast(({ name }) => name === 'work.changed')!.payload as Work;
  // This goes through the client with the card's own fields, not through the page, yet the request
  // it leads to must reach the page.
  await client.ask('terminal.send', { ...page.card, text: 'run touch outside.txt' });
  const { id } = await page.request();
  await expect.poll(alert).toBe('asking Pediu permissão touch outside.txt');
  await page.post('allow', { id });
  await page.hears('It has run.');
  // A finished turn puts the agent's last words in the alert.
  await expect.poll(alert).toBe('done Terminou It has run.');
  await page.send('slow');
  // The interruption has to hit an answer that is being written, so the activity is awaited first.
  await expect.poll(() => work().status?.[node]).toMatchObject({ kind: 'activity', activity: { kind: 'answer' } });
  await page.post('interrupt');
  await expect.poll(() => work().cards).not.toContain(node);
  // A turn that the person stopped leaves no alert: three missing parts joined by spaces.
  assert.equal(await alert(), '  ');
  await page.send('plan');
  await expect.poll(alert, { timeout: 30_000 }).toBe('asking Pediu permissão Plan: a greeting');
});

test('an agent ends with its card', async () => {
  const page = await chat();
  // In the shell that the agent starts, $PPID is the process that started it, so the output names
  // the agent's own process.
  await page.send('run echo $PPID');
  await allowing(page, () => page.texts.includes('It has run.'));
  const pid = Number(page.tools[0]!.result!.stdout);
  // Seen alive first, or its absence below would prove nothing. On Linux a process has a folder in
  // /proc for as long as it exists.
  assert.isTrue(existsSync(`/proc/${pid}`));
  await page.intent({ kind: 'deleteNodes', nodes: [page.card.node] });
  await expect.poll(() => existsSync(`/proc/${pid}`), { timeout: 15_000 }).toBe(false);
});

test('what waits is dropped when the person stops the agent, and goes first when they hurry it', async () => {
  const page = await chat();
  await page.send('slow');
  await until('work', () => page.status.busy);
  await page.send('one');
  await page.send('two');
  // The slice leaves out "slow", which the agent has already taken; the other two wait behind it.
  assert.deepEqual(page.written.slice(1), ['one: queued', 'two: queued']);
  await page.post('interrupt');
  await until('the end', () => !page.status.busy);
  assert.deepEqual(page.written.slice(1), ['one: dropped', 'two: dropped']);

  await page.send('slow');
  await until('work', () => page.status.busy);
  await page.send('three');
  // The second argument hurries the message: "four" is sent after "three" but overtakes it, and
  // "three" is still answered afterwards rather than dropped.
  await page.send('four', true);
  await page.hears('You said: three');
  assert.deepEqual(page.texts.slice(-2), ['You said: four', 'You said: three']);
  assert.deepEqual(page.written.slice(-2), ['four: received', 'three: received']);
});

test('a chat goes on after a new start of the engine, with its draft and its choices', async () => {
  const page = await chat();
  await say(page, 'remember this');
  await page.post('model', { value: 'opus' });
  await until('the model', () => page.info.currentModel === 'opus');
  await page.post('draft', { text: 'not yet' });
  const pictures = [{ mediaType: 'image/png', data: 'iVBORw0KGgo=' }];
  await page.post('pictures', { images: pictures });
  await page.send('slow');
  await until('work', () => page.status.busy);
  await page.send('this waits');
  // The agent is busy, so the wish for the terminal can only be noted. It gives the restart below
  // one more thing to deal with.
  await page.face(false);
  await until('the wish for the terminal', () => page.last.switchPending);
  await engine.stop();
  await engine.start();
  // The old client belonged to the stopped engine; the tests after this one use the new one too.
  client = await engine.connect();
  const again = await new ChatPage(client, page.card).attached();
  // "this waits" is missing here because the agent never received it. It comes back in giveBack
  // below, where the person can send it again.
  assert.deepEqual(again.written, ['remember this: received', 'slow: received']);
  assert.equal(again.last.draft, 'not yet');
  assert.deepEqual(again.last.pictures, pictures);
  assert.isFalse(again.last.switchPending); // the wish went with the engine
  assert.deepEqual(again.last.giveBack, { text: 'this waits', images: [] });
  assert.equal(again.info.currentModel, 'opus');
  await say(again, 'and now');
  // The same session shows that the agent took up its old conversation and did not begin another.
  assert.equal(again.info.sessionID, page.info.sessionID);
});

test('what Codex has asked waits for its answer in a new engine too', async () => {
  const page = await chat('codex');
  await page.send('ask');
  const { input } = await page.request();
  await engine.stop();
  await engine.start();
  client = await engine.connect();
  const again = await new ChatPage(client, page.card).attached();
  // The id is set apart because only kind and input are compared with what was asked before; the
  // answer goes to the id that the new engine gave.
  const { id, ...asked } = await again.request();
  assert.deepInclude(asked, { kind: 'question', input });
  await again.post('answer', { id, answers: { 'Which colour shall it have?': 'Blue' } });
  await again.hears('You said: Blue');
});

test('the terminal waits for an agent that works, and the chat for one that works in the terminal', async () => {
  const page = await chat();
  await page.send('think');
  await until('work', () => page.status.busy);
  // While the agent works, the card stays a chat and only the wish is kept. Asking for the chat
  // again takes the wish back, and the third call below is carried out when the turn ends.
  await page.face(false);
  assert.isTrue(page.last.switchPending);
  assert.isTrue((await client.spec(page.card))?.chat);
  await page.face(true);
  assert.isFalse(page.last.switchPending);
  await page.face(false);
  await until('the face', () => page.last.switchPending === false);
  assert.isFalse((await client.spec(page.card))?.chat);
  // The switch came after the answer, so nothing of the turn was cut off.
  assert.include(page.texts, 'I have thought about it.');

  const terminal = await client.attach(page.card, COLS, ROWS);
  await shows(terminal, /shortcuts/);
  await write(terminal, 'think');
  await shows(terminal, /esc to interrupt/);
  // Emptied so that the connection state of the earlier chat cannot satisfy the wait below.
  page.last = {};
  await page.face(true);
  await client.ask('chat.attach', page.card);
  await until('the wait', () => (page.last.connection as ChatConnection | undefined)?.held === 'working');
  await page.live();
  // The same words twice: once from the turn in the chat, once from the turn in the terminal,
  // which the chat shows after the switch.
  assert.deepEqual(page.texts.slice(-2), ['I have thought about it.', 'I have thought about it.']);
});

test('a chat goes on in another account, with its conversation', async () => {
  const made = { target: HERE, agent: 'claude', kind: 'apiKey', name: 'New', folder: '~/.claude-new' };
  const { account } = await client.ask<{ account: AgentAccount }>('agents.accounts.create', made);
  await client.ask('agents.accounts.setKey', { id: account.id, key: 'another-key-that-opens-nothing' });
  const page = await chat();
  await say(page, 'first');
  page.last = {};
  // With carry the conversation moves along to the other account, so "first" is still on the page
  // after the change.
  await page.intent({ kind: 'setTerminalAccount', node: page.card.node, account: account.id, carry: true });
  await page.live();
  await say(page, 'second');
  assert.deepEqual(page.texts, ['You said: first', 'You said: second']);
  const projects = join(account.folder, 'projects');
  const names = readdirSync(projects, { recursive: true, encoding: 'utf8' });
  // The conversation's file is named after its session, but the folder it lies in is not known
  // here, so all of them are searched. "second" was said after the change; finding it proves that
  // the agent now writes under the new account's folder.
  const file = names.find((name) => name.endsWith(`${page.info.sessionID}.jsonl`))!;
  assert.include(readFileSync(join(projects, file), 'utf8'), 'second');
});

test('a chat whose server was lost comes back by itself, with its conversation', async () => {
  const page = await chat('claude', THERE);
  await say(page, 'before');
  await server.stop();
  // The page posts nothing to get the connection back: "connecting" means the engine keeps trying
  // by itself.
  await until('the loss', () => (page.last.connection as ChatConnection).state === 'connecting');
  await server.start();
  await page.live();
  await say(page, 'after');
  assert.deepEqual(page.texts, ['You said: before', 'You said: after']);
});

test.each(['claude', 'codex'])(
  '%s makes way for the next one when it did not hear that its server was lost',
  async (agent) => {
    // The engine reaches the server through this port, so cutting it breaks the way while the
    // server itself runs on. The agent there is not told of any loss.
    const network = await new Network(server.port).start();
    // Each agent gets a host entry of its own, with the settings of the server but the port of the
    // network.
    const alias = await trustServer(client, { ...settingsOf(server), id: agent, name: agent, port: network.port });
    const page = await chat(agent, { kind: 'host', alias });
    await page.send('slow');
    // Words must have come before the cut, so that the loss falls in the middle of an answer, as
    // the alert below says.
    await until('its first words', () => page.texts.length > 0);
    network.cut();
    await until('the loss', () => (page.last.connection as ChatConnection).state === 'connecting');
    await expect.poll(() => alertOf(page.card.node)).toMatch(/^asking Parou no meio/);
    network.heal();
    await page.live();
    await say(page, 'after');
    network.dispose();
  },
);

test('a command of the person, files, a side question and other conversations', async () => {
  const page = await chat();
  await say(page, 'the first of all');
  writeFileSync(join(agents.home, 'work/menu.ts'), '');
  await page.post('files', { query: 'men' });
  // The list belongs to the query told beside it; waiting for that query avoids reading the files
  // of another one.
  await until('the files', () => page.info.fileQuery === 'men');
  assert.deepEqual(page.info.files, ['menu.ts']);

  await page.post('shell', { command: 'echo hi; echo oh >&2; exit 3' });
  // An exit code other than 0, here 3, counts as an error, and both outputs are still kept apart.
  await until('the command', () => page.tools[0]?.status === 'error');
  assert.deepEqual(page.tools[0]?.result, { stdout: 'hi\n', stderr: 'oh\n', exitCode: 3 });
  await page.post('shell', { command: 'echo stays; sleep 60' });
  await until('its output', () => page.tools[1]?.result?.stdout);
  // The command just started is the last tool on the page. It sleeps for a minute, so its end
  // within the wait comes from the stop.
  await page.post('shellStop', { id: page.sorted.findLast(({ kind }) => kind === 'tool')!.id });
  await until('its end', () => page.tools[1]?.status === 'error');

  await page.post('btw', { question: 'and this?' });
  await until('the answer', () => (page.last.aside as { html?: string }).html);
  assert.include(page.last.aside as object, { html: '<p>You said: and this?</p>\n' });

  const place = { agent: 'claude', target: HERE, directory: '~/work', untitled: false };
  const { conversations } = await client.ask<{ conversations: SavedConversation[] }>('conversations.list', place);
  // A conversation that was given no name is listed under its first message, which is why the chat
  // began with words of its own.
  const { id, owner } = conversations.find(({ title }) => title === 'the first of all')!;
  assert.deepInclude(owner, page.card);
  const other = await chat();
  // Empties the page's state before asking, so the list is a new one and not that of the call
  // before.
  const offered = async () => {
    other.last = {};
    await other.post('conversations');
    await until('the list', () => other.last.conversations);
    return (other.last.conversations as { id: string }[]).map((one) => one.id);
  };
  assert.notInclude(await offered(), id); // two agents would write in it
  // Without its card the conversation has no owner any more, and the other chat may take it up.
  await page.intent({ kind: 'deleteNodes', nodes: [page.card.node] });
  assert.include(await offered(), id);
  await other.post('resume', { id });
  await until('the conversation', () => other.texts.includes('You said: the first of all'));
});

test('an agent that ends starts again', async () => {
  const page = await chat();
  // The agent runs the command that kills its own process, so it ends without any chance to say
  // goodbye.
  await page.send('run kill -9 $PPID');
  await page.post('allow', { id: (await page.request()).id });
  // An exit code is there only while the agent is ended; it goes away again when the new one has
  // started.
  await until('the end', () => page.status.exitCode !== undefined);
  await page.post('restart');
  await until('the agent', () => page.status.exitCode === undefined);
  await page.live();
  await say(page, 'again');
});
