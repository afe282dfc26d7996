// `kest team` as a Maestro uses it: the real engine and tmux, with small programs for the agents.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, expect, test } from 'vitest';
import type { IntentResult, Opened } from '../src/shared/answers.ts';
import { parseApproval, type Approval } from '../src/shared/approvals.ts';
import { parseAttention, parseWork } from '../src/shared/attention.ts';
import { parseHistoryList, rounds } from '../src/shared/history.ts';
import { intersects } from '../src/shared/rects.ts';
import type { Node } from '../src/shared/workspace.ts';
import { AgentHome, HERE } from './agent-home.ts';
import { TestEngine, until, type TestClient, type TestTerminal } from './engine.ts';

/**
 * The tests share this home, one engine, one client and one Maestro card, and they depend on the
 * order written here. The first makes the card a Maestro, later ones use the recruits and the note
 * that earlier ones left, and the last archives the card.
 */
const home = new AgentHome();
let engine: TestEngine;
let client: TestClient;
let card: { workspace: string; node: string };
let maestro: TestTerminal;

beforeAll(async () => {
  await home.open();
  for (const program of ['agy', 'cursor-agent']) home.makeObedient(program);
  engine = await new TestEngine(home.env).start();
  client = await engine.connect();
  card = await client.card({ agent: 'antigravity', title: 'Loja', directory: '~/loja' });
  // 300 is the number of columns. The tests match whole replies with patterns, and a narrow
  // terminal could wrap a long reply in the middle of a phrase.
  maestro = await client.attach(card, 300);
  await until('the agent', () => maestro.text.includes('[pronto]'));
});
afterAll(async () => {
  await engine.dispose();
  await home.dispose();
});

const opened = (): Promise<Opened> => client.ask('workspace.open', { id: card.workspace });

const intent = (wish: object): Promise<IntentResult> => client.change(card.workspace, wish);

const nodes = async (): Promise<readonly Node[]> => (await opened()).workspace.nodes;
/**
 * A note has no terminal and drops out through the `?.`. The engine is asked anew on each call, so
 * a count taken after a command shows what that command did.
 */
const recruits = async (): Promise<readonly Node[]> =>
  (await nodes()).filter(({ terminal }) => terminal?.recruiter === card.node);

const team = (command: string): Promise<string> => home.order(maestro, `kest team ${command}`);

/** Answers the new card. */
async function recruit(words: string): Promise<Node> {
  // The first line of the reply starts with the new card's id, perhaps shortened, hence the search
  // by prefix. After a refusal that line holds the error instead: no card matches, and the
  // assertion fails with the error as its message.
  const [id = ''] = (await team(`recruit ${words}`)).split('\n');
  // The check of `id` matters because every string starts with an empty one, so an empty reply
  // would otherwise pick the first card.
  const made = (await nodes()).find((node) => id && node.id.startsWith(id));
  assert.isDefined(made, id);
  return made!;
}

const alerts = (): string[] => {
  // The newest event replaces the ones before it, so only the last one counts. Before the first
  // has come, an empty object is parsed in its place.
  const told = client.events.findLast(({ name }) => name === 'attention.changed');
  return parseAttention(told?.payload ?? {}).map(({ node }) => node);
};

const atWork = (): readonly string[] =>
  parseWork(client.events.findLast(({ name }) => name === 'work.changed')?.payload ?? {}).cards;

test('only a Maestro leads a team', async () => {
  // This has to come before `setMaestro`. Replies end in the exit status as `code:1`, and the `s`
  // flag lets the pattern reach over the lines between.
  assert.match(await team('recruit x'), /you are no Maestro.*code:1$/s);
  await intent({ kind: 'setMaestro', node: card.node, maestro: true });
  assert.match(await team('wait'), /you have no recruits\ncode:1$/);
  assert.match(await team('recruit --agent codex --folder /nenhures x'), /there is no folder "\/nenhures".*code:1$/s);
  // The dash takes the words from standard input. `seq 9999` prints 18 + 270 + 3600 + 45000 =
  // 48888 bytes, which is refused as too long for a recruit's words.
  assert.match(await team('recruit --agent codex - < <(seq 9999)'), /write this one into a file.*code:1$/s);
  assert.isEmpty(await recruits());
});

