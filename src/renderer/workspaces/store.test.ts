/*
 * Tests the store that shows a person's changes at once and sends them to the engine one after
 * another. A scripted engine holds each request until the test answers it, so a test decides what
 * arrives first: the answer, a patch, a fault or a newer change. `view` is what the person sees,
 * with waiting changes in it; `base` is checked for what the engine has taken. The cases cover
 * merging, new ids, stale revisions, lost links, a full disk, patches and undo states.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { card, workspaceOf } from '../../../test/cards.ts';
import { parseTextInfo } from '../../shared/card-specs.ts';
import type { Intent } from '../../shared/intents.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import type { Node } from '../../shared/workspace.ts';
import { ROOM_MS, WorkspaceStore } from './store.ts';

/**
 * setImmediate runs after the promise callbacks that are due, so the store has reacted to an
 * answer by then.
 */
const settled = () => new Promise((done) => setImmediate(done));

/** An engine whose answers the test gives, one by one. */
class Engine {
  readonly calls: {
    method: string;
    params: { rev: number; intent: Intent };
    answer(reply: EngineReply): Promise<unknown>;
  }[] = [];

  readonly request = (method: string, params: unknown): Promise<EngineReply> =>
    new Promise((resolve) => {
      // Awaiting an answer waits for the store's reaction too, such as its next request.
      const answer = (reply: EngineReply) => {
        resolve(reply);
        return settled();
      };
      this.calls.push({ method, params: params as never, answer });
    });

  /**
   * Takes the oldest request that has not been looked at. It throws on another method and also
   * when there is none, so each call checks that the store did ask.
   */
  next(method = 'workspace.intent') {
    const call = this.calls.shift();
    if (call?.method !== method) throw new Error(`asked ${call?.method}, not ${method}`);
    return call;
  }
}

/**
 * A store on workspace 'w' at revision 1, with the codes of its errors gathered in order.
 */
function opened(...nodes: Node[]) {
  const engine = new Engine();
  const store = new WorkspaceStore(engine, workspaceOf(nodes), 1);
  const errors: string[] = [];
  store.onError = (error) => errors.push(error.code);
  return { engine, store, errors };
}

const note = (id: string, text = '') => card(id, { note: { text, color: null } });
const typed = (text: string): Intent => ({ kind: 'setNoteText', node: 'n', text });
const current = (rev: number, ...nodes: Node[]) => ({ workspace: workspaceOf(nodes), rev });
const err = (code: string, now?: unknown): EngineReply => ({ err: { code, msg: code, current: now } });

// 'a' is under way when 'ab' and 'abc' come, so those two share the second request, and all three
// callers still hear the outcome.
test('text that is typed while a text is under way goes out as one', async () => {
  const { engine, store } = opened(note('n'));
  const outcomes = ['a', 'ab', 'abc'].map((text) => store.intent(typed(text)));
  expect(store.view.nodes[0]!.note!.text).toBe('abc');
  await engine.next().answer({ ok: { rev: 2 } });
  const second = engine.next();
  // The second request carries the revision that the first answer gave.
  expect(second.params).toMatchObject({ rev: 2, intent: { text: 'abc' } });
  await second.answer({ ok: { rev: 3 } });
  expect(await Promise.all(outcomes)).toEqual(Array(3).fill({ status: 'ok', created: [] }));
});

test('what merges: a name by the person, a tree’s new size; but never past a step back', () => {
  const { store } = opened(note('n'));
  const tree = { target: { kind: 'local' }, root: '/a' } as never;
  const frame = { x: 0, y: 0, w: 1100, h: 10 };
  // This one is sent at once and stays unanswered, so what follows has to wait and can merge. It
  // is the entry that slice(1) leaves out below.
  void store.intent({ kind: 'raiseNode', node: 'n' });
  void store.intent({ kind: 'setPortal', node: 'n', named: true, title: 'Meu' });
  // The new address is taken, but the title 'Página' gives way to the name 'Meu'.
  void store.intent({ kind: 'setPortal', node: 'n', url: 'u', title: 'Página' });
  void store.intent({ kind: 'setFileTree', node: 'n', tree, frame });
  // Without a frame of its own it keeps the one from the intent before it.
  void store.intent({ kind: 'setFileTree', node: 'n', tree });
  void store.intent(typed('a'));
  void store.intent({ kind: 'undo' });
  // Merging 'b' into 'a' across the undo would change what the undo takes back.
  void store.intent(typed('b'));
  expect(store.pending.slice(1).map((entry) => entry.intent)).toEqual([
    { kind: 'setPortal', node: 'n', named: true, title: 'Meu', url: 'u' },
    { kind: 'setFileTree', node: 'n', tree, frame },
    typed('a'),
    { kind: 'undo' },
    typed('b'),
  ]);
});

