/*
 * Checks which hint `cardLinks` puts beside a card it offers: the place shows only where two cards
 * share a title.
 */
import { expect, test } from 'vitest';
import { card, terminal } from '../../../test/cards.ts';
import type { Board } from '../canvas/board.ts';
import type { Intents } from '../canvas/intents.ts';
import { cardLinks } from './link-menu.ts';

test('cards of one name are told apart by where they are', () => {
  const on = (alias: string) => ({
    target: { kind: 'host', alias } as const,
    agent: 'shell',
    chat: false,
    color: null,
  });
  const shells = ['web', 'db'].map((alias) => terminal(alias, { title: 'Shell', terminal: on(alias) }));
  const nodes = [card('note', { title: 'Plano' }), terminal('api', { title: 'API' }), ...shells];
  // A bare object will do for the board: building the entries reads just `store.view`, and the
  // intents are not touched until an entry is run.
  const board = { store: { view: { nodes, connections: [] } } } as unknown as Board;
  const { connect } = cardLinks(board, nodes[0]!, {} as Intents);
  expect(connect.map(({ label, hint }) => [label, hint])).toEqual([
    ['API', undefined],
    ['Shell', 'web · ~'],
    ['Shell', 'db · ~'],
  ]);
});
