/*
 * Pins how a card is read on screen beside the role the organizer gives it, which differ for
 * conversations and whiteboards, and checks the least size of the reading area.
 */
import { expect, test } from 'vitest';
import { card } from '../../../test/cards.ts';
import type { Node } from '../../shared/workspace.ts';
import { reading, readingArea, readingRole } from './card-reading.ts';

const portal = (device: string | null) => ({ kind: 'browser', browser: { device } as Node['browser'] });

const cards: [what: string, node: Partial<Node>, shown: string, organized: string][] = [
  ['a terminal', { kind: 'terminal' }, 'main', 'main'],
  ['a conversation', { kind: 'terminal', terminal: { chat: true } as Node['terminal'] }, 'chat', 'main'],
  ['a whiteboard', { kind: 'draw' }, 'fixed', 'main'],
  ['a text on the board', { kind: 'text' }, 'fixed', 'fixed'],
  ['a portal as a phone', portal(' iPhone '), 'phone', 'phone'],
  ['a portal', portal(null), 'wide', 'wide'],
];

test.each(cards)('how %s is read', (_what, node, shown, organized) => {
  const made = card('a', node);
  expect([reading(made), readingRole(made)]).toEqual([shown, organized]);
});

test('docked columns that fill a small window leave an area in which cards can still be laid out', () => {
  // The width would be 1 - 40 and the height 90 - 56 - 72, both negative, so each becomes 240.
  // Centring on the column gives x = 440 + (1 - 240) / 2 = 320.5.
  expect(readingArea({ x: 440, y: 60, w: 1, h: 90 })).toMatchObject({ x: 320.5, w: 240, h: 240 });
});