test('an action on something just made names it as the engine does', async () => {
  const { engine, store } = opened(card('a'), card('b'));
  const made = store.intent({ kind: 'connectNodes', from: 'a', to: 'b', connectionKind: 'context' });
  // The cable is on screen before the engine has named it, so this id is the store's own.
  const shown = store.view.connections[0]!.id;
  void store.intent({ kind: 'disconnect', connections: [shown] });
  await engine.next().answer({ ok: { rev: 2, connection: 'c1' } });
  expect(await made).toEqual({ status: 'ok', created: ['c1'] });
  // The waiting intent was made with the store's id and must go out with the engine's.
  expect(engine.next().params.intent).toEqual({ kind: 'disconnect', connections: ['c1'] });
  void store.intent({ kind: 'disconnect', connections: [shown] }); // from a menu opened before the answer
  expect(store.pending.at(-1)!.intent).toEqual({ kind: 'disconnect', connections: ['c1'] });
});

// The engine tells of a change twice, by the answer and by a patch with the same revision, and
// either may come first.
for (const first of ['answer', 'patch']) {
  test(`a cable is the same when its ${first} comes first`, async () => {
    const { engine, store } = opened(card('a'), card('b'));
    const made = store.intent({ kind: 'connectNodes', from: 'a', to: 'b', connectionKind: 'context' });
    const connections = [{ id: 'c1', from: 'a', to: 'b', kind: 'context' }];
    const patch = () => store.applyPatch({ id: 'w', rev: 2, connections });
    if (first === 'patch') expect(patch()).toBe('applied');
    await engine.next().answer({ ok: { rev: 2, connection: 'c1' } });
    // The answer has already brought the store to revision 2, so the patch with that number has
    // nothing to add.
    if (first === 'answer') expect(patch()).toBe('old');
    expect(store.view.connections).toEqual(connections);
    expect(await made).toEqual({ status: 'ok', created: ['c1'] });
    // The answer's id completes the cable that the store drew itself, so no reload is asked for.
    expect(engine.calls).toEqual([]);
  });

  test(`a new card is told when its ${first} comes first`, async () => {
    const { engine, store } = opened(card('a'));
    const made = store.intent({ kind: 'createNote', frame: card('b').frame, text: '' });
    if (first === 'patch') store.applyPatch({ id: 'w', rev: 2, nodes: [card('b')] });
    await engine.next().answer({ ok: { rev: 2, node: 'b' } });
    // The answer names the new card but does not hold it. Without the patch the store opens the
    // workspace again to get it; after the patch this step falls away.
    if (first === 'answer') await engine.next('workspace.open').answer({ ok: current(2, card('a'), card('b')) });
    expect(await made).toEqual({ status: 'ok', created: ['b'] });
  });
}

// The engine did accept the change, so a failed reload must neither turn it into a failure nor
// hold up the next intent.
test('an answer without the new id leads to a reload; callers hear "ok" even when that fails', async () => {
  const { engine, store } = opened(card('a'), card('b'));
  const made = store.intent({ kind: 'fold', nodes: ['a', 'b'] });
  void store.intent({ kind: 'raiseNode', node: 'a' });
  await engine.next().answer({ ok: 'unreadable' });
  await engine.next('workspace.open').answer({ ok: 'unreadable' });
  expect(await made).toEqual({ status: 'ok', created: [] });
  expect(engine.next().params.intent.kind).toBe('raiseNode');
});

test('a stale intent is sent four times at most, and dropped when it no longer makes sense', async () => {
  const { engine, store, errors } = opened(card('a'));
  const moved = store.intent({ kind: 'raiseNode', node: 'a' });
  // Revisions 5 to 8 make four sends. Each refusal brings the current workspace, on which the
  // intent is tried again.
  for (let rev = 5; rev < 9; rev++) await engine.next().answer(err('stale', current(rev, card('a'))));
  expect(await moved).toMatchObject({ status: 'failed', error: { code: 'stale' } });
  expect(errors).toEqual(['stale']);

  const deleted = store.intent({ kind: 'deleteNodes', nodes: ['a'] });
  // Card 'a' is gone from the workspace that comes back, so there is nothing left to delete. Such
  // a drop is no error, and the count stays at one.
  await engine.next().answer(err('stale', current(9, card('b'))));
  expect(await deleted).toEqual({ status: 'dropped' });
  expect(errors).toHaveLength(1);
});

