/*
 * Runs the workspace engine against an in-memory SQLite database and checks undo and redo, moves
 * between workspaces, copies, tabs, the order of messages and the size limit. Tests act as the
 * window through `send`, which passes an intent, and as other hands through `workspaces.change`,
 * which makes no step to undo. What comes of it is read from the present records, from the
 * answers, and from two logs, `events` and `changes`. Both logs and the engine are made anew
 * before each test, so no history carries over from one to the next.
 */
import Database from 'better-sqlite3';
import { beforeEach, expect, test, vi } from 'vitest';
import { changeNode } from '../../shared/draft.ts';
import { encodeJSON, MAX_FRAME } from '../../shared/frames.ts';
import type { Intent } from '../../shared/intents.ts';
import { setFolder } from '../sessions/terminal-cards.ts';
import { Workspaces, type WorkspaceChange } from './index.ts';

const frame = { x: 0, y: 0, w: 100, h: 100 };
const target = { kind: 'local' } as const;

/**
 * Only the names of the messages to the window, not what they carry. The sender looks this
 * variable up at each message, so a test may assign an empty array to watch what follows from
 * there.
 */
let events: string[];
let changes: WorkspaceChange[];
let workspaces: Workspaces;
let id: string;

beforeEach(() => {
  events = [];
  changes = [];
  workspaces = new Workspaces(new Database(':memory:'), { send: (name) => events.push(name) });
  workspaces.changed.on((change) => changes.push(change));
  id = workspaces.create('A', '', null);
});

/**
 * Opening first gives the present revision, so an intent sent this way is not behind the changes
 * made just before it.
 */
const send = (intent: Intent, to = id) => workspaces.intent(to, workspaces.open(to).rev, intent);
const note = (text: string, x = 0, to = id) => send({ kind: 'createNote', frame: { ...frame, x }, text }, to).node!;
const nodes = (of = id) => workspaces.find(of)!.nodes;

test('undo brings back a deleted card with its cable, group and folder, and leaves later changes alone', () => {
  // The cards are 100 wide and stand at 0, 200 and 400, so none overlaps another.
  const [a, b, c] = [note('a'), note('b', 200), note('c', 400)];
  send({ kind: 'groupNodes', nodes: [a, b], name: 'G' });
  send({ kind: 'fold', nodes: [a, b] });
  send({ kind: 'connectNodes', from: a, to: c, connectionKind: 'context' });
  const before = workspaces.find(id)!;
  send({ kind: 'deleteNodes', nodes: [a, b] });
  expect(changes.at(-1)!.gone.map((node) => node.id)).toEqual([a, b]);
  // Only c is left by now, so it alone gets the title. The deletion stays the last step, which is
  // why undo still answers 'delete'.
  workspaces.change(id, (draft) => {
    draft.nodes = draft.nodes.map((node) => ({ ...node, title: 'by an agent' }));
  });
  expect(send({ kind: 'undo' }).action).toBe('delete');
  const { connections, groups, folders } = workspaces.find(id)!;
  expect({ connections, groups, folders }).toEqual({
    connections: before.connections,
    groups: before.groups,
    folders: before.folders,
  });
  // c comes first, though it was made last: a and b come back behind the cards that stayed, with
  // the empty titles they had when they were deleted.
  expect(nodes().map((node) => node.title)).toEqual(['by an agent', '', '']);
  expect(send({ kind: 'redo' }).action).toBe('delete');
  expect(nodes()).toHaveLength(1);
});

test('a card that undo brings back leaves its edge to the one that has taken it', () => {
  const [a, b] = [note('a'), note('b', 200)];
  const dock = { side: 'left', width: 300 } as const;
  send({ kind: 'setDock', node: a, dock });
  send({ kind: 'deleteNodes', nodes: [a] });
  // `setDock` has no step name, so the undo below reaches the deletion although this came later.
  // By then b holds the left edge, and a comes back without a dock.
  send({ kind: 'setDock', node: b, dock });
  send({ kind: 'undo' });
  expect(nodes().map((node) => [node.id, node.dock])).toEqual([
    [b, dock],
    [a, undefined],
  ]);
});

