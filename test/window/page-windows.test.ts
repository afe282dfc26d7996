/*
 * Puts real web pages on a display, moves and presses a real pointer there, and reads back pixels
 * to see what a person would see. A small server gives a page of one plain colour, so each pixel
 * tells whether the page shows or something else lies over it. The main portal and a note are made
 * once, and the tests move them, zoom and add cards on the same canvas, so places and zoom carry
 * over from one to the next. Scripts run inside a portal check what the page itself has noticed.
 */
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openScreen, type Screen } from './screen.ts';
import { WholeApp } from './whole-app.ts';

// On a desktop a web page lies over its card in a window of its own. All is judged by the pixels of the display.

const PINK = 0xc800c8;
/**
 * Besides its colour the page remembers where it was last pressed and offers a box to drag and a
 * place to drop it. `frame` writes a document into an iframe, prints it and removes the iframe at
 * once, so the printing has to cope with a source that is already gone.
 */
const PAGE = `<!doctype html><title>Rosa</title><style>html { background: #c800c8; height: 100% }</style>
<div id="from" draggable="true" style="position:absolute;left:20px;top:300px;width:60px;height:40px"></div>
<div id="to" style="position:absolute;left:400px;top:300px;width:100px;height:60px"></div><script>
  addEventListener('mousedown', ({ clientX, clientY }) => (window.pressed = [clientX, clientY]))
  document.querySelector('#from').ondragstart = ({ dataTransfer }) => dataTransfer.setData('text/plain', 'x')
  const to = document.querySelector('#to')
  to.ondragover = (event) => event.preventDefault()
  to.ondrop = (event) => (event.preventDefault(), (window.dropped = true))
  const frame = (text) => {
    const { contentDocument, contentWindow } = document.body.appendChild(document.createElement('iframe'))
    contentDocument.write(text)
    contentWindow.print()
    document.querySelector('iframe').remove()
  }
</script>`;

/**
 * Pages by path; other paths get the plain page. They ask, print or close by themselves, with or
 * without a delay, because the moment matters: an alert that runs during loading comes earlier
 * than one from a timer.
 */
const OTHERS: Readonly<Record<string, string>> = {
  '/asks': `${PAGE}<script>setTimeout(() => alert('Oi'), 250)</script>`,
  '/greets': '<script>alert("Oi")</script>',
  '/receipt': '<!doctype html><title>Recibo</title><script>onload = () => (print(), print(), close())</script>',
  '/fatura.pdf': `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R/OpenAction<</S/Named/N/Print>>>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 50 50]>>endobj
trailer<</Root 1 0 R>>`,
};

const STAMP = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

const server = createServer(({ url }, answer) => {
  // The picture comes half a second late. A print that did not wait for it would lack the image
  // that the test looks for.
  if (url === '/stamp.png') return void setTimeout(() => answer.end(STAMP), 500);
  answer.setHeader('content-type', url!.endsWith('.pdf') ? 'application/pdf' : 'text/html').end(OTHERS[url!] ?? PAGE);
});
let screen: Screen;
let app: WholeApp;
let portal: string;

beforeAll(async () => {
  // Port 0 lets the system choose a free port, which is known once the server listens. The
  // addresses of the pages are built from it.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  screen = await openScreen();
  app = await WholeApp.start({ env: { ...screen.env, KEST_PORTAL_LINGER_MS: '500' } });
  const workspace = await app.firstWorkspace('Web');
  const url = `http://localhost:${(server.address() as AddressInfo).port}/`;
  [portal] = (await app.send(workspace, [
    { kind: 'createPortal', frame: { x: 0, y: 0, w: 600, h: 500 }, target: { kind: 'local' }, url },
    { kind: 'createNote', frame: { x: 700, y: 0, w: 200, h: 200 }, text: 'nota' },
  ])) as [string];
  await app.run(`__kest.centerOn(500, 250, 1)`);
  await app.until(`__kest.portal('${portal}')?.state.title`);
});
// The question marks matter when the setup failed halfway: what was started is still stopped.
afterAll(async () => {
  await app?.stop();
  screen?.stop();
  server.close();
});

