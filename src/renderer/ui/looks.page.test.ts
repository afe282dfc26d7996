/*
 * Feeds small pages with one known fault to `judge` and `unfocusable` and compares what they
 * report. The first page has no fault and must give an empty list, which guards against false
 * alarms.
 */
import { userEvent } from '@vitest/browser/context';
import { afterEach, expect, test } from 'vitest';
import { judge, unfocusable } from '../../../test/pages/judge.ts';

// What judges the pictures of all screens must itself see each kind of fault, and none where there is none.

afterEach(() => document.body.replaceChildren());

const BUTTON = 'width: 80px; height: 30px; font: 13px sans-serif; background: white; color: black';
const OVER = 'position: fixed; left: 20px; top: 20px';

test.each([
  ['sound', `<button style="${BUTTON}">Save</button> <p style="color: #666">Later</p>`, []],
  ['cut', '<p style="width: 40px; white-space: nowrap; overflow: hidden">Much too long</p>', [/px too wide/]],
  ['pale', '<p style="color: #999">Later</p>', [/contrast 2\.8/]],
  ['pale through its parent', '<div style="opacity: 0.4"><p>Later</p></div>', [/contrast/]],
  ['outside', '<p style="position: fixed; left: -20px; top: 10px">Much later</p>', [/leaves the window/]],
  [
    'overlapping',
    `<button style="${BUTTON}; ${OVER}">A</button><button style="${BUTTON}; ${OVER}; left: 60px">B</button>`,
    [/“A” overlaps .*“B”/],
  ],
])('%s', (_, html, expected) => {
  // Contrast needs a known ground: on white, #999 comes to about 2.85, which the pattern 2.8
  // expects.
  document.body.style.background = 'white';
  document.body.innerHTML = html;
  // The lists must be equally long, so a second, unexpected fault fails the row too.
  expect(judge()).toEqual(expected.map((fault) => expect.stringMatching(fault)));
});

test('a control without a visible focus', async () => {
  document.body.innerHTML = '<button>Seen</button><button style="outline: 0">Unseen</button>';
  // After a key press the browser counts focus as coming from the keyboard and draws its ring.
  await userEvent.keyboard('{F8}');
  expect(unfocusable()).toEqual([expect.stringContaining('“Unseen”')]);
});
