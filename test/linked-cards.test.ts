// `kest card` as an agent uses it in its terminal: the real engine, tmux and SSH, with small programs for the agents.
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, test } from 'vitest';
import type { IntentResult, Opened } from '../src/shared/answers.ts';
import { parseApproval, type AgentCommand, type Approval } from '../src/shared/approvals.ts';
import { parseAttention } from '../src/shared/attention.ts';
import type { Target } from '../src/shared/target.ts';
import { AgentHome, HERE, opened, say, THERE } from './agent-home.ts';
import { pause, TestEngine, until, type TestClient, type TestTerminal } from './engine.ts';
import { settingsOf, trustServer } from './ssh-server.ts';

const home = new AgentHome();
/**
 * The tests below share this one engine, agent, shell and note and run in order: cables laid,
 * policies set and folders entered by one test still hold in the next, so a test moved or run
 * alone may fail.
 */
let engine: TestEngine;
let client: TestClient;
let card: { workspace: string; node: string };
let agent: TestTerminal;
let shell: string;
let note: string;

beforeAll(async () => {
  await home.open();
  home.makeObedient('agy');
  engine = await new TestEngine(home.env).start();
  client = await engine.connect();
  await trustServer(client, settingsOf(home.server, { production: true }));
  card = await client.card({ agent: 'antigravity', title: 'Ana', directory: '~' });
  agent = await client.attach(card, 300);
  await until('the agent', () => agent.text.includes('[pronto]'));
  shell = await terminal('Servidor', 'shell');
  note = (await intent({ kind: 'createNote', frame: FRAME, text: 'comprar pão' })).node!;
});
afterAll(async () => {
  await engine.dispose();
  await home.dispose();
});

const intent = (wish: object): Promise<IntentResult> => client.change(card.workspace, wish);

const FRAME = { x: 700, y: 0, w: 600, h: 400 };

const terminal = async (title: string, program: string, target: Target = HERE): Promise<string> =>
  (await intent({ kind: 'createTerminal', frame: FRAME, target, title, agent: program, directory: '~' })).node!;

const link = (to: string, kind = 'agentLink') =>
  intent({ kind: 'connectNodes', from: card.node, to, connectionKind: kind });

const kest = (command: string): Promise<string> => home.order(agent, `kest card ${command}`);

/** Agents and shells tell by such files how far they are, and wait for those of the test. */
const mark = (name: string): string => join(home.path, name);
const waitFor = (name: string): string => `until test -e ${mark(name)}; do sleep 0.1; done`;

/**
 * Events pile up in the client and are not taken out here, so a test notes the length before a
 * command and waits for it to grow.
 */
const requests = (): Approval[] =>
  client.events.filter(({ name }) => name === 'approval.request').map(({ payload }) => parseApproval(payload));

/**
 * The newest event alone tells who is asking now, so older ones are not added up; before the first
 * event there is no payload, and the empty object stands in.
 */
const askers = (): string[] => {
  const told = client.events.findLast(({ name }) => name === 'attention.changed');
  return parseAttention(told?.payload ?? {}).flatMap(({ kind, node }) => (kind === 'asking' ? [node] : []));
};

/** Runs the command, and answers the request that it brings. */
async function asked(command: string, answer: string): Promise<{ printed: string; request: AgentCommand }> {
  const before = requests().length;
  const running = kest(command);
  await until('a request', () => requests().length > before);
  const request = requests().at(-1)!;
  await until('the alert', () => askers().includes(card.node)); // the person may be elsewhere
  await client.ask('approval.answer', { id: request.id, answer });
  await until('the end of the alert', () => !askers().includes(card.node));
  return { printed: await running, request: request as AgentCommand & Approval };
}

test('an agent reaches no card without a cable', async () => {
  assert.match(await kest('list'), /^no card is joined to yours.*code:0$/s);
  for (const command of [`read ${note}`, `run ${shell} 'touch x'`, `write ${note} x`]) {
    assert.match(await kest(command), /no card is joined to yours.*code:1$/s);
  }
  await link(shell);
  // The cable to the shell does not open the note: the refusal names Servidor, the one card within
  // reach, and that cable stays for the later tests.
  assert.match(await kest(`read ${note}`), /none of the cards .* has the id.*Servidor.*code:1$/s);
});

