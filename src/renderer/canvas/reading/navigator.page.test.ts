/*
 * Walks a `CardNavigator` over a small board and checks which card is selected after each move, in
 * reading order, along cables and to a side. The walks stand in a table of steps, run against a
 * fresh stage with one navigator per walk. A last test checks that the keyboard leaves the card
 * along with the selection.
 */
import { page } from '@vitest/browser/context';
import { beforeAll, expect, test } from 'vitest';
import { node, openStage, workspace } from '../../../../test/pages/canvas-stage.ts';
import type { Connection, Node } from '../../../shared/workspace.ts';
import { motionPrefs } from '../motion.ts';
import { CardNavigator } from './navigator.ts';

//   a  b  text        cables: a to b, a to c, a to d
//   c     d

const at = (id: string, x: number, y: number, kind = 'note'): Node => node(id, { x, y, w: 100, h: 100 }, { kind });
/**
 * Listed out of reading order, so the order has to come from the frames. b lies 10 lower than a
 * and still counts as the same row.
 */
const cards = [at('d', 600, 400), at('text', 900, 0, 'text'), at('c', 0, 300), at('b', 300, 10), at('a', 0, 0)];
const cable = (to: string): Connection => ({ id: to, from: 'a', to, kind: 'context' });

type Step = (navigator: CardNavigator) => void;
const next: Step = (navigator) => navigator.adjacent(1);
const last: Step = (navigator) => navigator.adjacent(-1);
const along: Step = (navigator) => navigator.walk(1);
const back: Step = (navigator) => navigator.walk(-1);
const [left, right, down] = (['left', 'right', 'down'] as const).map(
  (direction): Step =>
    (navigator) =>
      navigator.goTo(direction),
) as [Step, Step, Step];

/**
 * `through` holds the selection after each step. Along the cables from a: b, whose one neighbour
 * leads back to a, then c, the neighbour after b, then a and d. This needs the navigator's memory
 * of its last walk, and so one navigator for all steps.
 */
const walks: [what: string, from: string | null, steps: Step[], through: string][] = [
  ['in reading order, round and round, past text', null, [next, next, next, next, next], 'a b c d a'],
  ['backwards from the last', null, [last, last], 'd c'],
  ['along the cables, to each neighbour in turn', 'a', [along, along, along, along, along], 'b a c a d'],
  ['along the cables backwards', 'a', [back, back, back], 'd a c'],
  ['a card without cables stays', 'text', [along], 'text'],
  ['to the side, where one in the same band is nearer', 'a', [right, down, left, right], 'b d c d'],
  ['nothing lies there', 'a', [left], 'a'],
];

beforeAll(() => page.viewport(1200, 800));

test.each(walks)('walking %s', (_what, from, steps, through) => {
  motionPrefs.lite = true;
  const { canvas, board } = openStage(workspace(cards, { connections: ['b', 'c', 'd'].map(cable) }));
  const navigator = new CardNavigator(canvas);
  if (from) canvas.select([from]);
  const met = steps.map((step) => {
    step(navigator);
    return [...board.chosen.selection].join();
  });
  expect(met.join(' ')).toBe(through);
});

// Card b is a plain card with nothing to focus, so the keyboard ends on the viewport; left in the
// field of a, typing would still go there.
test('the keyboard does not stay behind in the card that was left', () => {
  motionPrefs.lite = true;
  const { canvas, board } = openStage(workspace(cards));
  const field = board.cards.get('a')!.content.appendChild(document.createElement('input'));
  canvas.focusCard(board.cards.get('a')!);
  field.focus();
  new CardNavigator(canvas).adjacent(1);
  expect([board.chosen.activeId, document.activeElement]).toEqual(['b', canvas.viewport]);
});
