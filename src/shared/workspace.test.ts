import { expect, test } from 'vitest';
import { parseIntentResult, parsePatch, parseServerList, parseSessions, parseWork, parseEffect } from './answers.ts';
import { parseAttention } from './attention.ts';
import { parseWorkspace } from './workspace.ts';

const frame = { x: 0, y: 0, w: 10, h: 10 };
const node = { id: 'n', kind: 'note', frame };
const withNode = (fields: object) => parseWorkspace({ id: 'w', name: 'W', nodes: [{ ...node, ...fields }] }).nodes[0]!;
const withFields = (fields: object) => parseWorkspace({ id: 'w', name: 'W', ...fields });

test('a bare workspace takes its defaults', () => {
  expect(parseWorkspace({ id: 'w', name: 'W', later: 1 })).toEqual({
    id: 'w',
    name: 'W',
    icon: '',
    color: null,
    camera: { x: -40, y: -40, zoom: 1 },
    nodes: [],
    connections: [],
    groups: {},
  });
});

const read: [what: string, value: unknown, expected: unknown][] = [
  ['a zoom of 0 is 1', withFields({ camera: { x: 5, y: 6, zoom: 0 } }).camera, { x: 5, y: 6, zoom: 1 }],
  ['another view is the canvas', withFields({ view: 'TABS' }).view, undefined],
  [
    'an unreadable arrangement is dropped',
    withFields({ tabs: { groups: { none: { tabs: [{ axis: 'diagonal' }] } } } }).tabs,
    undefined,
  ],
  ['an order with a number in it is dropped', withFields({ groupOrder: ['a', 1] }).groupOrder, undefined],
  ['a terminal without a target is local', withNode({ terminal: {} }).terminal?.target, { kind: 'local' }],
  [
    'fields of a terminal that may be wrong',
    withNode({ terminal: { icon: '', account: 5, chat: 1, maestro: 'yes', directory: null } }).terminal,
    { target: { kind: 'local' }, agent: null, chat: true, color: null, directory: null },
  ],
  [
    'a local target keeps no alias',
    withNode({ terminal: { target: { kind: 'local', alias: 'a' } } }).terminal?.target,
    { kind: 'local' },
  ],
  ['a spec is read whatever the kind', withNode({ terminal: {} }).kind, 'note'],
  ['blurred is true or absent', 'blurred' in withNode({ blurred: 'yes' }), false],
  ['a note from outside', withNode({ note: { outside: true } }).note, { text: '', color: null, outside: true }],
  ['an id in an object', parseIntentResult({ rev: 1, node: { id: 'c' } }).node, 'c'],
  ['an action of null stays', parseIntentResult({ rev: 1, action: null }).action, null],
  ['a patch without a view', 'view' in parsePatch({ id: 'w', rev: 1 }), false],
  [
    'a patch that removes what is null or unreadable',
    parsePatch({ id: 'w', rev: 1, view: null, tabs: 5, groupOrder: [] }),
    { id: 'w', rev: 1, nodes: [], removed: [], view: 'canvas', tabs: null, groupOrder: [] },
  ],
  [
    'an unknown kind of attention asks',
    parseAttention({ items: [{ kind: 'working', node: 'n', workspace: 'w' }] })[0]?.kind,
    'asking',
  ],
  [
    'a status without a kind is skipped',
    parseWork({ status: { a: {}, b: { kind: 'k', activity: {} } } }).status,
    { b: { kind: 'k' } },
  ],
  ['a badge without its fraction', parseEffect({ kind: 'badge', count: 2.7 }), { kind: 'badge', count: 2 }],
  ['an effect of a later version', parseEffect({ kind: 'confetti' }), { kind: 'unknown', name: 'confetti' }],
  ['a server without a port', parseServerList({ servers: [{ id: 's', alias: 'a', user: null }] }).servers[0]?.port, 22],
];

for (const [what, value, expected] of read) test(what, () => expect(value).toEqual(expected));

const refused: [what: string, parse: () => unknown, message: string][] = [
  ['a title of null', () => withNode({ title: null }), 'workspace.nodes[0].title: esperava texto'],
  ['a camera with only a zoom', () => withFields({ camera: { zoom: 1 } }), 'workspace.camera.x: esperava um número'],
  [
    'a negative size, before the place is looked at',
    () => withNode({ frame: { w: -1, h: 1 } }),
    'workspace.nodes[0].frame: tamanho negativo',
  ],
  [
    'a terminal with a target of null',
    () => withNode({ terminal: { target: null } }),
    'workspace.nodes[0].terminal.target: esperava um objeto',
  ],
  [
    'a host without an alias',
    () => withNode({ terminal: { target: { kind: 'host' } } }),
    'workspace.nodes[0].terminal.target.alias: esperava texto',
  ],
  [
    'an unknown machine',
    () => withNode({ fileTree: { target: { kind: 'moon' }, root: '/' } }),
    'workspace.nodes[0].fileTree.target.kind: tipo de destino desconhecido "moon"',
  ],
  [
    'an unknown policy',
    () => withNode({ terminal: { agentCommands: 'never' } }),
    'workspace.nodes[0].terminal.agentCommands: modo desconhecido "never"',
  ],
  ['a portal that is a list', () => withNode({ browser: [] }), 'workspace.nodes[0].browser: esperava o portal'],
  [
    'a folder with a bad frame',
    () => withFields({ folders: { f: { active: 'n', frame: { h: 1 } } } }),
    'workspace.folders.f.frame.w: esperava um número',
  ],
  ['a node id that is a number', () => parseIntentResult({ rev: 1, node: 5 }), 'result.node: esperava um objeto'],
  ['half a session', () => parseSessions({ targets: [{ count: 1.5 }] }), 'sessions.targets[0].count: conta inválida'],
  ['a negative badge', () => parseEffect({ kind: 'badge', count: -1 }), 'effect.count: contagem negativa'],
];

for (const [what, parse, message] of refused) test(`refuses ${what}`, () => expect(parse).toThrow(message));