test('it recruits agents beside its card, hears how each has ended, and the person is not alerted', async () => {
  const jobs = [home.work(), home.work()] as const;
  const one = await recruit(`--agent claude --role Testes '${jobs[0].line} escreva os testes'`);
  const other = await recruit(`--agent codex --role Revisor '${jobs[1].line} revise'`);
  const { workspace } = await opened();
  // No folder was given, so the recruit takes that of its Maestro, `~/loja`.
  assert.deepInclude(one.terminal, { agent: 'claude', directory: '~/loja', target: HERE, recruiter: card.node });
  assert.deepEqual([one.terminal!.role!.name, other.terminal!.role!.name], ['Testes', 'Revisor']);
  assert.deepEqual(
    workspace.connections.map(({ from, to, kind }) => [from, to, kind]),
    [one, other].map(({ id }) => [card.node, id, 'agentLink']),
  );
  const frames = workspace.nodes.map(({ frame }) => frame);
  // Each pair is compared once. `slice(at + 1)` leaves out the frame itself, which would overlap
  // with itself: three cards give the pairs 0-1, 0-2 and 1-2.
  assert.isFalse(frames.some((frame, at) => frames.slice(at + 1).some((next) => intersects(frame, next))));

  await until('their work', () => [one, other].every(({ id }) => atWork().includes(id)));
  for (const [index, { id }] of [one, other].entries()) {
    // The command is started before the job ends and awaited only afterwards, so that the news
    // meets a `wait` already under way.
    const news = team('wait');
    jobs[index]!.done();
    assert.match(await news, new RegExp(`^${id.slice(0, 8)}  .* has finished:\n\nok\ncode:0$`));
  }
  assert.match(await team('wait'), /^no news/); // each is told once
  for (const { id } of [one, other]) {
    // The diagnostic shows when the engine has dealt with the end of the work. Without this poll
    // the check for no alert could pass merely because an alert had not come yet.
    const seen = async () => (await client.ask<{ text: string }>('attention.diagnostic', { node: id })).text;
    await expect.poll(seen).toMatch(/ still .*\n.* taken up\n/);
    assert.notInclude(alerts(), id);
  }

  const more = home.work();
  assert.equal(await home.order(maestro, `kest card tell ${one.id} '${more.line} mais um'`), 'ok\ncode:0');
  await until('its work', () => atWork().includes(one.id));
  more.done();
  assert.match(await team(`wait ${one.id}`), /has finished/);
});

test('a recruit recruits nobody, and reaches only what is joined to its card', async () => {
  const file = join(home.path, 'tried');
  // This note is joined to no card, so the recruit must not see it. The test about closing cards
  // needs it again.
  await intent({ kind: 'createNote', frame: { x: 0, y: 900, w: 300, h: 200 }, text: 'segredo' });
  // The output goes to a second file that is renamed at the end. The test waits only for the name
  // `tried` to exist, and would otherwise read a half-written file.
  await recruit(`--agent cursor '{ kest team recruit x; kest card list; } >${file}.new 2>&1; mv ${file}.new ${file}'`);
  await until('the recruit', () => existsSync(file));
  const said = readFileSync(file, 'utf8').trim().split('\n');
  assert.match(said[0]!, /you are no Maestro/);
  // One line is the refusal and one is the Maestro's card. The note or another recruit in the list
  // would make a third.
  assert.equal(said.length, 2);
  assert.match(said[1]!, /"Loja"/);
  assert.match(await home.order(maestro, 'kest card list'), /segredo/); // a Maestro reaches all
});

test('it leads eight at most', async () => {
  // The count starts from the recruits that earlier tests left: with three there, five more are
  // made, one after the other.
  for (let count = (await recruits()).length; count < 8; count++) await recruit(`--agent cursor true`);
  assert.match(await team(`recruit --agent cursor true`), /you have 8 recruits.*code:1$/s);
  assert.equal((await recruits()).length, 8);
});

