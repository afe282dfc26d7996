// A Windows for one try: a Wine folder of its own, in which the installer of `node scripts/windows.mjs` has run, with a display
// that nobody sees. The program's browser is this system's Chromium. It needs wine, gcc-mingw-w64-x86-64, nsis and Xvfb.
//
// What Wine 8 does otherwise than Windows: programs in a pseudo-console get no standard handles (mended below), a second
// program can take a pipe's name, Node above 22 does not start, and PowerShell, powercfg and Edge are missing.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium } from 'playwright';
import { browserPath } from '../../scripts/browser.mjs';
import { root } from '../../scripts/setup.mjs';

export const pictures = join(root, 'build/windows');

/** By this a page knows that its keys are those of Windows. */
const AGENT =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Safari/537.36';

export async function until(what, look, seconds = 30) {
  for (let tries = 0; tries < seconds * 10; tries++, await pause(100)) {
    const found = await look();
    if (found) return found;
  }
  throw new Error(`${what}: not within ${seconds} s`);
}

/** Asks the engine, as the window does. */
export const engineOf = (page) => async (method, params) => {
  const { ok, err } = await page.evaluate((asked) => globalThis.kestNative.request(...asked), [method, params]);
  if (err) throw new Error(`${method}: ${err.msg}`);
  return ok;
};

export class Wine {
  folder = mkdtempSync(join(tmpdir(), 'windows-'));
  drive = join(this.folder, 'prefix/drive_c');
  /** Where the installer puts the program, and where the program keeps its data. */
  person = join(this.drive, 'users', process.env.USER || 'root');
  env = {
    ...process.env,
    WINEPREFIX: join(this.folder, 'prefix'),
    WINEDEBUG: '-all',
    WINEDLLOVERRIDES: 'mscoree,mshtml=;winemenubuilder.exe=d', // else its menu appears in this system's
    NODE_SKIP_PLATFORM_CHECK: '1', // Node does not know Wine's version of Windows
    KEST_CHROMIUM: 'C:\\browser.exe',
    KEST_NO_SETUP: '1',
    XDG_DATA_HOME: join(this.folder, 'data'), // of its trash
  };

  /** More of them for the browser. */
  switches = [];

  /** Output goes to files: Node does not start on Wine's own pipes. */
  run(...args) {
    return spawnSync('wine', args, { env: this.env, stdio: 'ignore' }).status;
  }

  /** A program for Windows out of its source beside this file. */
  compile(name, to = `${name}.exe`) {
    const files = [join(import.meta.dirname, `${name}.c`), '-o', join(this.drive, to)];
    const kind = to.endsWith('.dll') ? '-shared' : '-municode';
    const { status, stderr } = spawnSync('x86_64-w64-mingw32-gcc', [kind, ...files, '-lws2_32', '-lshell32']);
    if (status !== 0) throw new Error(`${name}.c was not built: ${stderr}`);
  }

  /** A stand-in for a coding agent, as npm installs one: a script starts Node with it. */
  installAgent(name) {
    const tools = join(this.drive, 'tools');
    mkdirSync(tools);
    copyFileSync(join(this.program, 'Kestrun.exe'), join(tools, 'node.exe'));
    const part = 'stand-in-claude-chat.mjs';
    copyFileSync(join(import.meta.dirname, '..', part), join(tools, part));
    copyFileSync(join(import.meta.dirname, '../stand-in-agent.mjs'), join(tools, name));
    writeFileSync(join(tools, 'package.json'), '{"type":"module"}');
    const script = ['@ECHO off', 'SET dp0=%~dp0', 'SET "_prog=node"', `"%_prog%"  "%dp0%\\${name}" %*`, ''];
    writeFileSync(join(tools, `${name}.cmd`), script.join('\r\n'));
    this.env.WINEPATH = 'C:\\tools';
  }

  path(file) {
    return file.replace(this.drive, 'C:').replaceAll('/', '\\');
  }

  /** The other way round. */
  file(path) {
    return path.replaceAll('\\', '/').replace('C:', this.drive);
  }

  async install() {
    this.display = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1280x800x24'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    });
    this.env.DISPLAY = `:${String((await once(this.display.stdio[3], 'data'))[0]).trim()}`;
    mkdirSync(this.env.XDG_DATA_HOME);
    this.run('wineboot', '-i');
    this.run('winecfg', '-v', 'win10');
    rmSync(join(this.drive, 'windows/system32/WindowsPowerShell/v1.0/powershell.exe')); // it does nothing
    this.person = join(
      this.drive,
      'users',
      readdirSync(join(this.drive, 'users')).find((name) => name !== 'Public'),
    );
    this.compile('browser');
    this.compile('console');
    this.compile('random', 'windows/system32/bcryptprimitives.dll');
    const installer = readdirSync(pictures).find((name) => name.endsWith('-setup.exe'));
    this.run(join(pictures, installer), '/S');
    const programs = join(this.person, 'AppData/Local/Programs/Kestrun');
    this.program = join(
      programs,
      readdirSync(programs).find((name) => /^\d/.test(name)),
    );
    const pty = join(this.program, 'node_modules/@lydell/node-pty/windowsPtyAgent.js');
    const line = 'var commandLine = argsToCommandLine(file, args);';
    const text = readFileSync(pty, 'utf8').replace(line, `${line} commandLine = 'C:\\\\console.exe ' + commandLine;`);
    writeFileSync(pty, text);
    this.server = createServer((client) => this.browse(client)).listen(0, '127.0.0.1');
    await once(this.server, 'listening');
    this.env.KEST_WINE_BROWSER = String(this.server.address().port);
  }