test('an agent that learns nothing at its start is told of its tools when the person wants it', async () => {
  await client.ask('terminal.brief', { node: card.node });
  await until('the message', () => agent.text.includes('[Kestrun] You run in a card'));
  await kest('list'); // it is ready again
});

test('it reads a note and writes into it, which the person can take back', async () => {
  await link(note, 'context');
  assert.equal(await kest(`read ${note.slice(0, 8)}`), 'comprar pão\ncode:0');
  assert.equal(await kest(`write ${note} 'comprar leite'`), 'ok\ncode:0');
  assert.equal(await kest(`read ${note}`), 'comprar leite\ncode:0');
  await intent({ kind: 'undo' });
  assert.equal(await kest(`read ${note}`), 'comprar pão\ncode:0');
});

test('what it writes late goes nowhere when the cable is gone meanwhile', async () => {
  // The helper puts "kest card" in front, which the extra list uses up; the rest is a plain
  // pipeline. Its left side reports begun, then holds back the text until cut exists, so the write
  // is under way but has not got its text.
  const late = `touch ${mark('begun')}; ${waitFor('cut')}; echo tarde`;
  const printed = kest(`list >/dev/null; { ${late}; } | kest card write ${note} -`);
  await until('the command', () => existsSync(mark('begun')));
  const { workspace } = await client.ask<Opened>('workspace.open', { id: card.workspace });
  const cables = workspace.connections.filter(({ to }) => to === note).map(({ id }) => id);
  await intent({ kind: 'disconnect', connections: cables });
  writeFileSync(mark('cut'), '');
  assert.match(await printed, /none of the cards.*code:1$/s);
  await link(note, 'context');
  assert.equal(await kest(`read ${note}`), 'comprar pão\ncode:0');
});

test('what the person writes in a note after the agent has read it stays, whatever the agent writes then', async () => {
  const write = (text: string) => intent({ kind: 'setNoteText', node: note, text });
  await kest(`read ${note}`);
  await write('comprar pão\nligar para Ana');
  // The agent last read comprar pão. It changed that line while the person added another, so both
  // changes fit together: comprar leite from the one, ligar para Ana from the other.
  assert.equal(await kest(`write ${note} 'comprar leite'`), 'ok\ncode:0');
  assert.equal(await kest(`read ${note}`), 'comprar leite\nligar para Ana\ncode:0');
  await write('comprar queijo');
  // Now both have changed the same line since the last read, so the write is refused and the
  // person's text stays until the agent has read it.
  assert.match(await kest(`write ${note} 'comprar chá'`), /has changed since you read it.*code:1$/s);
  assert.equal(await kest(`read ${note}`), 'comprar queijo\ncode:0');
  assert.equal(await kest(`write ${note} 'comprar chá'`), 'ok\ncode:0');
  await intent({ kind: 'undo' });
  // The undo turned comprar chá back into comprar queijo, which counts as a change even though the
  // agent has seen that text before.
  assert.match(await kest(`write ${note} 'comprar chá'`), /has changed since you read it.*code:1$/s);
});

