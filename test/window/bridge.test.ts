/*
 * Runs a tiny page in the app's real window to try what passes between page, frames and main
 * process: the kestNative bridge, refusals, shortcuts, files, clipboard, drags and windows. The
 * page's script keeps what it hears in global variables, which the tests read by evaluating
 * expressions. All tests share one app, and the order counts: a reload and a crash of the browser
 * come late, and the last test quits the app.
 */
import assert from 'node:assert/strict';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TinyApp } from './tiny-app.ts';

/**
 * Two such frames go into the page: index.html, which is meant to load, and other.html, which is
 * served but must be refused.
 */
const frame = (page: string) => `<iframe src="https://chat.kest.localhost/${page}"></iframe>`;

let app: TinyApp;
beforeAll(async () => {
  // Maps paths to contents. The script uses var so that evaluated expressions can reach its names,
  // and it listens for the close notice from the start, so the promise "asked" cannot miss it.
  const pages = {
    'renderer/index.html': `<!doctype html><input>${frame('index.html')}${frame('other.html')}
      <script src="kest-bridged.js"></script><script src="tiny.js"></script>`,
    'renderer/tiny.js': `
      var actions = [], asked = new Promise((resolve) => kestNative.onCloseNotice(resolve));
      kestNative.onAction((action) => actions.push(action));`,
    'chat/index.html': '<!doctype html><input>',
    'chat/other.html': '<!doctype html>not for frames',
  };
  app = await TinyApp.start(pages, { KEST_WINDOW_SIZE: '720x480' }); // smaller than the screen, so that it can move
});
afterAll(() => app?.stop());

const run = (expression: string) => app.page.evaluate(expression);
/**
 * Looked up anew at each use, since a reload or a new browser replaces the frames.
 */
const framed = () => app.page.frames().find((one) => one.url().startsWith('https://chat.'))!;

/**
 * Boolean makes undefined and other empty values plain false, so polling goes on; the expression
 * itself becomes the message of a failure.
 */
const soon = (expression: string) =>
  expect.poll(() => run(`Boolean(${expression})`), { message: expression }).toBe(true);
const logged = (text: RegExp) => expect.poll(() => app.log()).toMatch(text);

test('the page reaches the main process', async () => {
  assert.equal(await run('kestNative.info().then((info) => info.product)'), 'Kestrun');
});

test('a framed page has no bridge, and what it says to the main process is refused', async () => {
  assert.equal(await framed().evaluate('"kestNative" in globalThis'), false);
  await assert.rejects(framed().evaluate('parent.document.title'), /cross-origin/);
  // Goes beneath the missing bridge and sends a raw request to change a setting, as a frame could
  // try on its own. The setting must stay false, and the refusal must be logged.
  await framed().evaluate(`kestSay(JSON.stringify(['ask', 1, 'settings:set', [{ lite: true }]]))`);
  assert.equal(await run('kestNative.settings().then((info) => info.settings.lite)'), false);
  await logged(/\[ipc\] pedido em settings:set recusado/);
});

test('frames load only the pages of cards', async () => {
  await logged(/navegação recusada no iframe: https:\/\/chat\.kest\.localhost\/other\.html/);
});

test('a shortcut begun in a frame goes on in the page', async () => {
  await framed().evaluate('document.querySelector("input").focus()');
  await app.page.keyboard.press('Control+Shift+Space');
  // Waits for the first half of the shortcut before the focus moves, so that the second key is
  // pressed in the page and not in the frame.
  await soon('actions.length === 1');
  await run('document.querySelector("input").focus()');
  await app.page.keyboard.press('KeyD');
  await soon('actions.length === 2');
  assert.deepEqual(await run('actions'), [{ kind: 'leader', armed: true }, { kind: 'newNote' }]);
  // The letter D belonged to the shortcut, so it must not show up in the field that had the
  // keyboard.
  assert.equal(await run('document.querySelector("input").value'), '');
});

test('picked files come with their paths', async () => {
  const path = join(app.folder, 'a b.txt');
  writeFileSync(path, 'x');
  const dialogs = await app.page.context().newCDPSession(app.page);
  await dialogs.send('Page.enable');
  await dialogs.send('Page.setInterceptFileChooserDialog', { enabled: true });
  // Answers each file chooser with the prepared file, so no native dialog appears. It serves both
  // the bridge's own picker and the plain file input further down.
  dialogs.on('Page.fileChooserOpened', ({ backendNodeId }) => {
    void dialogs.send('DOM.setFileInputFiles', { files: [path], backendNodeId: backendNodeId! });
  });
  assert.deepEqual(await run('kestNative.pickAttachments()'), [path]);

  // The promise is kept in a global and the call returns without it; the chosen file stays in the
  // page, where pathForFile needs the real File object.
  await run(`var picked = new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file' });
    input.onchange = () => resolve(input.files[0]);
    input.click();
  })`);
  assert.equal(await run('picked.then(kestNative.pathForFile)'), path);
  // A file made by script stands for nothing on the disk, and the answer is an empty string
  // instead of an error.
  assert.equal(await run(`kestNative.pathForFile(new File([], 'made here'))`), '');
});