test('a workspace never grows too large for the one message that opens it', () => {
  const [a, b] = [note('a'), note('b')];
  // As UTF-8 JSON each repeat takes 7 bytes: two for ç, two for ã, one for o and two for the
  // escaped line break. One such text is 9.8 million bytes and fits; two would be 19.6 million and
  // do not.
  const long = 'ção\n'.repeat(1_400_000);
  send({ kind: 'setNoteText', node: a, text: long });
  const full = workspaces.find(id)!;
  expect(() => send({ kind: 'setNoteText', node: b, text: long })).toThrow('Não cabe mais texto');
  // The very same record, not an equal one: a refused change leaves nothing behind.
  expect(workspaces.find(id)).toBe(full);
  send({ kind: 'setNoteText', node: b, text: 'curta' });
  // Emptying a makes room for the long text in b. What counts is what the workspace holds now, not
  // what its undo history still keeps.
  send({ kind: 'setNoteText', node: a, text: '' });
  send({ kind: 'setNoteText', node: b, text: long });
  expect(encodeJSON(workspaces.open(id)).length).toBeLessThan(MAX_FRAME);
});

test('undo takes back where a card stood, not how large it has become since', () => {
  const a = note('a');
  send({ kind: 'moveNodes', moves: [{ node: a, frame: { ...frame, x: 70 } }] });
  // The width changes after the move, outside the steps. Undo then takes x from 70 back to 0 and
  // leaves w at 1100, so a frame is not put back as a whole.
  workspaces.change(id, (draft) => {
    draft.nodes = draft.nodes.map((node) => ({ ...node, frame: { ...node.frame, w: 1100 } }));
  });
  send({ kind: 'undo' });
  expect(nodes()[0]!.frame).toEqual({ ...frame, w: 1100 });
});

test('steps: typing joins, what is only shown makes none, a new step ends redo', () => {
  const a = note('a');
  const undoable = () => workspaces.open(id).undo;
  send({ kind: 'setNoteText', node: a, text: 'ab' });
  // Typed in the same note within the pause of five seconds, so it joins the step of 'ab'. One
  // undo therefore goes from 'abc' straight to 'a'.
  send({ kind: 'setNoteText', node: a, text: 'abc' });
  send({ kind: 'raiseNode', node: a });
  expect(undoable()).toMatchObject({ undo: 'edit', redo: null });
  send({ kind: 'undo' });
  expect(workspaces.node(id, a)!.note!.text).toBe('a');
  // The states before and after are equal, so no step is added and the redo of the typing
  // survives. The next move changes w from 100 to 300, which is a real step and clears it.
  send({ kind: 'moveNodes', moves: [{ node: a, frame }] }); // dragged, and put back
  expect(undoable()).toMatchObject({ undo: 'create', redo: 'edit' });
  send({ kind: 'moveNodes', moves: [{ node: a, frame: { ...frame, w: 300 } }] });
  expect(undoable()).toMatchObject({ undo: 'resize', redo: null });
  for (let step = 0; step < 2; step++) send({ kind: 'undo' });
  const { rev } = workspaces.open(id);
  // Two undos took back the resize and the creation. With nothing left, the answer has no action
  // and the revision stays as it was.
  expect(send({ kind: 'undo' })).toEqual({ rev, action: null });
});