test('it runs commands in a shell before the person’s eyes, and gets what they print and their code', async () => {
  const seen = await client.attach({ workspace: card.workspace, node: shell }, 60);
  // Longer than the 60 that the terminal is attached with, so the line wraps on the screen and
  // must still come back in one piece.
  const long = 'x'.repeat(70);
  // The cases run in order in one shell, and pwd relies on the cd before it. Of 1 to 300 the last
  // 250 begin with 51, so head gives 51 and 52; what follows # is a comment, which leaves a. A
  // command of several lines, or with a here-document of 60 lines, still counts as one.
  const cases: [command: string, printed: string][] = [
    [`'cd /tmp; echo olá; false'`, 'olá\ncode:1'],
    [`'pwd'`, '/tmp\ncode:0'], // it is the same shell
    [`'printf ${long}'`, `${long}\ncode:0`],
    [`'echo a # b'`, 'a\ncode:0'],
    [`'echo "a!b";'`, 'a!b\ncode:0'], // typed as it is, the shell would look for "b" in its history
    [`echo 'a  b'`, 'a  b\ncode:0'],
    [`'seq 1 300 | tail -n 250 | head -n 2; seq 1 260 >/dev/null'`, '51\n52\ncode:0'],
    [`"$(printf 'for i in 1 2; do\\n  echo $i!\\ndone')"`, '1!\n2!\ncode:0'],
    [`"$(echo 'wc -l <<E'; seq -f 'a longer line, %g' 60; echo E)"`, '60\ncode:0'], // more than the terminal shows
  ];
  for (const [command, printed] of cases) assert.equal(await kest(`run ${shell} ${command}`), printed, command);
  assert.include(seen.text, 'olá');
  assert.match(await kest(`run ${shell} "echo 'x"`), /unexpected.*code:[12]$/s);
  // seq 99999 makes 588,888 bytes, newlines included, which is above the limit for a command read
  // from standard input.
  assert.match(await kest(`run ${shell} - < <(seq 99999)`), /bytes at most.*code:1$/s);

  assert.equal(await kest(`run --apart ${shell} 'pwd; echo apart >&2; exit 3'`), '/tmp\napart\ncode:3');
  assert.notInclude(seen.text, 'apart');
});

test('it leaves alone what the person has begun to type there', async () => {
  const seen = await client.attach({ workspace: card.workspace, node: shell }, 60);
  seen.type('echo of the person');
  await until('the text', () => seen.text.includes('of the person'));
  assert.match(await kest(`run ${shell} 'echo meanwhile'`), /has begun to type.*code:1$/s);
  assert.match(await kest(`key ${shell} Enter`), /has begun to type.*code:1$/s);
  seen.type('\r');
  assert.equal(await kest(`run ${shell} 'echo next'`), 'next\ncode:0'); // when the person types no more
  assert.match(await kest(`read ${shell}`), /\nof the person\n/);
  // A BEL also ends title sequences and their like, so these are cut out first; one that is left
  // would be a real bell.
  assert.notInclude(seen.text.replace(/\x1b\][^\x07]*\x07/g, ''), '\x07'); // no bell

  const running = kest(`run ${shell} 'sleep 60'`);
  await until('the command', () => seen.text.includes('sleep 60'));
  // The screen shows the command as soon as it is typed; the pause lets it start, so that Ctrl-C
  // stops sleep itself.
  await pause(500);
  seen.type('\x03');
  await pause(500);
  // Half a line is already typed while the agent is told of the stop. That the shell later prints
  // my own line shows that nothing was put into it or cleared away.
  seen.type('echo my own');
  assert.match(await running, /the person has stopped it there.*code:1$/s);
  seen.type(' line\r');
  await kest(`run ${shell} true`); // when the person types no more
  assert.match(await kest(`read ${shell}`), /\nmy own line\n/);
});

test('it presses keys, sees the screen and copies files', async () => {
  await kest(`key ${shell} 'cat'`);
  await kest(`key ${shell} Enter`);
  assert.match(await kest(`run ${shell} pwd`), /cat runs there.*code:1$/s);
  // cat repeats the line, so the words stand twice on the screen, and C-d on an empty line ends it
  // and gives the shell back.
  await kest(`key ${shell} 'typed by Ana' Enter C-d`);
  assert.match(await kest(`read ${shell}`), /typed by Ana\ntyped by Ana/);
  writeFileSync(join(home.path, 'from.txt'), 'x');
  assert.equal(await kest(`copy from.txt ${shell}:${home.path}/to.txt`), `${home.path}/to.txt\ncode:0`);
  assert.equal(
    await kest(`copy from.txt ${shell}:${home.path}/to.txt`),
    'kest: There is already an item with that name.\ncode:1',
  );
});