test('the clipboard carries text, and copied cards beside it', async () => {
  assert.equal(await run(`kestNative.writeClipboard('olá'), kestNative.readClipboard()`), 'olá');
  await run(`kestNative.writeNodesClipboard('copy-1', [])`);
  assert.equal(await run('kestNative.readNodesClipboard()'), 'copy-1');
});

test('a text from another program falls into a field, and is refused everywhere else', async () => {
  const drags = await app.page.context().newCDPSession(app.page);
  const data = { items: [{ mimeType: 'text/plain', data: 'solto' }], dragOperationsMask: 1 };
  const drop = async (x: number, y: number) => {
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await drags.send('Input.dispatchDragEvent', { type, x, y, data });
    }
  };
  await run(`var fell = []; addEventListener('drop', ({ target }) => fell.push(target.tagName))`);
  // Far from the field. This drop must not reach the page at all, so it leaves no entry in "fell".
  await drop(600, 20);
  const { x, y } = (await run(`document.querySelector('input').getBoundingClientRect().toJSON()`)) as {
    x: number;
    y: number;
  };
  // Nine pixels inside the field's corner; this is the drop that may fall.
  await drop(x + 9, y + 9);
  await soon(`document.querySelector('input').value === 'solto'`);
  assert.deepEqual(await run('fell'), ['INPUT']);
});

test('only the settings window may open', async () => {
  // Each of the two breaks one condition: the first has the right name with another address, the
  // second the blank address with another name.
  await run(`var refused = [open('/index.html', 'kest-settings'), open('about:blank', 'other')]`);
  await soon('refused.every((window) => !window || window.closed)');
  await framed().evaluate(`void open('about:blank', 'kest-settings', 'popup')`);
  await run(`var later = open('about:blank', 'other')`);
  // The frame's window cannot be seen from the page. A window opened after it serves as a mark:
  // once that one is closed, the earlier request has been handled as well.
  await soon('!later || later.closed'); // the one before is dealt with too
  assert.equal(await run('kestNative.focusSettings()'), false);
  await run(`var settings = open('about:blank', 'kest-settings', 'popup'); settings.document.title = 'Ajustes'`);
  await soon('kestNative.focusSettings()');
  assert.equal(await run('settings.document.title'), 'Ajustes');
});

test('the page cannot be left', async () => {
  // The timer lets the evaluation return before the page tries to go; otherwise the call itself
  // could be cut off by the navigation.
  await run(`setTimeout(() => (location.href = 'https://example.com/'))`);
  await app.page.waitForTimeout(300); // it would have gone by now
  assert.equal(await run('location.host'), 'app.kest.localhost');
  assert.equal(await run('kestNative.info().then((info) => info.product)'), 'Kestrun');
});

test('a window follows a pointer that stands between two pixels, as on a scaled screen', async () => {
  await run(`document.documentElement.style.cssText = 'app-region: drag; height: 100%'`);
  const left = await run('screenX');
  const { mouse } = app.page;
  await mouse.move(100.3, 20.3);
  await mouse.down();
  await mouse.move(130.7, 40.7);
  // From 100.3 to 130.7 the pointer goes 30.4 pixels, and the window must move by the whole 30.
  await soon(`screenX === ${String(left)} + 30`);
  await mouse.up();
});

test('the page may be loaded anew', async () => {
  const loaded = app.page.waitForEvent('load');
  await run('void setTimeout(() => kestNative.reload())');
  await loaded;
  // The shortcut test had put two actions in this list, so zero shows that the script ran afresh.
  assert.equal(await run('actions.length'), 0);
});

test('a window whose browser dies comes back', async () => {
  const browser = await app.browser.newBrowserCDPSession();
  // Without the old file, attach cannot connect to the port of the browser that is about to die.
  rmSync(join(app.folder, 'browser/DevToolsActivePort')); // the next browser writes its own
  // The browser dies before it can answer, so the failed call is expected and ignored.
  await browser.send('Browser.crash').catch(() => {});
  await app.attach();
  assert.equal(await run('kestNative.info().then((info) => info.product)'), 'Kestrun');
});

test('the first close asks the page, and its answer quits', async () => {
  await run(`kestNative.windowAction('app', 'close')`);
  await run('asked');
  // Returns at once and answers 50 ms later, because the app that quits takes the connection of
  // this evaluation with it.
  await run(`void setTimeout(() => kestNative.closeNoticeAnswer('quit'), 50)`);
  assert.equal(await app.ended, 0);
});