const boxOf = async (selector: string) => (await app.page.locator(selector).boundingBox())!;
const page = () => boxOf(`.card[data-id="${portal}"] .pt-page`);
/**
 * Runs code in the page of a card, not in the app's window, and gives back its value.
 * `JSON.stringify` turns the code into a string literal, so quotes and line breaks in it survive.
 */
const run = (code: string, card = portal): Promise<unknown> =>
  app.run(
    `kestNative.portalAgentScript(__kest.portal('${card}').guest, null, ${JSON.stringify(code)}, 'page').then(({ ok }) => ok)`,
  );

/** Pictures of the page may be a little off. */
const isAlmostPink = (pixel: number): boolean =>
  [0, 8, 16].every((shift) => Math.abs(((pixel >> shift) & 255) - ((PINK >> shift) & 255)) < 12);

/**
 * Takes a point measured from the corner of the page. The box is read anew each time, because the
 * card may have moved.
 */
async function isPink(x: number, y: number): Promise<boolean> {
  const box = await page();
  // Each colour channel may be off by up to 11: red and blue of 200 pass from 189 to 211, green
  // from 0 to 11.
  return isAlmostPink(screen.pixels(box.x + x, box.y + y)[0]!);
}

/**
 * Grabs the element 40 to the right of and 17 below its corner. The way is cut into 20 steps, so a
 * move by 80 goes 4 pixels at a time over at least 320 ms, and the screen can be watched on the
 * way.
 */
async function drag(selector: string, dx: number, dy: number): Promise<void> {
  const { x, y } = await boxOf(selector);
  screen.mouse('press', x + 40, y + 17);
  for (let step = 1; step <= 20; step++) {
    await pause(16);
    screen.mouse('move', x + 40 + (dx * step) / 20, y + 17 + (dy * step) / 20);
  }
  screen.mouse('release', x + 40 + dx, y + 17 + dy);
}

test('a page shows at every moment of a move and of a zoom', async () => {
  await expect.poll(() => isPink(300, 300)).toBe(true);
  await pause(1000); // its window has taken over from the first picture
  const { x, y } = await page();
  const wrong: string[] = [];
  let moving = true;
  // Samples the display while the steps below run. It is started without an await, and its short
  // pauses give the other code its turn.
  const watching = (async () => {
    for (const begun = performance.now(); moving; await pause(1)) {
      // One fixed place on the display. After the move by 80 and 40 it lies about 250 and 220 into
      // the page, so it should show the page throughout.
      const [pixel] = screen.pixels(x + 330, y + 260);
      if (!isAlmostPink(pixel!)) wrong.push(`${Math.round(performance.now() - begun)} ms: ${pixel!.toString(16)}`);
    }
  })();
  await drag(`.card[data-id="${portal}"] > .tab`, 80, 40);
  await pause(900);
  for (const zoom of [0.8, 1]) {
    await app.run(`__kest.centerOn(500, 250, ${zoom})`);
    await pause(900);
  }
  moving = false;
  // Lets the last sample finish, and passes on an error from the loop, before the list is judged.
  await watching;
  expect(wrong).toEqual([]);
});

test('a press lands where it shows, and the app keeps the keyboard', async () => {
  for (const zoom of [0.75, 1.5, 1]) {
    await app.run(`__kest.centerOn(400, 300, ${zoom})`);
    const missed = async () => {
      const { x, y } = await page();
      // The point 100, 60 of the page is pressed where it shows: at a zoom of 0.75 that is 75, 45
      // from the corner. The page must still report about 100, 60.
      screen.mouse('press', x + 100 * zoom, y + 60 * zoom);
      screen.mouse('release', x + 100 * zoom, y + 60 * zoom);
      await pause(100);
      return run('Math.hypot(pressed[0] - 100, pressed[1] - 60)');
    };
    await expect.poll(missed).toBeLessThan(2); // once the page has its new size
    // Forgets the press. Otherwise the next zoom could pass with the answer of this one.
    await run('pressed = [0, 0]');
  }
  // The press went into the page, yet the focus is on an element of the app's own document.
  expect(await app.run('document.hasFocus() && document.activeElement.className')).toBe('pt-keys');
});