test('the person is asked when a shell says so, and may block it', async () => {
  await intent({ kind: 'setAgentCommands', node: shell, policy: 'ask' });
  const first = await asked(`run ${shell} 'echo um'`, 'once');
  assert.equal(first.printed, 'um\ncode:0');
  assert.deepInclude(first.request, {
    ...{ asker: { node: card.node, title: 'Ana' }, shell: { node: shell, title: 'Servidor' } },
    ...{ how: 'card', command: 'echo um', machine: '' },
  });
  assert.match((await asked(`run ${shell} 'touch refused'`, 'refuse')).printed, /the person refused it\ncode:1$/);
  const before = requests().length;
  // Two equal requests are open at once, and one answer of session to the newer has to release
  // both; otherwise wait would not return.
  const both = kest(`run --apart ${shell} 'echo dois' & kest card run --apart ${shell} 'echo dois'; wait`);
  await until('both requests', () => requests().length === before + 2);
  await client.ask('approval.answer', { id: requests().at(-1)!.id, answer: 'session' });
  assert.equal(await both, 'dois\ndois\ncode:0');
  // Nobody answers here, so the session answer must cover this other command too, and ls prints
  // nothing because the refused touch never ran.
  assert.equal(await kest(`run ${shell} 'ls refused 2>/dev/null; echo três'`), 'três\ncode:0');
  await intent({ kind: 'setAgentCommands', node: shell, policy: 'blocked' });
  assert.match(await kest(`run --apart ${shell} 'touch blocked'`), /does not let agents use "Servidor"\ncode:1$/);
});

test('what waits for a busy shell does not run once the agent was stopped, or the person has blocked it', async () => {
  await intent({ kind: 'setAgentCommands', node: shell, policy: 'free' });
  const run = `kest card run ${shell}`;
  const seen = await client.attach({ workspace: card.workspace, node: shell }, 100);
  // The first command fills the shell until free exists, and the loop after & keeps the agent from
  // going on before busy tells that it runs.
  const busy = `${run} 'touch ${mark('busy')}; ${waitFor('free')}' & ${waitFor('busy')}`;
  // timeout ends the second command after a second of waiting, and stopped marks that moment; the
  // third then waits, and it is the one whose refusal ends the output.
  const printed = home.order(
    agent,
    `${busy}; timeout 1 ${run} 'echo parado'; touch ${mark('stopped')}; ${run} 'echo tarde'`,
  );
  await until('the end of the second command', () => existsSync(mark('stopped')));
  await pause(500); // the third one waits
  // Blocked before the shell is released, since a policy set later could come after the waiting
  // command had run.
  await intent({ kind: 'setAgentCommands', node: shell, policy: 'blocked' });
  writeFileSync(mark('free'), '');
  assert.match(await printed, /does not let agents use "Servidor"\ncode:1$/);
  await intent({ kind: 'setAgentCommands', node: shell, policy: 'free' });
  assert.equal(await kest(`run ${shell} 'echo fim'`), 'fim\ncode:0');
  assert.notMatch(seen.text, /parado|tarde/);
});

test('on a production server the person is asked without having said so', async () => {
  const server = await terminal('Loja', 'shell', THERE);
  await link(server);
  // SSH_CONNECTION holds four fields, so 4 shows that the command ran in a session on the server.
  // No policy was set for this shell: production, given in beforeAll, is enough to bring the
  // request.
  const { printed, request } = await asked(`run ${server} 'echo "$SSH_CONNECTION" | wc -w'`, 'once');
  assert.equal(printed, '4\ncode:0');
  assert.equal(request.machine, settingsOf(home.server).name);
});

