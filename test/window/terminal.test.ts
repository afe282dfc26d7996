/*
 * Uses one shell in one window, opened in `beforeAll` and shared by the tests, with its card id in
 * `id`. `run` types a command and waits for a line of output, and `cell` turns a column and row
 * into a point in the window. The tests act with mouse and keys at such points and read the
 * outcome through `__kest.terminal`. What would disturb a later test, such as mouse reporting, a
 * typed letter or the screen scale, is put back at the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WholeApp } from './whole-app.ts';

// A terminal as the person uses it: in the real window, through tmux, with real mouse and keys.

let app: WholeApp;
let id: string;
/**
 * Gives the text of an expression for the page, not its value, so it can be built into longer
 * conditions.
 */
const terminal = (member: string) => `__kest.terminal('${id}').${member}`;

/**
 * `clear` runs first, so the output begins at row 0 and the tests can count on its rows. `shows`
 * has to equal a whole line; the echoed command does not pass for it.
 */
async function run(command: string, shows: string): Promise<void> {
  await app.type(id, `clear; ${command}`);
  await app.until(terminal(`lines.includes('${shows}')`));
}

/** The middle of a cell in the window; `row` counts from the top of the screen. */
async function cell(column: number, row: number): Promise<{ x: number; y: number }> {
  const box = (await app.page.locator(`.card[data-id="${id}"] .xterm-screen`).first().boundingBox())!;
  const [cols, rows] = await app.run<[number, number]>(`[${terminal('cols')}, ${terminal('rows')}]`);
  // The box is measured as it shows, zoom included. With a width of 800 and 80 columns, column 4
  // has its middle at 4.5 × 10 = 45 px from the left.
  return { x: box.x + ((column + 0.5) * box.width) / cols, y: box.y + ((row + 0.5) * box.height) / rows };
}

beforeAll(async () => {
  app = await WholeApp.start();
  await app.firstWorkspace('Loja');
  await app.run(`__kest.action({ kind: 'newTerminal' })`);
  await app.page.locator('[data-sheet=new-terminal] [name=title]:focus').waitFor();
  await app.page.keyboard.press('Shift+Enter'); // a plain shell
  await app.until('__kest.cards().length === 1');
  ({ id } = (await app.cards())[0]!);
  await app.until(`${terminal('state')} === 'live' && ${terminal('focused')}`);
  // The fixed prompt matters later, where the wheel test looks for `$ x`.
  await run(`PS1='$ '; echo ready`, 'ready');
});
afterAll(() => app?.stop());

for (const zoom of [0.5, 1, 2]) {
  test(`at zoom ${zoom} a drag over five letters copies them, and a click hits its cell`, async () => {
    const [card] = await app.cards();
    // Dividing by the zoom puts the card's corner 200 screen pixels left of and above the centre
    // at any zoom; at 2 that is 100 canvas units.
    await app.run(`__kest.centerOn(${card!.frame.x + 200 / zoom}, ${card!.frame.y + 200 / zoom}, ${zoom})`);
    // Two empty lines put the text on row 2, where `hello` fills columns 4 to 8.
    await run('echo; echo; echo abc hello world', 'abc hello world');
    const { mouse } = app.page;
    const from = await cell(4, 2);
    const to = await cell(8, 2);
    // A third of a cell: four columns lie between the two middles. The drag starts left of the
    // middle of `h` and ends right of that of `o`, yet stays inside both cells.
    const edge = (to.x - from.x) / 4 / 3;
    await mouse.move(from.x - edge, from.y);
    await mouse.down();
    await mouse.move(to.x + edge, to.y, { steps: 5 });
    await mouse.up();
    await app.until(`${terminal('selection')} === 'hello'`);
    await expect.poll(() => app.run('kestNative.readClipboard()')).toBe('hello');

    // Mode 1000 reports clicks to the program and 1006 writes them as decimal numbers; `cat -v`
    // makes the report readable on the screen.
    await run('printf "\\e[?1000h\\e[?1006h"; echo go; cat -v', 'go');
    const aim = await cell(20, 5);
    await mouse.click(aim.x, aim.y);
    // Reports count from 1, so column 20 and row 5 become `21;6`. The 0 is the left button and `M`
    // means pressed.
    await app.until(terminal(`lines.some((line) => line.includes('[<0;21;6M'))`));
    await app.page.keyboard.press('Control+c');
    // With reporting left on, the drag at the next zoom would go to the program instead of
    // selecting.
    await run('printf "\\e[?1000l"; echo done', 'done');
  });
}

test('a double click copies a word; the middle button moves the view and types nothing', async () => {
  await run('echo "abc src/a.ts:12 world"', 'abc src/a.ts:12 world');
  // Column 5 is the second letter of `src/a.ts:12`; slash, dot and colon must count as part of the
  // word.
  const word = await cell(5, 0);
  const { mouse, keyboard } = app.page;
  const copied = async () => {
    await app.page.waitForTimeout(350); // tmux counts an earlier click in, wherever it was
    await mouse.dblclick(word.x, word.y); // the selected word is what the system would paste
    await app.page.waitForTimeout(400); // it shows for a moment before it is copied
    return app.run('kestNative.readClipboard()');
  };
  await expect.poll(copied).toBe('src/a.ts:12'); // on a busy machine two clicks may come too late to be a double one
  await mouse.down({ button: 'middle' });
  await mouse.move(word.x + 100, word.y + 50, { steps: 4 });
  await mouse.up({ button: 'middle' });
  // Had the middle button pasted the word, it would stand before `echo` and no line `nothing`
  // would come.
  await keyboard.type('echo nothing');
  await keyboard.press('Enter');
  await app.until(terminal(`lines.includes('nothing')`));
});

test('the wheel shows what has scrolled away, and a key leads back', async () => {
  await run('seq 1 300', '300');
  const middle = await cell(20, 10);
  await app.page.mouse.move(middle.x, middle.y);
  await app.page.mouse.wheel(0, -300);
  // `history` is null while the view follows the output; then `?.` gives undefined, and the
  // comparison is false.
  await app.until(`${terminal('history')}?.at(-1) < 300`);
  await app.page.keyboard.press('x');
  await app.until(`${terminal('history')} === null && ${terminal('lines.findLast(Boolean)')} === '$ x'`);
  await app.page.keyboard.press('Backspace');
});

test('on a screen of another scale the last row stays above the foot', async () => {
  const screen = await app.page.context().newCDPSession(app.page);
  await screen.send('Emulation.setDeviceMetricsOverride', {
    ...{ width: 1440, height: 900, deviceScaleFactor: 1.25, mobile: false },
  });
  const card = app.page.locator(`.card[data-id="${id}"]`);
  // How far the last row reaches below the top of the foot. Less than one pixel is allowed, as a
  // scale of 1.25 gives fractions.
  const below = async () => {
    const [rows, foot] = await Promise.all(
      ['.xterm-screen', '.term-foot'].map((part) => card.locator(part).boundingBox()),
    );
    return rows!.y + rows!.height - foot!.y;
  };
  await expect.poll(below).toBeLessThan(1);
  await screen.send('Emulation.clearDeviceMetricsOverride');
});

test('the engine is killed: the card comes back to the same shell', async () => {
  // The variable lives only in this shell's memory, so reading it after the kill proves that the
  // shell is the same one.
  await run('X=same; echo $X', 'same');
  process.kill(app.enginePid, 'SIGKILL');
  await app.until(`${terminal('state')} === 'lost'`);
  await app.until(`${terminal('state')} === 'live'`);
  await run('echo $X again', 'same again');
});