test('what changes elsewhere while a note is typed stays when the typing is taken back', () => {
  const [a, portal] = [note('a'), send({ kind: 'createPortal', frame, target }).node!];
  send({ kind: 'setNoteText', node: a, text: 'ab' });
  // Falls between two edits that become one step, without being a step itself. The joined step
  // must start from a state that already has this address, or undo would take it away with the
  // typing.
  send({ kind: 'setPortal', node: portal, url: 'https://one.example' });
  send({ kind: 'setNoteText', node: a, text: 'abc' });
  send({ kind: 'undo' });
  expect(nodes()).toMatchObject([{ note: { text: 'a' } }, { browser: { url: 'https://one.example' } }]);
});

test('a long text is taken back bit by bit, and what others have written in the note stays', () => {
  vi.useFakeTimers();
  try {
    const a = note('Ata');
    for (let line = 1; line <= 30; line++) {
      vi.advanceTimersByTime(4000);
      send({ kind: 'setNoteText', node: a, text: `${workspaces.node(id, a)!.note!.text}\n${line}` });
    }
    const text = workspaces.node(id, a)!.note!.text;
    workspaces.change(id, (draft) =>
      changeNode(draft, a, (node) => ({ ...node, note: { ...node.note!, text: `${text}\n- feito` } })),
    );
    send({ kind: 'undo' });
    const left = workspaces.node(id, a)!.note!.text;
    expect(left).toMatch(/^Ata\n1\n2\n[^]*\n- feito$/);
    expect(left.length).toBeLessThan(text.length);
    send({ kind: 'redo' });
    expect(workspaces.node(id, a)!.note!.text).toBe(`${text}\n- feito`);
  } finally {
    // Also when an expectation fails, or the tests after this one would run on a clock that stands
    // still.
    vi.useRealTimers();
  }
});

test('taking back a name or a role leaves the page, the account and the face of the card', () => {
  const portal = send({ kind: 'createPortal', frame, target }).node!;
  send({ kind: 'renameNode', node: portal, title: 'Loja' });
  // Later than the renaming but no step, so undo reaches past it: the title goes back and the
  // address stays.
  send({ kind: 'setPortal', node: portal, url: 'https://one.example' });
  send({ kind: 'undo' });
  expect(workspaces.node(id, portal)).toMatchObject({
    title: '',
    browser: { url: 'https://one.example', named: false },
  });
  const agent = send({ kind: 'createTerminal', frame, target, title: '', agent: 'claude' }).node!;
  send({ kind: 'setRole', node: agent, role: 'Revisora' });
  send({ kind: 'setTerminalAccount', node: agent, account: 'work' });
  send({ kind: 'setChatMode', node: agent, chat: true });
  // The account and the chat mode make no steps either, so the role is the last thing that can be
  // taken back.
  send({ kind: 'undo' });
  expect(workspaces.node(id, agent)!.terminal).toMatchObject({ account: 'work', chat: true });
  expect(workspaces.node(id, agent)!.terminal!.role).toBeUndefined();
});

test('a card whose creation or deletion is taken back comes again as it was last', () => {
  const portal = send({ kind: 'createPortal', frame, target }).node!;
  const visit = (url: string) => send({ kind: 'setPortal', node: portal, url });
  const address = () => workspaces.node(id, portal)!.browser!.url;
  visit('https://one.example');
  // The address was set after the creation, so the step's own record of the card lacks it. Taking
  // the step back stores the card as it is at that moment, and redo brings that one.
  send({ kind: 'undo' });
  send({ kind: 'redo' });
  expect(address()).toBe('https://one.example');
  send({ kind: 'deleteNodes', nodes: [portal] });
  send({ kind: 'undo' });
  visit('https://two.example');
  // The same the other way round: redoing the deletion stores the card with its second address,
  // which the next undo brings back.
  send({ kind: 'redo' });
  send({ kind: 'undo' });
  expect(address()).toBe('https://two.example');
});

test('a text is taken back with its first words, which alone can be seen', () => {
  const text = send({ kind: 'addText', frame, text: '' }).node!;
  send({ kind: 'setText', node: text, text: 'Olá' });
  // The first words joined the creation because the text was still empty. One undo therefore
  // removes the card, rather than leaving an empty text that nobody can see.
  expect(send({ kind: 'undo' }).action).toBe('create');
  expect(nodes()).toEqual([]);
  send({ kind: 'redo' });
  expect(nodes()[0]!.text!.text).toBe('Olá');
});