test('a page has the pointer only while the person is there, also when it takes it late', async () => {
  const { x, y } = await page();
  const [, note] = await app.cards();
  const isLocked = () => run('document.pointerLockElement !== null');
  const click = async (then: string) => {
    // The code runs in the handler of a real click, because browsers tie such requests to an
    // action of the person. With `once`, later clicks are not affected.
    await run(`addEventListener('click', () => ${then}, { once: true })`);
    screen.mouse('press', x + 200, y + 100);
    screen.mouse('release', x + 200, y + 100);
  };
  await click('document.body.requestPointerLock()');
  await expect.poll(isLocked).toBe(true);
  // Going to another card must release the pointer without any help from the page.
  await app.run(`__kest.focusCard('${note!.id}')`);
  await expect.poll(isLocked).toBe(false);

  // Here the request comes half a second after the click, when the person has already moved on to
  // the note.
  await click('setTimeout(() => document.body.requestPointerLock().then(() => (window.tookLate = true)), 500)');
  await app.until(`document.activeElement.className === 'pt-keys'`);
  await app.run(`__kest.focusCard('${note!.id}')`);
  // First proves that the page did get the pointer. Without this the last check would also pass if
  // the request had simply failed.
  await expect.poll(() => run('window.tookLate')).toBe(true);
  await expect.poll(isLocked).toBe(false);
});

test('text is selected by dragging, and the page stays where it is', async () => {
  const text = 'Um texto que alguém seleciona com o mouse';
  const style = 'position:absolute;left:10px;top:350px;width:400px;margin:0;padding-left:15px;font-size:12px';
  // The tall block makes the page scrollable, so that a scroll position of 0 means something. The
  // text begins at 10 + 15 = 25 from the left.
  const more = `<div class="more"><p style="${style}">${text}</p><div style="height:3000px"></div></div>`;
  await run(`void document.body.insertAdjacentHTML('beforeend', '${more}')`);
  const selected = async (zoom: number) => {
    const { x, y } = await page();
    const mouse = (kind: 'move' | 'press' | 'release', left: number) =>
      screen.mouse(kind, x + left * zoom, y + 358 * zoom);
    // Each try starts without a selection, so an earlier one cannot count.
    await run('getSelection().removeAllRanges()');
    // Presses at 20, just before the text, and drags to 360 in steps of 40. Vertically 358 lies
    // inside the line that starts at 350.
    mouse('press', 20);
    for (let left = 40; left <= 360; left += 40) {
      mouse('move', left);
      await pause(30);
    }
    mouse('release', 360);
    await pause(200);
    return String(await run('String(getSelection())')).trim();
  };
  for (const zoom of [0.75, 1.5, 1]) {
    await app.run(`__kest.centerOn(400, 300, ${zoom})`);
    await expect.poll(() => selected(zoom), { message: `at ${zoom}` }).toBe(text);
    expect(await run('scrollY')).toBe(0);
  }
  // Takes the tall block away again, so that the page no longer scrolls in later tests.
  await run(`document.querySelector('.more').remove()`);
});

test('a page pastes whatever was copied, and leaves it on the clipboard', async () => {
  const file = join(app.folder, 'dist/icon.png');
  await app.run(`kestNative.writeFilesClipboard(['${file}'])`);
  await run(`addEventListener('paste', ({ clipboardData }) => (window.pasted = clipboardData.files[0]?.name))`);
  const { x, y } = await page();
  screen.mouse('press', x + 300, y + 100);
  screen.mouse('release', x + 300, y + 100);
  // The key is pressed in the app's window, which holds the keyboard, and has to reach the page
  // from there.
  await app.page.keyboard.press('Control+KeyV');
  await expect.poll(() => run('window.pasted')).toBe('icon.png');
  // The clipboard must still hold the file itself, and not something that was put there for the
  // paste.
  expect(await app.run('kestNative.clipboardFiles()')).toEqual([{ path: file, isFolder: false }]);
});

