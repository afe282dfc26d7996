import '../styles/dictation.css';
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import { bench, liveCard, show } from '../../../test/pages/terminal-bench.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { TerminalSink } from './terminal-sink.ts';
import { cursorRect } from './terminal-surface.ts';

const DEL = '\x7f';

let offered: string[];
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
  sink.commit('-l');
  await show(card, 'ls -l');
  sink.commit(' pasta\r\n  nova ');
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
  await typed(` branxe é${DEL.repeat(9)} branch é`);
  const last = sink.commit('um')!;
  card.focusContent();
  await userEvent.keyboard('x');
  expect(sink.replace(last, 'dois')).toBe(false);
  const other = sink.commit('três')!;
  card.input.paste('colado');
  expect(sink.replace(other, 'quatro')).toBe(false);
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
  await show(card, `\r\n\r\n$ git${' '.repeat(card.term.cols - 16)}`);
  sink.interim('uma frase muito longa');
  const ghost = card.el.querySelector<HTMLElement>('.voice-ghost')!;
  expect(ghost.textContent).toBe('…uito longa');
  const [at, caret] = [ghost.getBoundingClientRect(), cursorRect(card)!];
  expect([at.x, at.y]).toEqual([expect.closeTo(caret.x, 0), expect.closeTo(caret.y, 0)]);
  expect(sink.interimEnd()!.x).toBeCloseTo(at.right - 2, 0);
  sink.interim('');
  expect(ghost.isConnected).toBe(false);
});
