/*
 * Holds the changes that `private.ts` makes inside the emulator against a real one in the page.
 * Fast printing is compared with an unchanged terminal, cell by cell; the other tests look at the
 * elements that the emulator draws. Drawing comes some time after the call that causes it, so they
 * poll or wait before they judge.
 */
import { Terminal, type IBufferCell } from '@xterm/xterm';
import { expect, test } from 'vitest';
import { calmScrollBar, cutFullScreen, drawLess, printPlainFast, shareWidths } from './private.ts';

/** Whatever a run of plain text can meet in a line, or change in how it is read. */
const PIECES = [
  ...['plain text that is longer than a line of the screen, ', 'a word of eleven ', 'short', '\r', '\r\n', '\t'],
  ...[
    '漢字',
    'e\u0301',
    '🚀',
    '\x1b[5;1H',
    '\x1b[7G',
    '\x1b[3D',
    '\x1b[K',
    '\x1b[2P',
    '\x1b[31;44m',
    '\x1b[1;7m',
    '\x1b[m',
  ],
  ...['\x1b[4:3m', '\x1b]8;;https://example.org\x07', '\x1b]8;;\x07', '\x1b(0', '\x1b(B', '\x1b[4h', '\x1b[4l'],
  ...['\x1b[?7l', '\x1b[?7h', '\x1b[?1049h', '\x1b[?1049l'],
];

/**
 * The colour modes belong to it: the same number can be a palette entry or part of an RGB colour.
 */
const look = (cell: IBufferCell) => [
  ...[cell.getChars(), cell.getWidth(), cell.getFgColorMode(), cell.getFgColor(), cell.getBgColorMode()],
  ...[cell.getBgColor(), cell.isBold(), cell.isInverse(), cell.isUnderline()],
];

async function screen(output: string, fast: boolean): Promise<unknown[]> {
  const term = new Terminal({ cols: 30, rows: 8 });
  if (fast) printPlainFast(term);
  await new Promise<void>((done) => term.write(output, done));
  // The active screen, since the output may end in the full one, where plain text is written fast
  // too.
  const { active } = term.buffer;
  const lines = Array.from({ length: active.length }, (_, index) => active.getLine(index)!);
  const cells = lines.map((line) => [line.isWrapped, Array.from({ length: 30 }, (_, x) => look(line.getCell(x)!))]);
  term.dispose();
  return [active.cursorX, active.cursorY, cells];
}

// The pieces lie on both sides of PLAIN_RUN. The 17 signs of "a word of eleven ", alone on an
// empty line, go 1 through the emulator, 15 straight into the cells and the last through the
// emulator again; "short" alone goes its way entirely. Links, curly lines, the other character set
// and insert mode turn the fast way off in the middle of the output.
test('plain text that is written fast stands as the emulator itself would write it', async () => {
  let seed = 7;
  const next = (): string => PIECES[(seed = (seed * 48_271) % 2_147_483_647) % PIECES.length]!;
  for (let turn = 0; turn < 60; turn++) {
    const output = Array.from({ length: 60 }, next).join('');
    // The output stands in the message with its escapes visible, so that a failing turn can be
    // repeated alone.
    expect(await screen(output, true), JSON.stringify(output)).toEqual(await screen(output, false));
  }
});

test('a sign that one terminal has measured is not measured by another', async () => {
  const measured: string[] = [];
  // The first terminal measures a, b and c, the second nothing new, the third only d. Without
  // sharing, letters would come up again in the list.
  for (const text of ['abc', 'cab', 'abd']) {
    const term = new Terminal({ cols: 30, rows: 2 });
    term.open(document.body);
    shareWidths(term);
    const watch = new MutationObserver((changes) => {
      measured.push(...changes.flatMap(({ addedNodes }) => [...addedNodes].map((node) => node.textContent![0]!)));
    });
    watch.observe(term.element!.querySelector('.xterm-width-cache-measure-container')!, {
      subtree: true,
      childList: true,
    });
    await new Promise<void>((done) => term.write(text, done));
    // Signs are measured when they are drawn, so the observer has to stay until the text stands in
    // the rows.
    await expect.poll(() => term.element!.querySelector('.xterm-rows')!.textContent).toContain(text);
    watch.disconnect();
    term.dispose();
  }
  expect(measured.filter((sign) => /[a-d]/.test(sign))).toEqual(['a', 'b', 'c', 'd']);
});

test('a full screen that became narrower draws nothing behind its last column', async () => {
  const term = new Terminal({ cols: 30, rows: 2 });
  cutFullScreen(term);
  term.open(document.body);
  // The reset comes after `cutFullScreen` on purpose: its handler must look up the full screen at
  // each resize, not keep the one from before.
  term.reset(); // as when the session is attached again
  const drawn = () => term.element!.querySelector('.xterm-rows')!.textContent;
  await new Promise<void>((done) => term.write('\x1b[?1049hthe left and the right', done));
  await expect.poll(drawn).toContain('the right');
  // "the left" fills the eight columns exactly, so anything kept behind them would show in the
  // comparison.
  term.resize(8, 2);
  await expect.poll(drawn).toBe('the left');
  term.dispose();
});

test('a selection that was given up does not come back in another size', async () => {
  const term = new Terminal({ cols: 30, rows: 2 });
  term.open(document.body);
  drawLess(term, () => false);
  const drawn = () => term.element!.querySelectorAll('.xterm-selection > *').length;
  await new Promise<void>((done) => term.write('left and right', done));
  term.select(0, 0, 4);
  await expect.poll(drawn).not.toBe(0);
  term.clearSelection();
  await expect.poll(drawn).toBe(0);
  term.resize(20, 2);
  // A poll for 0 would be content before the new size is drawn. So one frame passes first, and
  // then the count is taken once.
  await new Promise(requestAnimationFrame);
  expect(drawn()).toBe(0);
  term.dispose();
});

test('a terminal that was resized out of sight offers no scrolling when all of it shows', async () => {
  const host = document.body.appendChild(document.createElement('div'));
  const term = new Terminal({ cols: 30, rows: 4 });
  term.open(host);
  calmScrollBar(term);
  const height = (part: string) => host.querySelector<HTMLElement>(part)!.style.height;
  term.resize(30, 5);
  await expect.poll(() => height('.scrollbar.vertical')).toBe(height('.xterm-screen'));
  host.style.cssText = 'position: fixed; left: -5000px';
  await new Promise((done) => setTimeout(done, 100)); // the emulator knows that nobody sees it
  term.resize(30, 12);
  await new Promise((done) => setTimeout(done, 100));
  host.style.left = '0';
  // Bar and screen could also agree at their old height, so the new one has to arrive before they
  // are compared.
  await expect.poll(() => parseFloat(height('.xterm-screen'))).toBeGreaterThan(100);
  await expect.poll(() => height('.scrollbar.vertical')).toBe(height('.xterm-screen'));
  term.dispose();
  host.remove();
});