test('what is dragged in a page arrives where it is dropped', async () => {
  await app.run(`__kest.centerOn(400, 300, 0.75)`);
  // The box spans 20 to 80 and the target 400 to 500. The pointer goes from 50 to 450 at a height
  // of 320, so it starts and ends inside them. A try that came before the page had its new size is
  // simply repeated.
  const dropped = async () => {
    const { x, y } = await page();
    const mouse = (kind: 'move' | 'press' | 'release', left: number) =>
      screen.mouse(kind, x + left * 0.75, y + 320 * 0.75);
    mouse('press', 50);
    for (let left = 50; left <= 450; left += 40) {
      mouse('move', left);
      await pause(30);
    }
    mouse('release', 450);
    await pause(200);
    return run('window.dropped');
  };
  await expect.poll(dropped).toBe(true);
  await app.run(`__kest.centerOn(400, 300, 1)`);
});

test('what a page asks shows in its card alone', async () => {
  // `confirm` blocks the page until it is answered. From a timer it starts after this call has
  // returned, which would otherwise wait as well.
  await run('void setTimeout(() => (window.answer = confirm("Apagar?")))');
  const yes = app.page.locator(`.card[data-id="${portal}"]`).getByRole('button', { name: 'OK' });
  await yes.waitFor();
  await pause(1000); // the browser's own question would have come
  // Two points of the page keep their colour, so nothing has been laid over them or darkened them.
  await expect.poll(() => Promise.all([isPink(60, 60), isPink(200, 200)])).toEqual([true, true]);
  await yes.click();
  await expect.poll(() => run('window.answer')).toBe(true);
});

test('what a page asks as soon as it comes shows in its card alone too', async () => {
  const url = `http://localhost:${(server.address() as AddressInfo).port}/asks`;
  const frame = { x: 0, y: 1000, w: 500, h: 400 };
  const [id] = await app.send(await app.run('__kest.current().id'), [
    { kind: 'createPortal', frame, target: { kind: 'local' }, url },
  ]);
  await app.run(`__kest.centerOn(250, 1200, 1)`);
  await app.page.getByText('Oi', { exact: true }).waitFor();
  await pause(1500); // the browser's own question would have come, and darkened the page
  const { x, y, height } = await boxOf(`.card[data-id="${id}"] .pt-page`);
  expect(screen.pixels(x + 20, y + height - 20)[0]! >> 16).not.toBe(0x50);
  await app.page.locator(`.card[data-id="${id}"]`).getByRole('button', { name: 'OK' }).click();
  // After the answer the page shows its plain colour in the same place.
  await expect.poll(() => isAlmostPink(screen.pixels(x + 20, y + height - 20)[0]!)).toBe(true);
  await app.run(`__kest.centerOn(500, 250, 1)`);
});

test('only its card tells of a download, also after another page has come with a folder of its own', async () => {
  // A click on a link to a blob starts a download without the server. The braces keep the constant
  // out of the page's global scope.
  await run(`{
    const link = document.createElement('a');
    Object.assign(link, { href: URL.createObjectURL(new Blob(['x'])), download: 'pedidos.csv' }).click();
  }`);
  await app.page.getByText('Baixado', { exact: true }).waitFor();
  await pause(1000); // the browser's own notice would have come
  const { x, y } = await page();
  // Reads a row of 300 pixels near the top of the page, and each has to have its colour.
  expect(screen.pixels(x + 250, y + 25, 300).every(isAlmostPink)).toBe(true);
});

test.each([
  ['a page that prints gives a file, and goes on', 'print()', 'Rosa.pdf', /^%PDF/],
  ['so does a window that is only there to be printed, and then goes', `open('/receipt')`, 'Recibo.pdf', /^%PDF/],
  [
    'so does a frame that is only there to be printed, with its pictures and frames',
    'frame(`<title>Nota</title><img src="/stamp.png"><iframe src="//x.${location.host}/greets"></iframe>`)',
    'Nota.pdf',
    /^%PDF[^]*\/Image\s+\/Width 1\s/,
  ],
])('%s', async (_, code, name, content) => {
  // The action starts from a real click, since browsers may block a window that opens without one.
  // In the frame case `${location.host}` is filled in by the page, which gives the inner frame
  // another host.
  await run(`addEventListener('click', () => ${code}, { once: true })`);
  const { x, y } = await page();
  screen.mouse('press', x + 200, y + 100);
  screen.mouse('release', x + 200, y + 100);
  await app.page.getByText(name, { exact: true }).waitFor();
  // Earlier downloads may still be listed, hence the last one.
  await app.page.getByText('Baixado', { exact: true }).last().waitFor();
  // As latin1 each byte becomes one character, so a pattern can search the binary file. For the
  // frame it asks for a picture of width 1, which proves that the late image was printed.
  expect(readFileSync(join(app.folder, 'home/Downloads', name), 'latin1')).toMatch(content);
  // The page can still be asked for its title, so printing has neither closed nor replaced it.
  await expect.poll(() => run('document.title')).toBe('Rosa');
});

