/*
 * Checks what an intent makes of a workspace, and two neighbouring rules: what is left of an
 * intent that is sent again, and when agents have to ask. Most small cases are rows of a table:
 * cards go in, one intent is applied, and just the fields that the row names are compared. Longer
 * cases feed the workspace from one call into the next. No engine result is passed to applyIntent,
 * so new groups and folders get provisional ids such as '~g:a,b'.
 */
import { expect, test } from 'vitest';
import { card, terminal, workspaceOf } from '../../test/cards.ts';
import { applyIntent } from './apply-intent.ts';
import { parseDrawingInfo, parseFileTree, type BrowserInfo } from './card-specs.ts';
import { nodeOf } from './folders.ts';
import type { Intent } from './intents.ts';
import { effectivePolicy } from './maestro.ts';
import { stillMakesSense } from './still-makes-sense.ts';
import type { Node, Workspace } from './workspace.ts';

/**
 * Its place is far from 0, 0, so a test can tell place and size apart: setText below takes w and h
 * of 50 and leaves x and y at 0.
 */
const frame = { x: 900, y: 900, w: 50, h: 50 };
const portal = (browser: Partial<BrowserInfo> = {}) =>
  card('p', {
    kind: 'browser',
    browser: { target: { kind: 'local' }, url: 'old', device: null, named: false, ...browser },
  });
/**
 * The slash at the end is part of the case: the title is still expected to be 'proj'.
 */
const tree = parseFileTree({ root: '/srv/proj/' });
const role = (name: string, color: string) => ({ name, color, instructions: 'i' });
const inRole = (id: string, name: string, color: string) => {
  const node = terminal(id);
  return { ...node, terminal: { ...node.terminal!, role: role(name, color) } };
};
/**
 * The row that uses these gives each of the eight to a role of its own, so the ninth role, 'nona',
 * is expected to begin again at 'orange'.
 */
const COLORS = ['orange', 'blue', 'red', 'purple', 'green', 'teal', 'pink', 'gray'];

/** What a record has in the fields that are named; undefined stands for an absent one. */
function told(record: unknown, fields: object): unknown {
  // Walks the expected fields, not the record, so what a row leaves unnamed may change without
  // failing it. For a card that is gone the first read throws, which fails the test too.
  const entries = Object.entries(fields).map(([name, field]: [string, unknown]) => {
    const value = (record as Record<string, unknown>)[name];
    // Objects are descended into, so { browser: { url: 'new' } } checks the url alone; arrays and
    // null are compared whole. A field given as undefined still counts: toEqual fails if the
    // record has a value there.
    return [name, typeof field === 'object' && field !== null && !Array.isArray(field) ? told(value, field) : value];
  });
  return Object.fromEntries(entries);
}

/**
 * By card id, the last part holds the fields to look at afterwards. Some inputs lie past a limit:
 * 99 characters are cut to 80, a font size of 40 comes down to 32.
 */
const changes: [what: string, nodes: Node[], intent: Intent, changed: Record<string, object>][] = [
  [
    'a portal gets its page’s title, cut',
    [portal()],
    { kind: 'setPortal', node: 'p', url: 'new', title: 'x'.repeat(99) },
    { p: { title: 'x'.repeat(80), browser: { url: 'new' } } },
  ],
  [
    'a named portal keeps its name',
    [portal({ named: true })],
    { kind: 'setPortal', node: 'p', url: 'new', title: 'page' },
    { p: { title: '' } },
  ],
  [
    'a profile alone leaves the address',
    [portal()],
    { kind: 'setPortal', node: 'p', profile: null },
    { p: { browser: { url: 'old', profile: null } } },
  ],
  [
    'a tree is named after its last folder',
    [card('t', { fileTree: { ...tree, root: '/' } })],
    { kind: 'setFileTree', node: 't', tree },
    { t: { title: 'proj' } },
  ],
  [
    'a note’s size is rounded and kept in range',
    [card('n', { note: { text: '', color: 'red' } })],
    { kind: 'setNoteStyle', node: 'n', fontSize: 40 },
    { n: { note: { color: 'red', fontSize: 32 } } },
  ],
  [
    'the highest card stays when another shares its place',
    [card('a', { z: 3 }), card('b', { z: 3 })],
    { kind: 'raiseNode', node: 'a' },
    { a: { z: 3 } },
  ],
  [
    'one card for each edge',
    [card('a', { dock: { side: 'left', width: 1 } }), card('b')],
    { kind: 'setDock', node: 'b', dock: { side: 'left', width: 2 } },
    { a: { dock: undefined }, b: { dock: { width: 2 } } },
  ],
  [
    'a card that is folded away stands at no edge',
    [card('a', { dock: { side: 'left', width: 1 } }), card('b')],
    { kind: 'fold', nodes: ['a', 'b'], active: 'b' },
    { a: { dock: undefined }, b: { dock: undefined } },
  ],
  [
    'one pinned terminal for each group',
    [terminal('a', { group: 'g', pinned: true }), terminal('b', { group: 'g' })],
    { kind: 'setPinned', node: 'b', pinned: true },
    { a: { pinned: undefined }, b: { pinned: true } },
  ],
  [
    'a note is never pinned',
    [card('a', { group: 'g' })],
    { kind: 'setPinned', node: 'a', pinned: true },
    { a: { pinned: undefined } },
  ],
  [
    'a loose card joins the only group among the others',
    [card('a', { group: 'g' }), card('b')],
    { kind: 'groupNodes', nodes: ['a', 'b'], name: 'N' },
    { a: { group: 'g' }, b: { group: 'g' } },
  ],
  [
    'loose cards make a new group',
    [card('a'), card('b')],
    { kind: 'groupNodes', nodes: ['a', 'b'], name: 'N' },
    { a: { group: '~g:a,b' } },
  ],
  [
    'a role is spelt as another card spells it',
    [inRole('a', 'Revisão', 'blue'), terminal('b')],
    { kind: 'setRole', node: 'b', role: ' revisao ' },
    { b: { terminal: { role: role('Revisão', 'blue') } } },
  ],
  [
    'colours of roles come round',
    [...COLORS.map((color) => inRole(color, color, color)), terminal('b')],
    { kind: 'setRole', node: 'b', role: 'nona' },
    { b: { terminal: { role: { color: 'orange' } } } },
  ],
  [
    'a blank role is none',
    [inRole('a', 'x', 'red')],
    { kind: 'setRole', node: 'a', role: '  ' },
    { a: { terminal: { role: undefined } } },
  ],
];