test('a text is sent until it arrives, however often the engine has moved on', async () => {
  const { engine, store } = opened(note('n'));
  const outcome = store.intent(typed('a'));
  // Ten refusals, revisions 5 to 14, well past the four at which other intents give up.
  for (let rev = 5; rev < 15; rev++) await engine.next().answer(err('stale', current(rev, note('n'))));
  await engine.next().answer({ ok: { rev: 15 } });
  expect(await outcome).toMatchObject({ status: 'ok' });
});

test('a text typed while another program wrote in the note joins what it wrote', async () => {
  const { engine, store } = opened(note('n', 'ata'));
  // The second argument holds the text that the typing started from; with it the store can tell
  // the person's edit from what others wrote.
  void store.intent(typed('ata: um'), ['ata']);
  void store.intent(typed('ata: um, dois'), ['ata: um']);
  await engine.next().answer(err('stale', current(5, note('n', 'ata\n- feito'))));
  const again = engine.next();
  // From 'ata' the person added ': um' and the other program a new line; both edits stand in what
  // is sent again.
  expect(again.params).toMatchObject({ rev: 5, intent: { text: 'ata: um\n- feito' } });
  await again.answer(err('refused')); // what was written after it stays whole
  // The refused text was the ground of this one, yet the line '- feito' has to survive in it.
  expect(engine.next().params.intent).toMatchObject({ text: 'ata: um, dois\n- feito' });
  expect(store.view.nodes[0]!.note!.text).toBe('ata: um, dois\n- feito');
});

// Two kinds of typed text are tried, in a note and in a text card, next to a raise, which is an
// ordinary change.
test('a lost link takes changes back, but typed text waits for the reload', async () => {
  const nodes = [note('n'), card('t', { text: parseTextInfo({}) })];
  const { engine, store, errors } = opened(...nodes);
  const texts = [store.intent(typed('a')), store.intent({ kind: 'setText', node: 't', text: 'b' })];
  const raised = store.intent({ kind: 'raiseNode', node: 'n' });
  await engine.next().answer(err('timeout')); // it stands still, and is asked again
  // Three requests meet the lost link: the first text once more, the second text and the raise.
  for (let sent = 0; sent < 3; sent++) await engine.next().answer(err('lost'));
  expect(await raised).toMatchObject({ status: 'failed' });
  // Only the raise is reported, as the texts are still to be sent.
  expect(errors).toEqual(['lost']);
  // z is 0 again because the raise was taken back; both texts remain on screen.
  expect(store.view.nodes).toMatchObject([{ z: 0, note: { text: 'a' } }, { text: { text: 'b' } }]);

  void store.reload(true);
  await engine.next('workspace.open').answer(err('timeout'));
  // The reload counts although its revision 0 is below the 1 that the store was opened with. The
  // texts go out after it.
  await engine.next('workspace.open').answer({ ok: current(0, ...nodes) });
  for (const rev of [1, 2]) await engine.next().answer({ ok: { rev } });
  expect(await Promise.all(texts)).toMatchObject([{ status: 'ok' }, { status: 'ok' }]);
  expect(store.base.nodes).toMatchObject([{ note: { text: 'a' } }, { text: { text: 'b' } }]);
});

test.each(['lost', 'timeout'])(
  'after a text was %s, others keep what they wrote, whether it had arrived or not',
  async (fault) => {
    // After such a fault the store cannot know whether 'ata: um' reached the engine, so both cases
    // must end in the same text.
    for (const arrived of [false, true]) {
      const { engine, store } = opened(note('n', 'ata'));
      void store.intent(typed('ata: um'), ['ata']);
      await engine.next().answer(err(fault));
      void store.intent(typed('ata: um, dois'), ['ata: um']);
      // What the engine holds now: the other program's line, with the person's first text in it or
      // without.
      const now = current(5, note('n', `${arrived ? 'ata: um' : 'ata'}\n- feito`));
      // A lost link needs a reload before anything is sent, while a timeout sends the text again
      // and learns the new state from the refusal.
      if (fault === 'lost') {
        void store.reload(true);
        await engine.next('workspace.open').answer({ ok: now });
      } else await engine.next().answer(err('stale', now));
      await engine.next().answer({ ok: { rev: 6 } });
      // One request or two may be needed; the test leaves that open and checks the final text.
      if (engine.calls.length > 0) await engine.next().answer({ ok: { rev: 7 } });
      expect(store.base.nodes[0]!.note!.text).toBe('ata: um, dois\n- feito');
    }
  },
);

