/*
 * Plays courses of steps against a real notice in the page, on a clock that moves only when a step
 * says so. The callbacks write into one shared list, so each course checks both what was told and
 * in which order. Every test starts with a new notice and an emptied list.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CardsToast } from './cards-toast.ts';

// The notice of a move, second by second. What it told: "go", "undo", and "end" when the move became final.

let toast: CardsToast;
const told: string[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  told.length = 0;
  document.body.replaceChildren();
  toast = new CardsToast(document.body);
});
afterEach(() => vi.useRealTimers());

const show = () =>
  toast.show({
    text: '“Login” foi para Loja',
    goTo: { workspace: 'shop', name: 'Loja', run: () => told.push('go') },
    undo: () => told.push('undo'),
    finished: () => told.push('end'),
    moveFrom: 'here',
  });

const steps: Record<string, () => void> = {
  go: () => document.querySelector<HTMLElement>('[data-action=go]')!.click(),
  undo: () => document.querySelector<HTMLElement>('[data-action=undo]')!.click(),
  'ctrl+z': () => toast.canUndoMove('here') && toast.undo(),
  'change here': () => toast.canvasChanged('here'),
  'change elsewhere': () => toast.canvasChanged('elsewhere'),
  'another move': show,
};

/**
 * Numbers are seconds, words are keys of `steps`. "go" tells "end" first because the notice closes
 * before it leads away. In the course with two changes, the first comes after 3 s, past the 1.5 s
 * of the move's own changes: it drops the undo and tells "end", so Ctrl+Z and the second change
 * find nothing to do. Another move ends the first notice and gets ten seconds of its own, so 9 s
 * later its undo still stands.
 */
const courses: [steps: (string | number)[], told: string[], undoOffered: boolean][] = [
  [[9], [], true],
  [[10], ['end'], false],
  [['go', 20], ['end', 'go'], false],
  [['undo', 20], ['undo'], false],
  [['ctrl+z', 20], ['undo'], false],
  [[1, 'change here'], [], true],
  [[3, 'change elsewhere'], [], true],
  [[3, 'change here', 'ctrl+z', 'change here'], ['end'], false],
  [[3, 'change here', 20], ['end'], false],
  [['another move', 9], ['end'], true],
];

for (const [course, expected, offered] of courses) {
  test(`after ${course.join(', ')}`, () => {
    show();
    for (const step of course) {
      if (typeof step === 'number') vi.advanceTimersByTime(step * 1000);
      else steps[step]!();
    }
    expect(told).toEqual(expected);
    expect(toast.canUndoMove('here')).toBe(offered);
  });
}

test('the way to a workspace is offered only outside it', () => {
  const offered = () => !document.querySelector<HTMLElement>('[data-action=go]')!.hidden;
  const seen = ['here', 'shop', 'here'].map((workspace) => {
    if (!toast.shown) show();
    toast.entered(workspace);
    return offered();
  });
  toast.entered('shop');
  // The notice remembers the workspace entered before it was shown, so its way to "shop" is hidden
  // at once.
  show(); // the engine's answer came late
  expect([...seen, offered(), toast.canUndoMove('here')]).toEqual([true, false, true, false, true]);
});