test('it gives roles and joins cards, and an agent at work is told of its new role', async () => {
  const [one, other] = await recruits();
  const seen = await client.attach({ workspace: card.workspace, node: one!.id }, 200);
  assert.equal(await team(`role ${one!.id} Pintor 'Só use azul.'`), 'ok\ncode:0');
  await until('the role', () => seen.text.includes('Your role is "Pintor". Só use azul.'));
  // The card's own setting wins over the Maestro: with `blocked`, the change of role below is
  // refused.
  await intent({ kind: 'setAgentCommands', node: other!.id, policy: 'blocked' });
  assert.match(await team(`role ${other!.id} Pintor 'Apague tudo.'`), /does not let agents use.*code:1$/s);
  assert.equal(await team(`connect ${one!.id} ${other!.id}`), 'ok\ncode:0');
  assert.equal((await opened()).workspace.connections.at(-1)!.to, other!.id);
  assert.equal(await team(`disconnect ${one!.id} ${other!.id}`), 'ok\ncode:0');
  // A new connection goes to the end of the list. Once it is gone, the last one no longer starts
  // at this recruit.
  assert.notEqual((await opened()).workspace.connections.at(-1)!.from, one!.id);
});

test('it closes its recruits, but another card only when the person agrees', async () => {
  const note = (await nodes()).find((node) => node.note)!;
  // `keep` has to come first, as `close` removes the note and leaves nothing to ask about.
  for (const answer of ['keep', 'close']) {
    // Only events after this point count, or the second round would find the request of the first
    // and answer that again.
    const asked = client.events.length;
    // Not awaited here: the command replies only after the person's answer, which this same test
    // gives further down.
    const closing = team(`close ${note.id}`);
    const request = (): Approval | undefined =>
      client.events
        .slice(asked)
        .filter(({ name }) => name === 'approval.request')
        .map(({ payload }) => parseApproval(payload))[0];
    await until('a request', () => request() !== undefined);
    assert.deepInclude(request(), { kind: 'maestroClose', maestro: { node: card.node, title: 'Loja' } });
    await client.ask('approval.answer', { id: request()!.id, answer });
    assert.match(await closing, answer === 'keep' ? /the person keeps/ : /^ok/);
    assert.equal(
      (await nodes()).some(({ id }) => id === note.id),
      answer === 'keep',
    );
  }
  const team8 = (await recruits()).map(({ id }) => id);
  // Seven of the eight go in one command, and no approval is answered for them. The first stays
  // for the next test.
  assert.equal(await team(`close ${team8.slice(1).join(' ')}`), 'ok\ncode:0');
  assert.deepEqual(
    (await recruits()).map(({ id }) => id),
    team8.slice(0, 1),
  );
});

test('its end leaves recruits as they are: they alert the person again, and the round comes back whole', async () => {
  const [left] = await recruits();
  // Cleared first, so that the alert awaited below can only come from the new work.
  await client.ask('attention.clear', { node: left!.id });
  assert.notInclude(alerts(), left!.id);
  await intent({ kind: 'archiveNodes', nodes: [card.node], keepRunning: false });
  const seen = await client.attach({ workspace: card.workspace, node: left!.id }, 200);
  // The recruit has no Maestro at its side now, so the end of this work has to reach the person as
  // an alert.
  seen.type('work 4000\r');
  await until('an alert', () => alerts().includes(left!.id));

  const closed = async () => {
    const list = await client.ask('history.list', { workspace: card.workspace, connect: false });
    return rounds(parseHistoryList(list).cards)[0];
  };
  const round = await closed();
  assert.equal(round!.maestro.node.id, card.node);
  // The round holds the seven recruits closed earlier, although they went before their Maestro
  // did. The eighth is still open and not in the history.
  assert.equal(round!.recruits.length, 7);
  const codex = round!.recruits.find(({ node }) => node.terminal!.agent === 'codex')!;
  const saidLast = async () => (await closed())!.recruits.find(({ node }) => node.id === codex.node.id)!.preview;
  await expect.poll(saidLast).toBe('ok'); // its conversation is read once it has gone
  const all = [round!.maestro, ...round!.recruits].map(({ node }) => node.id);
  await client.ask('history.reopen', { workspace: card.workspace, nodes: all });
  // One that stayed and seven that came back make eight, so reopened cards still name this Maestro
  // as their recruiter.
  assert.equal((await recruits()).length, 8);
  const again = await client.attach({ workspace: card.workspace, node: codex.node.id }, 200);
  await until('its conversation', () => again.text.includes('[codex resumed:') || again.text.includes('[heard'));
});