for (const [what, nodes, intent, changed] of changes) {
  test(what, () => {
    const after = applyIntent(workspaceOf(nodes, { groups: { g: 'G' } }), intent);
    for (const [id, fields] of Object.entries(changed)) expect(told(nodeOf(after, id), fields)).toEqual(fields);
  });
}

test('the given workspace stays, and an unchanged card is the same record after', () => {
  const before = workspaceOf([card('a'), card('b')]);
  // A deep copy, because comparing the workspace with itself would not show a write into one of
  // its records.
  const copy = structuredClone(before);
  const after = applyIntent(before, {
    kind: 'moveNodes',
    moves: [
      { node: 'a', frame },
      { node: 'gone', frame },
    ],
  });
  expect(before).toEqual(copy);
  expect(nodeOf(after, 'a')!.frame).toEqual(frame);
  // toBe, because the record itself has to be shared; an equal copy would not do.
  expect(nodeOf(after, 'b')).toBe(nodeOf(before, 'b'));
});

const line = card('line', {
  kind: 'drawing',
  frame: { x: 0, y: 0, w: 100, h: 100 },
  drawing: parseDrawingInfo({
    shape: 'arrow',
    points: [
      { x: 0, y: 0.5 },
      { x: 1, y: 0.5 },
    ],
  }),
});

/**
 * Turns shares back into canvas points. A new layout changes the frame along with the points, so
 * the shares alone would not tell where an end is. Rounding hides what dividing by the frame's
 * size leaves behind.
 */
const ends = (workspace: Workspace) => {
  const { frame: box, drawing } = nodeOf(workspace, 'line')!;
  return drawing!.points.map((point) => [box.x + point.x * box.w, box.y + point.y * box.h].map(Math.round));
};

test('a bound arrow stops short of its card, follows it, and lets go when it is moved away or the card is deleted', () => {
  // Lies inside the card, whose left side is at 300; the end is pulled back to 6 before that side,
  // hence 294.
  const point = { x: 350, y: 50 };
  const bound = applyIntent(workspaceOf([line, card('a', { at: [300, 0] })]), {
    kind: 'moveArrowEnd',
    node: 'line',
    end: 1,
    point,
    target: 'a',
  });
  expect(ends(bound)).toEqual([
    [0, 50],
    [294, 50],
  ]);
  const followed = applyIntent(bound, {
    kind: 'moveNodes',
    moves: [{ node: 'a', frame: { x: 500, y: 0, w: 100, h: 100 } }],
  });
  expect(ends(followed)).toEqual([
    [0, 50],
    [494, 50],
  ]);

  // It is moving the line without its card that frees the end, not the distance. Both intents can
  // start from the same workspace because applyIntent leaves its input as it was.
  const arrow = nodeOf(followed, 'line')!.frame;
  const away: Intent = { kind: 'moveNodes', moves: [{ node: 'line', frame: { ...arrow, y: arrow.y + 300 } }] };
  for (const intent of [away, { kind: 'deleteNodes', nodes: ['a'] } as const]) {
    expect(nodeOf(applyIntent(followed, intent), 'line')!.drawing!.end).toBeNull();
  }
});