// Once the text has words, each of these is a step of its own: emptying it, replacing it, or
// changing only its size. None may join the creation, or undo would remove the text altogether.
test.each([{ text: '' }, { text: 'Oi' }, { size: 24 }])(
  'a step back from %o is the text as it was written',
  (change) => {
    const text = send({ kind: 'addText', frame, text: '' }).node!;
    send({ kind: 'setText', node: text, text: 'Olá' });
    const written = nodes();
    send({ kind: 'setText', node: text, ...change });
    // Makes sure that the change did something, since a change without effect makes no step and
    // undo would go on to the creation.
    expect(nodes()).not.toEqual(written);
    send({ kind: 'undo' });
    expect(nodes()).toEqual(written);
  },
);

test('copies are taken back with their first move, without which they would hide their originals', () => {
  const a = note('a');
  const copies = send({ kind: 'duplicateNodes', nodes: [a] }).nodes!;
  const move = (x: number) => send({ kind: 'moveNodes', moves: [{ node: copies[0]!, frame: { ...frame, x } }] });
  // The copy lies exactly on its original at x 0, so this move joins the step that made it. At 300
  // it covers nothing, so the move to 600 is a second step: the first undo gives 300, the next
  // removes the copy.
  move(300);
  move(600);
  send({ kind: 'undo' });
  expect(nodes().map((node) => node.frame.x)).toEqual([0, 300]);
  send({ kind: 'undo' });
  expect(nodes().map((node) => node.id)).toEqual([a]);
});

test('a card that comes back by undo finds its edge and its pin taken, and does without', () => {
  const terminal = { kind: 'createTerminal', frame, target, title: 'T', agent: null } as const;
  const [a, b] = [send(terminal).node!, send(terminal).node!];
  send({ kind: 'groupNodes', nodes: [a, b], name: 'G' });
  const choose = (node: string) => {
    send({ kind: 'setDock', node, dock: { side: 'left', width: 300 } });
    send({ kind: 'setPinned', node, pinned: true });
  };
  choose(a);
  send({ kind: 'deleteNodes', nodes: [a] });
  // Not sent as intents, because `setPinned` would be an 'edit' step and undo would take that back
  // instead of the deletion.
  workspaces.change(id, (draft) => {
    draft.nodes = draft.nodes.map((node) => ({ ...node, dock: { side: 'left', width: 300 }, pinned: true }));
  });
  send({ kind: 'undo' });
  expect(nodes().map((node) => [node.id, node.dock?.side, node.pinned])).toEqual([
    [b, 'left', true],
    [a, undefined, undefined],
  ]);
});

test('dragging a folder that has another size than its open card had is a move', () => {
  const [a, b] = [note('a'), note('b', 200)];
  send({ kind: 'fold', nodes: [a, b], active: a });
  // The first move makes the folder 300 wide, which is a resize. The second finds it at 300
  // already and only shifts it to x 50. The width compared is that of the frame shown, not the one
  // that the card itself holds.
  const steps = [0, 50].map((x) => {
    send({ kind: 'moveNodes', moves: [{ node: a, frame: { ...frame, x, w: 300 } }] });
    return workspaces.open(id).undo!.undo;
  });
  expect(steps).toEqual(['resize', 'move']);
});

test('a terminal that opens in the home tells so', () => {
  const { node } = send({ kind: 'createTerminal', frame, target, title: 'T', agent: null });
  expect(workspaces.node(id, node!)!.terminal).toMatchObject({ agent: 'shell', directory: '~' });
});

