/*
 * Checks which intents Terminals.create sends for a request: how many, where they stand, which
 * fields they carry and when they go out. The helper builds a new Terminals on a minimal host for
 * each call and records what is sent instead of passing it to an engine. The features are global
 * and outlast a test, so the tests that depend on them set them first.
 */
import { expect, test, vi } from 'vitest';
import type { Intent } from '../../shared/intents.ts';
import { LOCAL } from '../../shared/target.ts';
import type { Frame } from '../../shared/workspace.ts';
import { setFeatures } from '../base/features.ts';
import type { Ahead } from '../ui/type-ahead.ts';
import { Terminals, type NewTerminalRequest, type TerminalsHost } from './create.ts';

const shell: NewTerminalRequest = { target: LOCAL, agent: null, title: 'Shell' };

/**
 * The members in more replace the prepared ones. When intents is replaced, the returned sent,
 * drawn and ahead no longer see anything.
 */
function create(
  request: Partial<NewTerminalRequest>,
  terminalSize: '' | '800x500' = '800x500',
  more: Partial<TerminalsHost> = {},
) {
  const sent: Extract<Intent, { kind: 'createTerminal' }>[] = [];
  const drawn = new Set<Intent>();
  const canvas = {
    viewport: document.body,
    current: { cam: { x: 0, y: 0, zoom: 1 }, cards: new Map() },
    areas: { area: { left: 0, top: 0, w: 1600, h: 1000 }, canvasArea: { x: 0, y: 0, w: 1600, h: 1000 } },
  };
  const intents = {
    drawn,
    ready: true,
    ahead: new WeakMap<Intent, Ahead>(),
    send: (_board: unknown, intent: (typeof sent)[number]) => sent.push(intent),
  };
  // Codex alone has a default account here, so the tests can tell a default that was filled in
  // from one that does not exist.
  const defaultAccount = (agent: string) => (agent === 'codex' ? 'work' : undefined);
  const general = () => ({ terminalSize });
  const host = { canvas, intents, general, defaultAccount, ...more } as unknown as TerminalsHost;
  new Terminals(host).create({ ...shell, ...request });
  return { sent, drawn, ahead: intents.ahead };
}

test('the keyboard waits for a new terminal only while the engine is there', () => {
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  const intents = { ready: false, ahead: new WeakMap(), send: () => {} } as unknown as TerminalsHost['intents'];
  create({}, '', { intents });
  expect(document.activeElement).toBe(field);
  // Removed so that the focused field does not stay in the page for the tests that follow.
  field.remove();
});

/**
 * Positions relative to the first frame, so the tests check the arrangement without depending on
 * where the group lands on the canvas.
 */
const places = (frames: Frame[]) => frames.map(({ x, y }) => [x - frames[0]!.x, y - frames[0]!.y]);

test('three terminals of a chosen size stand in rows of two, numbered', () => {
  const { sent } = create({ count: 3 });
  expect(sent.map(({ title }) => title)).toEqual(['Shell 1', 'Shell 2', 'Shell 3']);
  // The steps are the size plus a gap of 20: 800 + 20 = 820 across and 500 + 20 = 520 down. The
  // third terminal starts the second row.
  expect(places(sent.map(({ frame }) => frame))).toEqual([
    [0, 0],
    [820, 0],
    [0, 520],
  ]);
});

test('terminals of the screen size stand in one row, at most four', () => {
  const { sent } = create({ count: 9 }, '');
  // The width follows from the visible area, so it is read from the first frame. Of the nine that
  // were asked for, four are expected, each w + 20 after the one before.
  const { w } = sent[0]!.frame;
  expect(places(sent.map(({ frame }) => frame))).toEqual([0, 1, 2, 3].map((index) => [index * (w + 20), 0]));
});

test('a drawn terminal stands where it was drawn', () => {
  const frame = { x: 3, y: 4, w: 700, h: 300 };
  const { sent, drawn } = create({ frame });
  // The frame is used as given, although the helper's default size is 800x500.
  expect(sent[0]!.frame).toEqual(frame);
  expect([...drawn]).toEqual(sent);
});

test('an intent carries only what the engine knows', () => {
  const request = {
    agent: 'claude',
    conversation: 'abc',
    count: 2,
    maestro: true,
    autoName: true,
    color: 'blue',
    chat: true,
  } as const;
  setFeatures([]);
  // Without features, the fields that depend on them must be left out altogether, not sent as
  // undefined; hence the check on the keys.
  expect(Object.keys(create(request).sent[0]!)).toEqual(['kind', 'frame', 'target', 'title']);
  setFeatures(['agents', 'maestro', 'terminalOptions', 'chatNaming', 'chat']);
  const [first, second] = create(request).sent;
  expect(first).toMatchObject({ agent: 'claude', conversation: 'abc', maestro: true, color: 'blue', chat: true });
  expect(first).not.toHaveProperty('autoName');
  // Two terminals cannot resume the same conversation here: the first one gets it and the second
  // starts without.
  expect(second).not.toHaveProperty('conversation');
  // With the feature on, a plain shell says so with an explicit null.
  expect(create({}).sent[0]).toHaveProperty('agent', null);
});

test('an agent opens only when the accounts are known, right after the start too', () => {
  setFeatures(['agents', 'agentAccounts']);
  let tell = () => {};
  // The stub keeps the callback instead of calling it, which stands for accounts that are not
  // known yet. Nothing may be sent until tell runs it.
  const { sent } = create({ agent: 'codex' }, undefined, { withAccounts: (open) => (tell = open) });
  expect(sent).toEqual([]);
  tell();
  expect(sent[0]!.account).toBe('work');
});

test('an agent opens in its default account unless another one is chosen', () => {
  setFeatures(['agents', 'agentAccounts']);
  // In turn: the default is filled in, a chosen account wins over it, an agent without a default
  // gets none, and neither does a shell.
  const accounts = [{ agent: 'codex' }, { agent: 'codex', account: 'principal' }, { agent: 'claude' }, {}];
  const sent = accounts.map((request) => create(request).sent[0]!.account);
  expect(sent).toEqual(['work', 'principal', undefined, undefined]);
});

test.each([
  [1000, 'oi\n'],
  [60_000, ''],
])('what was typed for an agent that opens after %i ms', (ms, expected) => {
  setFeatures(['agents', 'setup']);
  let open = () => {};
  const { sent, ahead } = create({ agent: 'claude' }, '', { openAgent: (wish) => (open = wish.open) });
  // Typed into whatever has the focus, before the agent opens, so this also relies on create
  // having taken the keyboard.
  document.execCommand('insertText', false, 'oi\n');
  // Moves the clock on instead of waiting. The inner call still gets the real time, because a spy
  // passes calls through until a return value is set.
  const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + ms);
  open();
  now.mockRestore();
  // The text is read through a function stored under the very intent that was sent. After one
  // second it is still delivered; after a minute it has been dropped.
  expect(ahead.get(sent[0]!)!()).toBe(expected);
});