test('a tree that is the open tab of a folder takes the folder with it when it grows', () => {
  const before = workspaceOf([card('t', { fileTree: tree }), card('b', { at: [500, 0] })]);
  // With t as the open tab, the folder is what stands on the canvas, so the frame sent with
  // setFileTree has to reach the folder's record.
  const folded = applyIntent(before, { kind: 'fold', nodes: ['t', 'b'], active: 't' });
  const [folder] = Object.values(applyIntent(folded, { kind: 'setFileTree', node: 't', tree, frame }).folders!);
  expect(folder!.frame).toEqual(frame);
});

test('an arrow stays with its card in a folder, wherever the folder goes', () => {
  const bind = { kind: 'moveArrowEnd', node: 'line', end: 1 } as const;
  let workspace = workspaceOf([line, card('a', { at: [300, 0] }), card('b', { at: [500, 0] })]);
  // Each stop is the left side of what the arrow points at, less 6. Folding takes a to the folder,
  // at b's place of 500, hence 494; moving the open tab b takes the folder to 700, hence 694. The
  // steps build on each other: the arrow is bound to b before the folder is spread, and its end
  // must then stay.
  const steps: [intent: Intent, stop: number][] = [
    [{ ...bind, point: { x: 350, y: 50 }, target: 'a' }, 294],
    [{ kind: 'fold', nodes: ['a', 'b'], active: 'b' }, 494],
    [{ kind: 'moveNodes', moves: [{ node: 'b', frame: { x: 700, y: 0, w: 100, h: 100 } }] }, 694],
    [{ ...bind, point: { x: 750, y: 50 }, target: 'b' }, 694],
    [{ kind: 'spread', folder: '~f:a,b' }, 694],
  ];
  for (const [intent, stop] of steps) {
    workspace = applyIntent(workspace, intent);
    expect(ends(workspace)[1], intent.kind).toEqual([stop, 50]);
  }
});

test('board items: blank text goes, styles are kept in range', () => {
  const text = { text: 'a', font: 'sans', size: 22, bold: false, color: 'black' };
  const workspace = workspaceOf([card('t', { kind: 'text', text }), line]);
  // Whitespace alone counts as blank and removes the whole item; the one node left is the line.
  expect(applyIntent(workspace, { kind: 'setText', node: 't', text: ' \n' }).nodes).toHaveLength(1);
  // The title comes from the first line that has text, past the empty one, and the size is held to
  // 96.
  const styled = applyIntent(workspace, { kind: 'setText', node: 't', size: 200, text: '\nOlá\nmundo', frame });
  expect(nodeOf(styled, 't')).toMatchObject({ title: 'Olá', text: { size: 96 }, frame: { x: 0, y: 0, w: 50, h: 50 } });
  const drawn = applyIntent(workspace, { kind: 'setDrawing', nodes: ['line'], width: 0, text: 'no' });
  expect(nodeOf(drawn, 'line')).toMatchObject({ title: 'Seta', drawing: { width: 0.5, text: '' } });
});

test('agents ask before they run commands on production servers', () => {
  const target = { kind: 'host', alias: 'p' } as const;
  const node = terminal('a', { terminal: { target, agent: 'shell', chat: false, color: null } });
  // Production is marked on the server, which the card names by its alias. A policy set on the
  // card itself goes before that mark.
  const servers = [{ alias: 'p', production: true }];
  expect(effectivePolicy(node, servers)).toBe('ask');
  expect(effectivePolicy({ ...node, terminal: { ...node.terminal!, agentCommands: 'free' } }, servers)).toBe('free');
  expect(effectivePolicy(terminal('b'), servers)).toBe('free');
});

const cable = { id: 'c', from: 'b', to: 'a', kind: 'context' };
/**
 * The last part is what must be left in the intent, or null where all of it is dropped. The cable
 * runs from b to a, so joining a to b shows that direction does not matter.
 */
const again: [what: string, intent: Intent, left: object | null][] = [
  ['what has gone is left out', { kind: 'deleteNodes', nodes: ['a', 'gone'] }, { nodes: ['a'] }],
  ['nothing left to move', { kind: 'moveNodes', moves: [{ node: 'gone', frame }] }, null],
  ['a pair that is joined already', { kind: 'connectNodes', from: 'a', to: 'b', connectionKind: 'context' }, null],
  ['a group that still has members', { kind: 'renameGroup', group: 'g', name: 'N' }, { group: 'g' }],
  ['a tab of a card that left its folder', { kind: 'newTab', node: 'a', make: 'note' }, null],
  [
    'a shape without the card that it was bound to',
    { kind: 'addShape', shape: 'line', from: frame, to: frame, startTarget: 'gone', endTarget: 'a' },
    { startTarget: undefined, endTarget: 'a' },
  ],
];
for (const [what, intent, left] of again) {
  test(`sent again: ${what}`, () => {
    const kept = stillMakesSense(intent, workspaceOf([card('a', { group: 'g' }), card('b')], { connections: [cable] }));
    if (left) expect(told(kept, left)).toEqual(left);
    else expect(kept).toBeNull();
  });
}