test('copies outlive their originals, keep their places and start the same program', () => {
  const shell = { kind: 'createTerminal', frame: { ...frame, x: 300 }, target, title: 'T', command: 'htop' } as const;
  const terminal = send({ ...shell, conversation: 'x' }).node!;
  const a = note('a');
  send({ kind: 'connectNodes', from: terminal, to: a, connectionKind: 'context' });
  // The clip is made before the originals are deleted, and it carries the cable between the two as
  // well.
  const clip = workspaces.copy(id, [terminal, a]);
  send({ kind: 'deleteNodes', nodes: [terminal, a] });
  const other = workspaces.create('B', '', null);
  const pasted = send({ kind: 'pasteNodes', clip, visible: { x: 0, y: 0, w: 1000, h: 1000 } }, other).nodes!;
  // Together the cards take up 400 by 100, from the note at 0 to the end of the terminal at 400.
  // Centred in a view of 1000 by 1000 their corner is at 300, 450, so the note stands at 300 and
  // the terminal at 300 + 300 = 600.
  expect(nodes(other).map((node) => [node.id, node.frame.x, node.frame.y])).toEqual([
    [pasted[0], 600, 450],
    [pasted[1], 300, 450],
  ]);
  expect(workspaces.find(other)!.connections).toMatchObject([{ from: pasted[0], to: pasted[1] }]);
  // The conversation is left out: two cards must not share one.
  expect(workspaces.launch(pasted[0]!)).toEqual({ command: 'htop' });
  const twice = send({ kind: 'duplicateNodes', nodes: [pasted[1]!, pasted[0]!] }, other).nodes!;
  // The answer follows the order asked for, note first, although the terminal comes first in the
  // workspace.
  expect(twice.map((copy) => workspaces.node(other, copy)!.kind)).toEqual(['note', 'terminal']);
  expect(() => send({ kind: 'pasteNodes', clip: '../x', visible: frame })).toThrow('não existem mais');
});

test('a new tab opens right after the one that asked for it', () => {
  const [a, b] = [note('a'), note('b', 200)];
  send({ kind: 'fold', nodes: [a, b] });
  const made = send({ kind: 'newTab', node: a, make: 'note' }).node!;
  // The new tab also becomes the active one, unlike a card made with `insertAfter` in the next
  // test.
  expect(Object.values(workspaces.find(id)!.folders!)).toMatchObject([{ active: made, order: [a, made, b] }]);
});

test('a card made while tabs show comes after the open one, which stays open: somebody may be typing there', () => {
  const [a, b] = [note('a'), note('b', 200)];
  send({ kind: 'tabsSetView', view: 'tabs', selected: a });
  const made = send({ kind: 'createNote', frame, text: '', group: null, insertAfter: a }).node!;
  // Cards that belong to no group are kept under the key `none`.
  expect(workspaces.find(id)!.tabs!.groups.none).toEqual({ tabs: [a, made, b].map((card) => ({ card })), active: a });
});

test('cards move to another workspace and back, until they have changed there', () => {
  const other = workspaces.create('B', '', null);
  const [a, b, c] = [note('a'), note('b', 200), note('c', 400)];
  send({ kind: 'fold', nodes: [a, b] });
  send({ kind: 'connectNodes', from: a, to: c, connectionKind: 'context' });
  const before = workspaces.find(id)!;
  const there = note('d', 0, other);
  const untouched = workspaces.find(other);
  const moved = workspaces.moves.move(id, other, [a]);
  // Only a was named, but b lies in the same folder and goes along. The cable to c is cut, since
  // its ends would be in two workspaces.
  expect(moved).toMatchObject({ cards: 2, cut: 1, workspace: 'B' });
  // Moved cards are not reported as gone, as deleted ones are.
  expect(changes.flatMap((change) => change.gone)).toEqual([]);
  expect(Object.keys(workspaces.find(other)!.folders!)).toEqual(Object.keys(before.folders!));

  // A new cable at the other end does not hinder the way back; it disappears with the card that it
  // hangs on.
  send({ kind: 'connectNodes', from: a, to: there, connectionKind: 'context' }, other);
  workspaces.moves.undo(moved.move);
  expect(workspaces.find(other)).toEqual(untouched);
  // The cards may come back in another order, so only their presence is checked; all other parts
  // must be equal.
  expect(workspaces.find(id)).toEqual({ ...before, nodes: expect.arrayContaining([...before.nodes]) as unknown });

  const again = workspaces.moves.move(id, other, [c]);
  // Changing the card itself does end the way back, or the new title would be lost or taken along
  // unasked.
  send({ kind: 'renameNode', node: c, title: 'new' }, other);
  expect(() => workspaces.moves.undo(again.move)).toThrow('mudaram');
});

