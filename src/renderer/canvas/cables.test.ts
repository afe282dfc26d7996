/*
 * Checks the geometry of cables on plain rectangles, then which cards may be linked and what a new
 * group is called. Routes and links are tables of inputs with exact results. Refusals are compared
 * word for word, so a changed wording fails here too.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { card, terminal as terminalCard } from '../../../test/cards.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import { cablePaths, hitCable, route } from './cables.ts';
import { decideLink, groupingFor } from './gestures/links.ts';

/**
 * Each card is 300 by 200, so one at the origin has its right edge at 300 and its middle at 150,
 * 100.
 */
const rect = (x: number, y: number, tab = 0) => ({ x, y, w: 300, h: 200, tab });
const numbers = (from: ReturnType<typeof rect>, to: ReturnType<typeof rect>) =>
  route(from, to).flatMap(({ x, y }) => [x, y]);

/**
 * The eight numbers are the x and y of the start, the two control points and the end.
 */
const routes: [what: string, from: ReturnType<typeof rect>, to: ReturnType<typeof rect>, expected: number[]][] = [
  ['straight down, stiff over a short way', rect(0, 0), rect(0, 230), [150, 200, 150, 230, 150, 200, 150, 230]],
  ['to the right, half the way stiff', rect(0, 0), rect(450, 0), [300, 100, 375, 100, 375, 100, 450, 100]],
  ['to the right, 120 at most', rect(0, 0), rect(700, 0), [300, 100, 420, 100, 580, 100, 700, 100]],
  ['clear of the tabs of the card below', rect(0, 0), rect(0, 230, 200), [150, 200, 150, 230, 224, 200, 224, 230]],
  ['but not beyond its corner', rect(0, 230, 290), rect(0, 0), [260, 230, 260, 200, 150, 230, 150, 200]],
];

for (const [what, from, to, expected] of routes) {
  test(`a cable runs ${what}`, () => assert.deepEqual(numbers(from, to), expected));
}

test('suckers sit along the cable, more on a longer one', () => {
  // Each sucker's path begins with one M, so the pieces around it number one more than the
  // suckers. Over 100 units, 80 / 26 rounds to 3; over 10, 8 / 26 rounds to 0.
  const count = (distance: number) =>
    cablePaths(rect(0, 0), rect(300 + distance, 0), 5.5).suckers.split('M').length - 1;
  assert.deepEqual([count(10), count(100)], [0, 3]);
});

test('a point hits the nearest cable, among equals the one on top', () => {
  const cable = (id: string, y: number) => ({ id, from: rect(0, y), to: rect(500, y) });
  const cables = [cable('a', 0), cable('b', 0), cable('c', 20)];
  // The cables lie level at y 100, 100 and 120. At 104 both a and b are 4 away and the later wins;
  // at 118 c is 2 away; at 140 even c is 20 away, beyond the tolerance of 6.
  const hits = [104, 118, 140].map((y) => hitCable({ x: 400, y }, cables, 6));
  assert.deepEqual(hits, ['b', 'c', null]);
});

const node = (id: string, kind: string, group: string | null = null): Node => card(id, { kind, group });
const terminal = node('t', 'terminal');
const cloud = 'Uma conta na nuvem só se liga a um terminal.';
const { terminal: shell } = terminalCard('s');
const onServer = terminalCard('s', { terminal: { ...shell!, target: { kind: 'host', alias: 'web' } } });
const there = 'Num servidor, os agentes usam as contas de lá. Ligue esta a um agente deste computador.';

const links: [a: Node, b: Node, expected: string][] = [
  [terminal, node('u', 'terminal'), 'agentLink'],
  [node('n', 'note'), terminal, 'context'],
  [node('c', 'cloud'), node('n', 'note'), cloud],
  [node('n', 'note'), node('c', 'cloud'), cloud],
  [node('c', 'cloud'), terminal, 'context'],
  [onServer, node('c', 'cloud'), there],
  [node('p', 'browser'), node('f', 'fileTree'), 'Um portal só se liga a um terminal.'],
  [node('x', 'text'), terminal, 'Este tipo de cartão não recebe cabos.'],
  [terminal, terminal, 'Um cartão não se liga a ele mesmo.'],
  [node('known', 'note'), terminal, 'duplicate'],
];

test('which cards may be linked, and as what', () => {
  // Stored from t to known but asked the other way round below: direction must not matter for a
  // duplicate.
  const connections = [{ id: 'c', from: 't', to: 'known', kind: 'context' }];
  for (const [a, b, expected] of links) {
    const decision = decideLink(a, b, connections);
    const said = decision.ok ? decision.kind : 'reason' in decision ? decision.reason : 'duplicate';
    assert.equal(said, expected, `${a.kind} and ${b.kind}`);
  }
});

test('a new group inherits the name of the group that goes into it', () => {
  const nodes = [
    node('a', 'note', 'g'),
    node('b', 'note', 'g'),
    node('c', 'note', 'h'),
    node('behind c', 'note', 'h'),
    node('d', 'note'),
    node('e', 'note'),
  ];
  // Only c is passed in below, though its group h also has the closed tab behind it.
  const folders = { f: { active: 'c', order: ['c', 'behind c'] } };
  const workspace = { nodes, folders, groups: { g: '', h: 'Loja' } } as unknown as Workspace;
  // Undefined when no grouping is offered, as for a single card.
  const nameOf = (...ids: string[]) => groupingFor(ids, workspace)?.name;
  assert.deepEqual(
    [nameOf('a', 'b', 'c'), nameOf('c', 'd'), nameOf('d', 'e'), nameOf('a')],
    ['Loja', 'Loja', 'Grupo', undefined],
  );
});