test('a text made from another one than that which waits stands on its own', async () => {
  const { engine, store } = opened(note('n', 'ata\n- feito'));
  void store.intent({ kind: 'raiseNode', node: 'n' });
  void store.intent(typed('ata: um'), ['ata']); // from an earlier page
  // It was made from 'ata: um\n- feito', not from the waiting 'ata: um'. Merging them would set it
  // against the wrong starting text.
  void store.intent(typed('ata: um, dois\n- feito'), ['ata: um\n- feito']);
  // Three answers for three requests: had the two texts merged, the last `next` would find none
  // and throw.
  for (const rev of [2, 3, 4]) await engine.next().answer({ ok: { rev } });
  expect(store.base.nodes[0]!.note!.text).toBe('ata: um, dois\n- feito');
});

test('what is typed after a loss of the link comes after all that was typed before', async () => {
  const { engine, store } = opened(note('n'));
  for (const text of ['a', 'ab']) void store.intent(typed(text));
  // Both texts are sent and lost before 'abc' is typed, so the new text meets others that wait for
  // the reload.
  for (let sent = 0; sent < 2; sent++) await engine.next().answer(err('lost'));
  void store.intent(typed('abc'));
  expect(store.view.nodes[0]!.note!.text).toBe('abc');
  void store.reload(true);
  await engine.next('workspace.open').answer({ ok: current(1, note('n')) });
  // Two requests carry the three texts, and the newest has to be the one that remains.
  for (const rev of [2, 3]) await engine.next().answer({ ok: { rev } });
  expect(store.base.nodes[0]!.note!.text).toBe('abc');
});

test('a full disk takes changes back, but typed text goes there as soon as there is room', async () => {
  // Just setTimeout is faked: `settled` needs the real setImmediate, or the answers would never
  // come back.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { engine, store, errors } = opened(note('n'));
  let told = 0;
  store.onFull = () => told++;
  const text = store.intent(typed('a'));
  void store.intent({ kind: 'raiseNode', node: 'n' });
  // The text and the raise both meet the full disk; the raise alone is given up and reported.
  for (let sent = 0; sent < 2; sent++) await engine.next().answer(err('full'));
  expect(errors).toEqual(['full']);
  void store.intent(typed('ab'));
  // The newer text takes the place of the waiting one, so a single entry is left to send.
  expect(store.unsent).toMatchObject([{ intent: typed('ab') }]);
  // No answer or patch wakes the store here; it tries again by itself once ROOM_MS has passed.
  vi.advanceTimersByTime(ROOM_MS);
  await engine.next().answer(err('full'));
  vi.advanceTimersByTime(ROOM_MS);
  await engine.next().answer({ ok: { rev: 2 } });
  expect(await text).toMatchObject({ status: 'ok' });
  expect(store.base.nodes).toMatchObject([{ z: 0, note: { text: 'ab' } }]);
  // Three answers said 'full', but the person is told once.
  expect(told).toBe(1);
});

test('patches: other, old, gap; and a reload that is older than a later gap is asked again', async () => {
  const { engine, store } = opened(card('a'));
  expect(store.applyPatch({ id: 'other', rev: 2 })).toBe('other');
  expect(store.applyPatch({ id: 'w', rev: 1 })).toBe('old');
  // Revision 2 is missing between 1 and 3, so the patch cannot be applied and the store asks for
  // the whole workspace.
  expect(store.applyPatch({ id: 'w', rev: 3 })).toBe('gap');
  // No second request goes out while the reload is under way, but the store has to remember that
  // it needs revision 5.
  expect(store.applyPatch({ id: 'w', rev: 5 })).toBe('gap');
  // Revision 3 is behind the 5 already heard of, so the store must ask once more.
  await engine.next('workspace.open').answer({ ok: current(3, card('b')) });
  await engine.next('workspace.open').answer({ ok: current(5, card('c')) });
  expect(store.view.nodes[0]!.id).toBe('c');
  expect(store.applyPatch({ id: 'w', rev: 6, nodes: [card('c', { group: 'unnamed' })] })).toBe('applied');
  // The patch puts the card in a group that it does not describe. It is applied all the same, and
  // the workspace is then opened again.
  expect(engine.calls.map((call) => call.method)).toEqual(['workspace.open']);
});

test('undo states: of this workspace, and never an older one', () => {
  const { store } = opened();
  const state = (workspace: string, rev: number) => store.setUndo({ workspace, rev, undo: 'move' });
  // The calls run in this order and build on each other: after revision 4 is taken, 3 is too old
  // while a second 4 passes. 'W' counts as 'w', so case does not matter in the id.
  expect([state('W', 4), state('w', 3), state('w', 4), state('x', 9), store.setUndo(null)]).toEqual([
    true,
    false,
    true,
    false,
    false,
  ]);
});