test('a PDF that prints itself gives its file, and the browser’s dialog goes', async () => {
  await run(`addEventListener('click', () => open('/fatura.pdf'), { once: true })`);
  const { height, width, x, y } = await page();
  screen.mouse('press', x + 200, y + 100);
  screen.mouse('release', x + 200, y + 100);
  await app.page.getByText('fatura.pdf', { exact: true }).waitFor();
  // The page's own colour, 0xc800c8, is above this limit. A lower value shows that something else
  // has taken its place there.
  await expect.poll(() => screen.pixels(x + width - 40, y + height - 50)[0]!).toBeLessThan(0x808080);
  // Runs in the page that the card shows now, the PDF, and closing that brings back the one that
  // opened it.
  await run('close()');
  await expect.poll(() => run('document.title')).toBe('Rosa');
});

test('menus and other cards lie over the page', async () => {
  const { x, y } = await page();
  // Button 3 is the right one, which opens the menu.
  screen.mouse('press', x + 100, y + 100, 3);
  screen.mouse('release', x + 100, y + 100, 3);
  const menu = await boxOf('.kest-menu');
  // One point lies inside the menu and the other 40 pixels beside it. Together they tell that the
  // menu covers the page and that the page has not just been hidden.
  await expect.poll(() => isAlmostPink(screen.pixels(menu.x + menu.width - 12, menu.y + 12)[0]!)).toBe(false);
  await expect.poll(() => isAlmostPink(screen.pixels(menu.x + menu.width + 40, menu.y + 12)[0]!)).toBe(true);
  await app.page.keyboard.press('Escape');
  await expect.poll(() => isPink(160, 110)).toBe(true);

  const note = `.card[data-kind="note"]`;
  // Takes the note from x 700 to about 450, across the right part of the page.
  await drag(`${note} > .tab`, -250, 100);
  const showsPage = async () => {
    const body = await boxOf(`${note} > .body`);
    return isAlmostPink(screen.pixels(body.x + 20, body.y + body.height - 20)[0]!);
  };
  await expect.poll(showsPage).toBe(false);
});

test('a page that comes to lie under another card is as sharp as it shows', async () => {
  await app.run('__kest.select([])'); // a chosen card lies above all
  await app.run(`__kest.centerOn(400, 300, 0.5)`);
  await pause(1000); // its window has taken over, in this size
  const { frame } = (await app.cards()).find(({ id }) => id === portal)!;
  const workspace = await app.run<string>('__kest.current().id');
  // The note has the place of the portal but a width of 400, so it covers the page in part.
  const [note = ''] = await app.send(workspace, [{ kind: 'createNote', frame: { ...frame, w: 400 }, text: '' }]);
  await app.run(`__kest.centerOn(400, 300, 1)`);
  const picture = `document.querySelector('.card[data-id="${portal}"] .pt-picture')`;
  // Compares the picture's own width with the width at which it is shown. One taken at zoom 0.5
  // and stretched to zoom 1 would give about 0.5; the check accepts a difference below 0.05 from
  // 1.
  const sharpness = () => app.run(`${picture}.width / ${picture}.getBoundingClientRect().width`);
  await expect.poll(sharpness).toBeCloseTo(1, 1);
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [note] }]);
});