test('cards that are laid out to be read go to another workspace as they rest, and come back as they lay', () => {
  const other = workspaces.create('B', '', null);
  const [a, b] = [note('a'), note('b', 900)];
  const place = (at: string, node: string) => workspaces.node(at, node)?.frame;
  const laidOut = [a, b].map((node) => place(id, node));
  const resting = { [a]: { x: 0, y: 0, w: 90, h: 60 }, [b]: { x: 100, y: 0, w: 90, h: 60 } };
  const seen = { frontmost: true, workspace: id, lifted: [], standard: [a, b], selection: [], visible: null };
  // The window tells where the cards rest while they are laid out. The move takes those frames, 90
  // by 60 and 100 apart, instead of the ones stored in the workspace, where b stands at 900.
  workspaces.screen = { ...seen, area: undefined, resting };
  const { move } = workspaces.moves.move(id, other, [a, b]);
  expect([place(other, a), place(other, b)]).toMatchObject([
    { x: 0, w: 90, h: 60 },
    { x: 100, w: 90, h: 60 },
  ]);
  workspaces.moves.undo(move);
  expect([a, b].map((node) => place(id, node))).toEqual(laidOut);
});

/** A note that was taken out of an archived workspace. */
function takenOut(): { old: string; card: string } {
  const old = workspaces.create('B', '', null);
  const card = note('a', 0, old);
  workspaces.archive(old);
  const node = workspaces.node(old, card)!;
  // Naming the old workspace and the card makes it the source of this step, so undo puts the card
  // back there instead of just removing it.
  workspaces.reopen(id, (draft) => void draft.nodes.push(node), { id: old, nodes: new Set([card]) });
  return { old, card };
}

test('undo and redo take a reopened card back and forth as it is now', () => {
  const { old, card } = takenOut();
  workspaces.change(id, (draft) => changeNode(draft, card, (node) => ({ ...node, title: 'by an agent' })));
  send({ kind: 'undo' });
  expect(workspaces.node(old, card)!.title).toBe('by an agent');
  workspaces.restore(old);
  // A step in the old workspace's own history, so it does not end the redo that waits in the first
  // one. Redo then fetches the card with both changes.
  send({ kind: 'setNoteText', node: card, text: 'written there' }, old);
  send({ kind: 'redo' });
  expect(workspaces.node(id, card)).toMatchObject({ title: 'by an agent', note: { text: 'written there' } });
});

test('undo leaves a reopened card alone that was closed in a third workspace', () => {
  const { card } = takenOut();
  const third = workspaces.create('C', '', null);
  workspaces.moves.move(id, third, [card]);
  send({ kind: 'archiveNodes', nodes: [card], keepRunning: false }, third);
  // Goes to the first workspace, whose last step is the reopening. The card has left it since and
  // was closed elsewhere, so undo must not bring it back to its old workspace.
  send({ kind: 'undo' });
  expect(workspaces.workspaceOf(card)).toBeNull();
});

