/*
 * Two terminals and later two notes are moved between the tabs, the splits and the canvas of one
 * window, while the tests compare what must stay the same: scroll place, columns, attachments and
 * text. The terminals are made once and keep their state from test to test. The last test relies
 * on them being there when it brings a terminal to the front and then checks that a note beside it
 * is not covered.
 */
import assert from 'node:assert/strict';
import sharp from 'sharp';
import { afterAll, beforeAll, test } from 'vitest';
import type { Frame } from '../../src/shared/frame.ts';
import { WholeApp } from './whole-app.ts';

// What runs in terminals notices nothing of tabs, splits and the way back to the canvas; notes work as they do there.

let app: WholeApp;
let workspace: string;
let login: string;
let tests: string;

beforeAll(async () => {
  app = await WholeApp.start();
  workspace = await app.firstWorkspace('Loja');
  login = await app.terminal(workspace, 'Login', { x: 0, y: 0, w: 600, h: 400 });
  tests = await app.terminal(workspace, 'Testes', { x: 700, y: 0, w: 600, h: 400 });
});
afterAll(() => app?.stop());

const read = <T>(card: string, what: string) => app.run<T>(`__kest.terminal('${card}').${what}`);
/**
 * Clicks the tab and waits until it is the current one, so that what follows does not read the
 * state of the tab before.
 */
const activate = async (card: string) => {
  await app.page.locator(`[data-test="tab:${card}"]`).click();
  await app.until(`__kest.tabs().current === '${card}'`);
};

test('a closed tab keeps its size, its scroll place and its output, and shows by the next frame', async () => {
  await app.run(`__kest.setView('tabs')`);
  await activate(login);
  // The 300 lines give the terminal something to scroll through, and the pause leaves time to
  // scroll and to switch tabs, so “depois” is printed while this one is closed.
  await app.type(login, 'seq 300; sleep 2; echo depois');
  await app.until(`__kest.terminal('${login}').lines.includes('300')`);
  const { x, y, w, h } = await app.run<Record<string, number>>(`__kest.tabs().panes['${login}']`);
  // The wheel works on what lies under the pointer, so it goes to the middle of the pane first:
  // with x 200 and w 800 that is 600.
  await app.page.mouse.move(x! + w! / 2, y! + h! / 2);
  await app.page.mouse.wheel(0, -600);
  await app.until(`__kest.terminal('${login}').history !== null`);
  const place = await read(login, 'history');
  const size = await read(login, 'cols');

  await activate(tests);
  await app.until(`__kest.terminal('${login}').lines.includes('depois')`);
  assert.notEqual(await app.run(`__kest.tabsActivate('${login}')`), -1);
  // Compared after “depois” has arrived, so output that comes into a closed tab may move neither
  // the place nor the width.
  assert.deepEqual([await read(login, 'history'), await read(login, 'cols')], [place, size]);
});

test('splits and the canvas change the size of a terminal, never its attachment', async () => {
  // Counts how often each terminal was attached. Equal counts at the end mean that both kept their
  // connection through the split and the way back.
  const attaches = () => Promise.all([login, tests].map((card) => read<number>(card, 'stats.attaches')));
  const before = await attaches();
  await app.run(`__kest.tabsSplit('${tests}', '${login}')`);
  await app.until(`__kest.terminal('${tests}').focused`);
  // The shell works this out itself: 1 if it has fewer than 90 columns, otherwise 0. With 70 it
  // prints “1 estreito”, so the new width has reached the program and not just the picture.
  await app.page.keyboard.type('echo $((COLUMNS < 90)) estreito');
  await app.page.keyboard.press('Enter');
  await app.until(`__kest.terminal('${tests}').lines.includes('1 estreito')`);
  await app.run(`__kest.setView('canvas')`);
  await app.until('!__kest.tabs().active');
  assert.deepEqual(await attaches(), before);
});

test('a note is written, formatted and searched in its pane, and what was closed after it does not cover it', async () => {
  const { page } = app;
  // Eighty lines, enough to scroll to 600 in the note. The numbers also settle the count in the
  // search below.
  const text = Array.from({ length: 80 }, (_, line) => `linha ${line + 1}`).join('\n');
  const [note, other] = await app.send(workspace, [
    { kind: 'createNote', frame: { x: 0, y: 500, w: 340, h: 300 }, text, group: null },
    { kind: 'createNote', frame: { x: 400, y: 500, w: 340, h: 300 }, text: '', group: null },
  ]);
  await app.run(`__kest.setView('tabs')`);
  await app.until(`__kest.tabs().chips.some(({ card }) => card === '${note}')`);
  await activate(note!);
  await app.until(`__kest.note('${note}').focused`);
  const scroller = page.locator(`.card[data-id="${note}"] .cm-scroller`);
  await scroller.evaluate((el) => (el.scrollTop = 600));
  await activate(other!);
  await activate(note!);
  // The note has to come back at the place where it was left, after another one was shown.
  assert.equal(await scroller.evaluate((el) => el.scrollTop), 600);

  await page.keyboard.press('Control+End');
  await page.keyboard.type(' fim');
  await page.locator('.pane-header [name=heading]').click();
  // The cursor stands in the last line after Control+End, so the heading mark lands before “linha
  // 80 fim” and nowhere else.
  await app.until(`__kest.note('${note}').text.endsWith('# linha 80 fim')`);
  await page.keyboard.press('Control+Shift+KeyF');
  await page.keyboard.type('linha 7');
  await page.locator('[data-test=note-find]').getByText('de 11').waitFor();
  await page.keyboard.press('Escape');

  await page.keyboard.press('Control+Digit1'); // the terminals lie above the notes from now on
  await app.until(`__kest.terminal('${login}').focused`);
  await app.run(`__kest.tabsSplit('${other}', '${note}')`);
  await app.until(`__kest.note('${other}').focused`);
  const { x, y, w, h } = await app.run<Frame>(`__kest.tabs().panes['${note}']`);
  // A single pixel, 60 from the right edge at half the height: a pane at x 100, y 50 with w 600, h
  // 800 gives 640 and 450.
  const clip = { x: x + w - 60, y: y + h / 2, width: 1, height: 1 };
  // The first raw byte is the red part of that pixel, from 0 to 255. Above 200 it is light, as the
  // note is expected to be where nothing lies over it.
  assert.equal(
    (
      await sharp(await page.screenshot({ clip }))
        .raw()
        .toBuffer()
    )[0]! > 200,
    true,
  );
});