test('nothing of the page shines through the panel of focus mode', async () => {
  await app.run(`__kest.lift(__kest.cards().find(({ kind }) => kind === 'note').id)`);
  // Reads the area of the page row by row, so a single pixel of its colour is enough to fail.
  const pink = async () => {
    const { x, y, width, height } = await page();
    const rows = Array.from({ length: Math.floor(height) }, (_, row) => screen.pixels(x, y + row, Math.floor(width)));
    return rows.flat().some(isAlmostPink);
  };
  await expect.poll(pink).toBe(false);
  // Ends focus mode, and the page has to come back for the tests that follow.
  await app.run('__kest.putBack()');
  await expect.poll(() => isPink(60, 60)).toBe(true);
});

test('pages that open at the same time all show', async () => {
  const places = [0, 320, 640].map((x) => ({ x, y: 2000, w: 300, h: 300 }));
  const target = { kind: 'local' } as const;
  const url = `http://localhost:${(server.address() as AddressInfo).port}/`;
  const ids = await app.send(
    await app.run('__kest.current().id'),
    places.map((frame) => ({ kind: 'createPortal', frame, target, url })),
  );
  // The three frames reach from 0 to 940 and from 2000 to 2300, so this is their middle and all of
  // them load in view.
  await app.run(`__kest.centerOn(470, 2150, 1)`);
  for (const id of ids) {
    const shows = async () => {
      const { x, y } = await boxOf(`.card[data-id="${id}"] .pt-page`);
      return isAlmostPink(screen.pixels(x + 200, y + 150)[0]!);
    };
    await expect.poll(shows).toBe(true);
  }
});

test('a page that lies behind another tab of its folder is unseen, and stays as the person left it', async () => {
  const workspace = await app.run<string>('__kest.current().id');
  const url = `http://localhost:${(server.address() as AddressInfo).port}/`;
  const place = (x: number) => ({ frame: { x, y: 3000, w: 300, h: 300 }, target: { kind: 'local' } as const, url });
  const nodes = await app.send(workspace, [
    { kind: 'createPortal', ...place(0) },
    { kind: 'createPortal', ...place(400) },
  ]);
  await app.run(`__kest.centerOn(350, 3150, 1)`);
  for (const id of nodes) await app.until(`__kest.portal('${id}')?.state.title`);
  // Changes the living document of the first page alone. The colour and the title would be lost if
  // the page were loaded anew.
  await run(`void (document.documentElement.style.background = '#00c800', document.title = 'meia carta')`, nodes[0]);
  await app.send(workspace, [{ kind: 'fold', nodes }]);
  const shows = async (node: string, colour: number) => {
    await app.send(workspace, [{ kind: 'openTab', node }]);
    await expect
      .poll(async () => {
        // The selector matches only a card that is in front, so a page behind another tab is not
        // measured by mistake.
        const { x, y } = await boxOf(`.card[data-id="${node}"]:not(.behind) .pt-page`);
        // Green tells the two pages apart: 200 in the one that was changed, 0 in the other.
        return Math.abs(((screen.pixels(x + 100, y + 100)[0]! >> 8) & 255) - colour) < 12;
      })
      .toBe(true);
  };
  await shows(nodes[0]!, 200);
  await shows(nodes[1]!, 0);
  // The way back matters most, since the first page has been behind the second in between.
  await shows(nodes[0]!, 200);
  expect(await run('document.title', nodes[0])).toBe('meia carta');
});

test('logins move to the profile that was chosen, whichever page comes to the front meanwhile', async () => {
  const [target, url] = [{ kind: 'local' } as const, `http://localhost:${(server.address() as AddressInfo).port}/`];
  const frame = { x: 0, y: 2500, w: 300, h: 300 };
  const [other = ''] = await app.send(await app.run('__kest.current().id'), [
    { kind: 'createPortal', frame, target, url },
  ]);
  await app.run(`__kest.centerOn(470, 2400, 1)`);
  await app.until(`__kest.portal('${other}')?.state.title`);
  await run(`void (document.cookie = 'login=ana')`);
  const { id: profile } = await app.ask<{ id: string }>('portal.profiles.create', { name: 'Trabalho' });
  // While the logins move, a timer shows and hides the other page every 50 ms, so that it keeps
  // coming to the front. `finally` stops the timer even when the move fails.
  await app.run(`(async () => {
    const { guest } = __kest.portal('${other}');
    const look = { size: { w: 300, h: 250 }, scale: 1, phone: false, dark: false, place: null };
    let shown = false;
    const timer = setInterval(() => kestNative.portalView(guest, { ...look, shown: (shown = !shown) }), 50);
    await kestNative.portalMoveCookies('${portal}', '${profile}').finally(() => clearInterval(timer));
  })()`);
  // The other page does not have the chosen profile yet, so the login must not turn up there.
  expect(await run('document.cookie', other)).toBe('');
  await app.send(await app.run('__kest.current().id'), [{ kind: 'setPortal', node: other, profile }]);
  // The page may be away for a moment after the change of profile. A failed call counts as null,
  // and the poll goes on.
  await expect.poll(() => run('document.cookie', other).catch(() => null)).toBe('login=ana');
});