test('an agent on a server uses a shell here once the person agrees, or trusts its server', async () => {
  const other = await terminal('Bia', 'antigravity', THERE);
  const here = await terminal('Console', 'shell');
  await intent({ kind: 'connectNodes', from: other, to: here, connectionKind: 'agentLink' });
  const seen = await client.attach({ workspace: card.workspace, node: other }, 300);
  await until('the agent', () => seen.text.includes('[pronto]'));
  const order = (command: string): Promise<string> => home.order(seen, `kest ${command}`);
  assert.match(await order('draw list'), /works only for agents on the person's computer\ncode:1$/);
  assert.match(await order(`card read ${note}`), /none of the cards.*code:1$/s);
  assert.match(await order('card list'), / {2}shell {2}"Console" {2}local:~\ncode:0$/); // not its own ~

  // Quotes, a backslash, a non-ASCII letter and a long tail have to come through the shells and
  // SSH unchanged.
  const said = `olá "a\\b" ${'x'.repeat(100)}`;
  for (const answer of ['refuse', 'trust']) {
    const before = requests().length;
    const running = order(`card run ${here} - <<<'printf "%s\\n" '"'"'${said}'"'"`);
    // The sequence '"'"' closes the quoted text, adds one single quote and opens it again, so the
    // shell here gets printf with the whole of said in single quotes.
    await until('a request', () => requests().length > before);
    const request = requests().at(-1) as AgentCommand & Approval;
    assert.deepInclude(request, { from: settingsOf(home.server).name, fromAlias: 'areia', machine: '' });
    await client.ask('approval.answer', { id: request.id, answer });
    if (answer === 'refuse') assert.match(await running, /the person refused it\ncode:1$/);
    else assert.equal(await running, `${said}\ncode:0`);
  }
  const before = requests().length;
  // The trust given above holds, so no request comes; a function called exit_code must not disturb
  // how the code is found.
  assert.equal(await order(`card run ${here} 'exit_code() { return 3; }; exit_code'`), 'code:3');
  assert.equal(requests().length, before);

  await home.server.stop();
  await home.server.start();
  const again = await client.attach({ workspace: card.workspace, node: other }, 300);
  const back = (): Promise<string> => home.order(again, `kest card run ${here} 'echo de volta'`);
  let printed = '';
  // The connection may need a while after the restart, so early tries can fail; at most 20 are
  // made, and the assertion then shows what the last one printed.
  for (let tries = 0; tries < 20 && !printed.includes('de volta'); tries++) printed = await back();
  assert.equal(printed, 'de volta\ncode:0');
});

test.each(['claude', 'codex'])('a message to %s never answers the permission that it waits for', async (program) => {
  const other = await terminal(program, program);
  await link(other);
  const seen = await client.attach({ workspace: card.workspace, node: other }, 200);
  await opened(seen);
  seen.type('ask\r');
  await until('its question', () => askers().includes(other));
  let told = false;
  const telling = kest(`tell ${other} 'yes, go on'`).finally(() => (told = true));
  await pause(2500);
  assert.isFalse(told);
  assert.notInclude(seen.text, 'go on');
  // The message has to wait for this answer; had it been typed before, its yes could have answered
  // the question.
  await say(seen, 'no'); // the person's own answer
  assert.equal(await telling, 'ok\ncode:0');
  await until('the message', () => seen.text.includes('[heard yes, go on]'));
  assert.include(seen.text, 'from the agent in the card "Ana"');
});

test('the key of one card opens no other', async () => {
  const other = await client.card({ agent: 'antigravity', title: 'Bia', directory: '~' });
  const thief = await client.attach(other, 200);
  await until('the agent', () => thief.text.includes('[pronto]'));
  // Bia's terminal claims Ana's card but holds its own key, and gets 127 as if there were no kest;
  // with the key removed the answer is 75 and a reason.
  const said = await home.order(thief, `KESTRUN_CARD=${card.node} kest card read ${note}`);
  assert.equal(said, 'kest: command not found\ncode:127');
  assert.match(
    await home.order(thief, 'env -u KESTRUN_CARD_KEY kest card list'),
    /are not set here, so nothing was run.\ncode:75$/,
  );
});

test('an agent is told whether its command may have run when the engine ends', async () => {
  const seen = await client.attach({ workspace: card.workspace, node: shell }, 100);
  const run = `kest card run ${shell} 'sleep 2.5'`;
  // The first command is in its sleep when the engine is killed, so it may have run; the second
  // begins a second later with no engine there, so nothing of it was run. The two messages keep
  // these cases apart, and the final code is 75.
  const printed = home.order(agent, `${run}; sleep 1; ${run}`);
  await until('the command', () => seen.text.includes('sleep 2.5'));
  await engine.stop('SIGKILL');
  assert.match(await printed, /The command may have run.*\n.*so nothing was run.*\ncode:75$/);
});
