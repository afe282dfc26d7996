/*
 * Drives TerminalSink over a live terminal card in a browser page and compares the keys that reach
 * the program's end, character by character. Text from the voice, keys from the person and pastes
 * are mixed, because what the sink may delete depends on who wrote last. Keys arrive with a delay,
 * so most checks wait for them.
 */
import '../styles/dictation.css';
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import { bench, liveCard, show } from '../../../test/pages/terminal-bench.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { TerminalSink } from './terminal-sink.ts';
import { cursorRect } from './terminal-surface.ts';

const DEL = '\x7f';

let offered: string[];
/**
 * The card is always found here, so the sink stays open throughout. Each new sink starts with an
 * empty list of offers.
 */
function sinkInto(card: TerminalCard): TerminalSink {
  offered = [];
  return new TerminalSink(
    () => card,
    (typed) => offered.push(typed),
  );
}
const typed = (text: string) => vi.waitFor(() => expect(bench.end.typed).toBe(text));

test('phrases are typed on one line, apart from what stands there, also before the program has echoed them', async () => {
  const card = await liveCard();
  const sink = sinkInto(card);
  sink.commit('ls');
  // The screen may not show ls yet. The space before -l comes from the sink's own record of what
  // it typed.
  sink.commit('-l');
  await show(card, 'ls -l');
  sink.commit(' pasta\r\n  nova ');
  // Blank text leaves nothing to type: the answer is null and no key is sent.
  expect(sink.commit(' \n ')).toBeNull();
  await typed('ls -l pasta nova');
});

test('a better text takes the place of the last phrase until a key is pressed or something is pasted', async () => {
  const card = await liveCard();
  const sink = sinkInto(card);
  sink.watchKeys(() => false);
  await show(card, '$ ls');
  const first = sink.commit('branxe é')!;
  expect(sink.replace(first, 'branch é')).toBe(true);
  // The phrase went in with a space before it, since s stood at the cursor: 1 + 6 + 1 + 1 makes
  // nine letters, so nine deletes. The better text gets the same space.
  await typed(` branxe é${DEL.repeat(9)} branch é`);
  const last = sink.commit('um')!;
  card.focusContent();
  await userEvent.keyboard('{Shift}{Alt}');
  // Shift and Alt write nothing, so the phrase still counts as the last thing typed. The same text
  // again answers true without sending a key.
  expect(sink.replace(last, 'um')).toBe(true);
  await userEvent.keyboard('x');
  // The x now stands behind the phrase, and deleting backwards would take it too.
  expect(sink.replace(last, 'dois')).toBe(false);
  const other = sink.commit('três')!;
  card.input.paste('colado');
  expect(sink.replace(other, 'quatro')).toBe(false);
});

test('Enter comes a moment behind a phrase: agents would take it for a part of the text', async () => {
  const card = await liveCard();
  const sink = sinkInto(card);
  sink.watchKeys(() => false);
  card.focusContent();
  const enter = { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true };
  const press = () => card.term.textarea!.dispatchEvent(new KeyboardEvent('keydown', enter));
  // Fake timers show the delay itself: 200 ms after the press Enter is still held back, and by 300
  // ms it has gone out.
  vi.useFakeTimers();
  sink.commit('um');
  press();
  await vi.advanceTimersByTimeAsync(200);
  expect(bench.end.typed).toBe('um');
  await vi.advanceTimersByTimeAsync(100);
  expect(bench.end.typed).toBe('um\r');
  sink.commit('dois');
  press();
  // Typed while Enter is still waiting, yet it must arrive behind it: dois, Enter, x.
  card.input.type('x');
  vi.useRealTimers();
  await typed('um\rdois\rx');
});

/** What a shell's line holds after these keys: it deletes a letter with all that belongs to it. */
function lineAfter(line: string, keys: string): string {
  // Takes off one base character with the marks after it, so a sink that counted a mark as a
  // letter of its own would delete too much here.
  for (const key of keys) line = key === DEL ? line.replace(/\P{M}\p{M}*$/u, '') : line + key;
  return line;
}

// A better text is refused where letters and code points differ: three q with a tilde are six code
// points, so the phrase stays. An accented e has a composed form and can be replaced. In the last
// row four deletes take back the space and dia, and the comma follows abc directly.
test.each<[phrase: string, better: string, line: string]>([
  ['echo a\x0f', 'echo b\r', 'abc echo b'],
  ['cafe\u0301 e pa\u0303o', 'chá', 'abc chá'],
  ['q\u0303q\u0303q\u0303', 'x', 'abc q\u0303q\u0303q\u0303'],
  ['👩\u200d🚀', '\u0003', 'abc 👩🚀'],
  ['\u0301\u0301', 'x', 'abc \u0301\u0301'],
  [`${DEL}${DEL}\x17`, 'ls\tx\x1b[D', 'abc'],
  ['dia', ', pessoal', 'abc, pessoal'],
])('%j, then better %j: no key is pressed, and nothing else is deleted', async (phrase, better, line) => {
  const card = await liveCard();
  const sink = sinkInto(card);
  await show(card, 'abc');
  const written = sink.commit(phrase);
  // Null when the phrase held nothing but control characters; the line then stays abc.
  if (written) sink.replace(written, better);
  // Marks the end: once the dot has arrived, so has everything sent before it.
  card.input.type('.');
  await vi.waitFor(() => expect(bench.end.typed).toMatch(/\.$/));
  // Delete is a control character itself, so it is taken out first. Any other one left would act
  // as a pressed key.
  expect(bench.end.typed.replaceAll(DEL, '')).not.toMatch(/\p{Cc}/u);
  expect(lineAfter('abc', bench.end.typed)).toBe(`${line}.`);
});

test('a taken key does not reach the program; after the end the voice sees no keys, and offers what it typed', async () => {
  const card = await liveCard();
  const sink = sinkInto(card);
  const seen: string[] = [];
  sink.watchKeys((event) => {
    seen.push((event as KeyboardEvent).key);
    return (event as KeyboardEvent).key === 'Escape';
  });
  card.focusContent();
  await userEvent.keyboard('{Escape}');
  sink.commit('pronto');
  // The offer is made from a timer, so it comes after end() and has to be waited for.
  sink.finished();
  sink.end();
  await userEvent.keyboard('a');
  expect(seen).toEqual(['Escape']);
  await typed('prontoa');
  await vi.waitFor(() => expect(offered).toEqual(['pronto']));
});

test.each([0.5, 2])('at zoom %s the phrase being heard stands at the cursor and shows its end', async (zoom) => {
  const card = await liveCard({}, zoom);
  const sink = sinkInto(card);
  // The line fills cols - 11 cells and leaves 11. The phrase has 21 letters, so it shows an
  // ellipsis and its last ten.
  await show(card, `\r\n\r\n$ git${' '.repeat(card.term.cols - 16)}`);
  sink.interim('uma frase muito longa');
  const ghost = card.el.querySelector<HTMLElement>('.voice-ghost')!;
  expect(ghost.textContent).toBe('…uito longa');
  const [at, caret] = [ghost.getBoundingClientRect(), cursorRect(card)!];
  expect([at.x, at.y]).toEqual([expect.closeTo(caret.x, 0), expect.closeTo(caret.y, 0)]);
  // The end is a frame two pixels wide that closes at the right edge, hence the 2.
  expect(sink.interimEnd()!.x).toBeCloseTo(at.right - 2, 0);
  sink.interim('');
  expect(ghost.isConnected).toBe(false);
});