test('a reopened card whose old workspace is deleted leaves the canvas with an undo, as the window is told', () => {
  const { old, card } = takenOut();
  expect(workspaces.open(id).undo!.undoTakes).toEqual([]);
  events = [];
  // The step loses its source, so the card has nowhere to go back to. It now counts among those
  // that undo takes off the canvas, and the window has to hear of that.
  workspaces.delete(old);
  expect([events.includes('undo.changed'), workspaces.open(id).undo!.undoTakes]).toEqual([true, [card]]);
  send({ kind: 'undo' });
  expect(changes.at(-1)!.gone.map((node) => node.id)).toEqual([card]);
});

test('steps back bring split tabs back, also once one of their cards was elsewhere', () => {
  const [a, b] = [note('a'), note('b', 200)];
  send({ kind: 'tabsSplit', card: a, beside: b, side: 'top' });
  const { tabs } = workspaces.find(id)!;
  send({ kind: 'groupNodes', nodes: [a], name: 'G' });
  note('c', 400);
  // Takes back c and then the group. While a was in the group it had left the split, so the tabs
  // must be restored from the step and not from the present state.
  for (let step = 0; step < 2; step++) send({ kind: 'undo' });
  expect(workspaces.find(id)!.tabs).toEqual(tabs);
});

test('a group moves with its name and its split tabs', () => {
  const other = workspaces.create('B', '', null);
  const [a, b] = [note('a'), note('b', 200)];
  const group = send({ kind: 'groupNodes', nodes: [a, b], name: 'G' }).group!;
  send({ kind: 'tabsSplit', card: a, beside: b, side: 'top' });
  workspaces.moves.move(id, other, [a, b]);
  const { groups, tabs } = workspaces.find(other)!;
  expect(groups).toEqual({ [group]: 'G' });
  // Side 'top' puts a above b, hence a column with a first. The group keeps its id in the other
  // workspace, so its tabs are found under the same key.
  expect(tabs!.groups[group]!.tabs).toMatchObject([{ axis: 'column', children: [{ card: a }, { card: b }] }]);
});

test('what the engine notes of a moved card does not end the way back, and comes along', () => {
  const other = workspaces.create('B', '', null);
  const terminal = { kind: 'createTerminal', frame, target, title: 'T', agent: null } as const;
  const a = send(terminal).node!;
  const { move } = workspaces.moves.move(id, other, [a]);
  // Noted by the engine, not done by the person, so the move can still be undone where a renaming
  // would prevent it. The last folder noted comes back with the card.
  setFolder(workspaces, a, '/srv');
  setFolder(workspaces, a, '/usr');
  workspaces.moves.undo(move);
  expect([nodes(other).length, nodes()]).toMatchObject([0, [{ id: a, frame, terminal: { directory: '/usr' } }]]);
});

test('the window hears a new cable’s name before its patch, and any other patch before the answer', async () => {
  const [a, b] = [note('a'), note('b')];
  events = [];
  send({ kind: 'connectNodes', from: a, to: b, connectionKind: 'context' });
  // The answer with the cable's name is out before any message. The patch and the news about undo
  // follow only once the event loop has turned.
  expect(events).toEqual([]);
  await new Promise((done) => setImmediate(done));
  expect(events).toEqual(['workspace.patch', 'undo.changed']);
  send({ kind: 'raiseNode', node: a });
  // One more event is there at once, without waiting. Raising a card makes no step, so no
  // 'undo.changed' comes with it.
  expect(events).toHaveLength(3);
});

test('the list keeps its order, with what it does not name at the end', () => {
  const [b, c] = [workspaces.create('B', '', null), workspaces.create('C', '', null)];
  // The id that no workspace has is passed over, and b, which is not named, goes to the end.
  workspaces.order([c, 'gone', id]);
  expect(workspaces.list().map((row) => row.id)).toEqual([c, id, b]);
  workspaces.update({ id, name: 'N', icon: 'star', color: 'red' });
  expect(workspaces.open(id).workspace).toMatchObject({ name: 'N', icon: 'star', color: 'red' });
});