test('a page out of view sleeps, and wakes for an agent', async () => {
  await app.run(`__kest.centerOn(9000, 9000, 1)`);
  await pause(1500); // each question wakes it
  // Answers only if the page still draws a frame after 1.5 seconds, so the page has to stay awake
  // for as long as the agent's script runs.
  const late = 'await new Promise((done) => setTimeout(() => requestAnimationFrame(() => done("drawn")), 1500))';
  expect(await run(late)).toBe('drawn');
  // Counts the frames that the page draws from now on.
  await run('void (window.frames = 0, function count() { frames++; requestAnimationFrame(count) }())');
  // A page that draws 60 times a second would count about 90 frames in this time. Staying below 60
  // means that it slept for a part of it.
  const drawn = async () => {
    const before = Number(await run('frames'));
    await pause(1500);
    return Number(await run('frames')) - before;
  };
  await expect.poll(drawn).toBeLessThan(60);
});

test('a login without an end is still there after the window was loaded anew, in its own card alone', async () => {
  const [target, url] = [{ kind: 'local' } as const, `http://localhost:${(server.address() as AddressInfo).port}/`];
  const places = [0, 320].map((x) => ({ x, y: 3500, w: 300, h: 300 }));
  const ids = await app.send(
    await app.run('__kest.current().id'),
    places.map((frame) => ({ kind: 'createPortal', frame, target, url })),
  );
  const open = async () => {
    await app.run(`__kest.centerOn(310, 3650, 1)`);
    for (const id of ids) await app.until(`__kest.portal('${id}')?.state.title`);
  };
  await open();
  // A cookie without an expiry lasts for the session, so a browser does not have to keep it any
  // longer.
  await run(`void (document.cookie = 'login=bia')`, ids[0]);
  const loaded = app.page.waitForEvent('load');
  await app.run('void setTimeout(() => kestNative.reload())');
  await loaded;
  // The app needs its workspace back before the canvas can be moved to the cards.
  await app.until('__kest.current() !== null');
  await open();
  // The second card has the same address and still no login, so the two do not share their
  // cookies.
  expect([await run('document.cookie', ids[0]), await run('document.cookie', ids[1])]).toEqual(['login=bia', '']);
});

test('a page leaves the screen with its card, and shows as it was in the other workspace', async () => {
  await app.workspace('Outro');
  await app.run(`__kest.centerOn(500, 250, 1)`);
  await app.until(`__kest.portal('${portal}')?.state.title`); // the window has been loaded anew
  await expect.poll(() => isPink(300, 200)).toBe(true);
  // Marks the living document. The mark would be gone if the page were loaded anew on its way to
  // the other workspace.
  await run('window.kept = true');
  // Taken before the move, because afterwards there is no card here to measure.
  const { x, y } = await page();
  await app.page.locator(`.card[data-id="${portal}"] > .tab`).click({ button: 'right' });
  for (const name of ['Mover para workspace', 'Outro']) await app.page.getByRole('menuitem', { name }).last().click();
  // The page's window has to leave the screen together with its card, which only the pixels can
  // tell.
  await expect.poll(() => isAlmostPink(screen.pixels(x + 300, y + 200)[0]!)).toBe(false);
  await app.page.getByRole('button', { name: 'Ir para Outro' }).click();
  await app.until(`__kest.portal('${portal}')?.state.title`);
  await expect.poll(() => isPink(300, 200)).toBe(true);
  expect(await run('window.kept')).toBe(true);
});