  /** The program's entry in the start menu. */
  get menu() {
    return join(this.person, 'AppData/Roaming/Microsoft/Windows/Start Menu/Programs/Kestrun.lnk');
  }

  /** As a click in the start menu does. Answers the window's page. */
  async open() {
    this.run('start', '/unix', this.menu);
    return this.window();
  }

  /** The page of the window that opens now. */
  async window() {
    const marks = join(this.person, 'AppData/Roaming/Kestrun/browser/DevToolsActivePort');
    const [port] = (await until('the window', () => existsSync(marks) && readFileSync(marks, 'utf8'))).split('\n');
    rmSync(marks); // the next window writes it again
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    const [context] = browser.contexts();
    const page = await until('the page', () => context.pages().find((one) => one.url().includes('/index.html')));
    await until('the engine', () => page.evaluate(`window.__kest?.status === 'ready'`));
    return page;
  }

  /** The window as `open` gives it on the first start, with a workspace. */
  async openFirst() {
    const page = await this.open();
    await page.locator('.sheet input').first().fill('Windows');
    await page.keyboard.press('Enter');
    await until('a workspace', () => page.evaluate('__kest.current() !== null'));
    return page;
  }

  /** Has the engine carry out these intents, and answers the cards that they made. */
  async make(page, intents) {
    const request = engineOf(page);
    const id = await page.evaluate('__kest.current().id');
    let { rev } = await request('workspace.open', { id });
    const made = [];
    for (const intent of intents) {
      const done = await request('workspace.intent', { id, rev, intent: { target: { kind: 'local' }, ...intent } });
      rev = done.rev;
      made.push(done.node);
    }
    return made;
  }

  /** Its number, and what it was built from. */
  get engine() {
    return readFileSync(join(this.person, 'AppData/Local/Kestrun-Desktop/engine.pid'), 'utf8').trim().split(' ');
  }

  endEngine() {
    this.run('taskkill', '/f', '/pid', this.engine[0]);
  }

  /** What is installed becomes another build, as after an update. */
  update() {
    for (const name of ['main.cjs', 'engine/kest-engine']) {
      const file = join(this.program, 'dist', name);
      writeFileSync(file, readFileSync(file, 'utf8').replaceAll(this.engine[1], 'another-build'));
    }
  }

  /** As the person does it in the window. */
  async quit(page) {
    const closed = page.waitForEvent('close');
    page.keyboard.press('Control+Shift+KeyQ').catch(() => {}); // the page may go before the keys are let go
    await closed;
    await pause(2000); // the main process clears away after its window
  }

  picture(name) {
    const file = join(pictures, `${name}.png`);
    spawnSync('import', ['-window', 'root', file], { env: this.env });
    console.log(`A picture: ${file}`);
  }

  /** What the program wrote down. */
  tell() {
    const logs = [
      join(this.person, 'AppData/Roaming/Kestrun/logs'),
      join(this.person, 'AppData/Local/Kestrun-Desktop/engine'),
    ];
    for (const folder of logs.filter((one) => existsSync(one))) {
      for (const name of readdirSync(folder).filter((one) => one.endsWith('.log'))) {
        console.log(`--- ${name}\n${readFileSync(join(folder, name), 'utf8').slice(-3000)}`);
      }
    }
  }

  async end() {
    spawnSync('wineserver', ['-k'], { env: this.env });
    this.server?.close();
    await pause(1000); // the browser ends with its stand-in
    this.display?.kill();
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
  }

  /** `browser.exe` hands over its arguments and the ends of the debugging pipe. */
  browse(client) {
    let browser = null;
    let head = Buffer.alloc(0);
    client.on('error', () => {});
    client.on('data', (bytes) => {
      if (browser) return void browser.stdio[3].write(bytes);
      head = Buffer.concat([head, bytes]);
      const end = head.indexOf('\0\0');
      if (end < 0) return;
      const given = head.subarray(0, end).toString().split('\0');
      const here = (arg) =>
        arg.startsWith('--user-data-dir=') ? arg.replaceAll('\\', '/').replace('C:', this.drive) : arg;
      const own = ['--headless=new', '--remote-debugging-port=0', `--user-agent=${AGENT}`];
      if (process.getuid() === 0) own.push('--no-sandbox');
      const stdio = ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'];
      browser = spawn(browserPath(), [...given.map(here), ...own, ...this.switches], { stdio });
      browser.stdio[4].pipe(client, { end: false });
      browser.on('exit', () => client.end()); // so that its stand-in does not end before it
      browser.stdio[3].on('error', () => {});
      client.on('close', () => browser.kill());
      if (head.length > end + 2) browser.stdio[3].write(head.subarray(end + 2));
    });
  }
}

/** `run` gets a Windows in which the program is installed. */
export async function underWine(run) {
  const wine = new Wine();
  try {
    await wine.install();
    await run(wine);
  } catch (error) {
    wine.tell();
    throw error;
  } finally {
    await wine.end();
  }
  process.exit();
}
