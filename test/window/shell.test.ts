// A window of the shell without the app: the message ports into its page and back, and its way out and in again.
import { build } from 'esbuild';
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdtempSync } from 'node:fs';
import { afterAll, beforeAll, test } from 'vitest';
import { pageAddress, pageOrigin } from '../../src/shared/addresses.ts';
import { PORTS_SCRIPT } from '../../src/shared/page-link.ts';
import { openDesktop, Shell, type PagePort, type ShellWindow } from '../../src/shell/index.ts';
import { removeFolder } from '../remove-folder.ts';

/**
 * The page keeps the bytes of each port in the order they came. A message that is neither bytes
 * nor “close” makes it join them and answer with their SHA-256, so one comparison covers both
 * content and order.
 */
const PAGE = `<script>
onmessage = ({ data, ports: [port] }) => {
  if (!data.kestTerminalPort) return;
  const received = [];
  port.onmessage = async ({ data }) => {
    if (data instanceof Uint8Array) return received.push(data);
    if (data.t === 'close') return port.close();
    const digest = await crypto.subtle.digest('SHA-256', await new Blob(received).arrayBuffer());
    port.postMessage(new Uint8Array(digest));
  };
};
</script>`;

/**
 * The frame starts a worker from the same script address as the ports and reports to its parent
 * 300 ms later, which gives the worker time to run before the test goes on.
 */
const FRAME = `<script>new Worker('${PORTS_SCRIPT}').onmessage = () => {}; setTimeout(() => parent.postMessage('framed', '*'), 300)</script>`;

const folder = mkdtempSync('/tmp/kest-');
let shell: Shell;
let window: ShellWindow;
/**
 * Replaced by each call of open. The window's callback looks it up only when it is called, so the
 * port goes to whoever asked last.
 */
let ask: (port: PagePort) => void;

beforeAll(async () => {
  // The bridge is bundled in memory from its source and handed over as text; nothing is written to
  // disk.
  const script = await build({ entryPoints: ['src/bridge/bridge.ts'], bundle: true, write: false });
  shell = new Shell({
    profile: folder,
    switches: ['--headless=new'],
    bridge: script.outputFiles[0]!.text,
    desktop: openDesktop({ product: 'Test', icon: '', headless: true, page: () => null, log: () => {} }),
    // Requests are answered right here, without a web server: the chat origin gets the framed
    // page, and any other address the page with the ports.
    serve: ({ url }) => {
      const body = url.startsWith(pageOrigin('chat')) ? FRAME : PAGE;
      return { status: 200, headers: { 'content-type': 'text/html' }, body };
    },
    mayFrame: (url) => url.startsWith(pageOrigin('chat')),
  });
  window = await openWindow();
});
afterAll(async () => {
  await shell?.quit();
  await removeFolder(folder);
});

function openWindow(): Promise<ShellWindow> {
  const size = { width: 400, height: 300 };
  // The smallest size equals the size, so the window starts as small as it may be.
  const look = { ...size, smallest: size, background: 0 };
  return shell.open(
    { address: pageAddress('app', '/index.html'), ...look },
    {
      ask: ({ place }) => ask(place.openPort('key', 7)),
      tell: () => {},
      key: () => {},
      popup: () => null,
      // A complaint from the page counts as a failure, whatever the running test was looking at.
      complained: (level, message) => assert.fail(`${level}: ${message}`),
    },
  );
}

async function open(): Promise<PagePort> {
  // The order matters: the resolver has to be in place before the attach, since that makes the
  // window ask for the port, and the page has to be loaded to receive it.
  const opened = new Promise<PagePort>((resolve) => (ask = resolve));
  await window.run(`document.readyState === 'complete' || new Promise((loaded) => (onload = loaded))`);
  await window.run('kestNative.attach({ key: "key" })');
  return opened;
}

test('bytes of every size arrive whole and in order, and a flood is told of', async () => {
  const port = await open();
  const sent = createHash('sha256');
  const drained = new Promise<void>((resolve) => (port.ondrain = resolve));
  // Each block repeats a text that starts with its own size, so swapped, lost or cut blocks change
  // the digest. Together they make 5,135,542 bytes.
  for (const size of [1, 3, 70_000, 5_000_000, 2, 65_536]) {
    const bytes = Buffer.alloc(size, `${size} ação`);
    sent.update(bytes);
    port.postMessage(bytes);
  }
  // Read in the same turn as the posting, before anything was awaited, so the large block still
  // has to count as waiting.
  assert.ok(port.backlog > 5_000_000);
  const answer = new Promise<unknown>((resolve) => (port.onmessage = resolve));
  port.postMessage({ t: 'sum' });
  assert.equal(Buffer.from((await answer) as Uint8Array).toString('hex'), sent.digest('hex'));
  // The handler was set before the first block was sent, so a drain that came before the answer is
  // not missed.
  await drained;
  assert.equal(port.backlog, 0);
});

test('a worker of a framed page gets nothing of the page’s ports', async () => {
  const port = await open();
  await window.run(`new Promise((framed) => {
    addEventListener('message', ({ data }) => data === 'framed' && framed());
    document.body.append(Object.assign(document.createElement('iframe'), { src: '${pageOrigin('chat')}/chat.html' }));
  })`);
  const answer = new Promise<unknown>((resolve) => (port.onmessage = resolve));
  port.postMessage(Buffer.from('secret'));
  port.postMessage({ t: 'sum' });
  const sum = createHash('sha256').update('secret').digest('hex');
  // The page can give the digest of exactly these bytes only if the frame's worker took none of
  // them away.
  assert.equal(Buffer.from((await answer) as Uint8Array).toString('hex'), sum);
});

test('a port closes with its other end, and with its page', async () => {
  const closed = (port: PagePort) => new Promise<void>((resolve) => (port.onclose = resolve));
  const first = await open();
  const second = await open();
  // Both handlers are set before anything closes. The first port is then closed by the page on
  // request, the second only by the loading of a new page.
  const [one, two] = [closed(first), closed(second)];
  first.postMessage({ t: 'close' });
  await one;
  await window.load(pageAddress('app', '/index.html'));
  await two;
});

test('a window that has just closed can be opened again at once', async () => {
  for (let turn = 0; turn < 3; turn++) {
    window.destroy();
    // Nothing is awaited between the end of the old window and the opening of the new one. The
    // variable is set again, so each turn destroys the window opened by the one before.
    window = await openWindow();
  }
});
