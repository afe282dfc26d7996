// The built chat page, framed as in a card's chat face, with the test in the place of the window and the engine.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Browser, type Frame, type Page } from 'playwright';
import { browserFlags, browserPath } from '../../scripts/browser.mjs';
import { PageScheme } from '../../src/main/page-scheme.ts';
import { ALL_PAGES, pageAddress, pageOrigin } from '../../src/shared/addresses.ts';
import type { ChatFn, ChatPageMessage } from '../../src/shared/chat.ts';

const root = new URL('../..', import.meta.url).pathname;

const OUTSIDE = `<!doctype html><link rel="stylesheet" href="outside.css" /><iframe></iframe><script src="outside.js"></script>`;
const STYLE = `html, body, iframe { width: 100%; height: 100%; margin: 0; border: 0; overflow: hidden; }
  :root { color-scheme: light dark; background: light-dark(#fff, #161827); }`;
const SCRIPT = `
  const told = [];
  const marks = [];
  const mark = (number) => (marks[number] ??= Promise.withResolvers());
  const ready = new Promise((resolve) => addEventListener('message', ({ data }) => {
    if (data.mark) return mark(data.mark).resolve();
    told.push(data);
    if (data.kestChat?.type === 'ready') resolve();
  }));`;

export interface StageOptions {
  readonly lang?: 'pt-BR' | 'en' | 'es';
  readonly dark?: boolean;
  readonly width?: number;
  readonly height?: number;
}

export class ChatStage {
  readonly page: Page;
  readonly chat: Frame;
  private readonly browser: Browser;
  private readonly folder: string;
  private marks = 0;

  private constructor(browser: Browser, page: Page, folder: string) {
    this.browser = browser;
    this.page = page;
    this.folder = folder;
    this.chat = page.frames()[1]!;
  }

  static async open({
    lang = 'pt-BR',
    dark = false,
    width = 640,
    height = 700,
  }: StageOptions = {}): Promise<ChatStage> {
    const folder = mkdtempSync(join(tmpdir(), 'chat-'));
    const files = { 'index.html': OUTSIDE, 'outside.css': STYLE, 'outside.js': SCRIPT };
    for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
    const places = { app: folder, chat: join(root, 'dist/chat'), viewer: folder, draw: folder };
    const pages = new PageScheme(places, { serve: () => Promise.reject(new Error('no cards here')) }, '');

    const browser = await chromium.launch({ executablePath: browserPath()!, args: browserFlags() });
    const page = await browser.newPage({
      viewport: { width, height },
      colorScheme: dark ? 'dark' : 'light',
      reducedMotion: 'no-preference',
    });
    await page.route(`${ALL_PAGES}*`, async (route) => {
      const { status, headers, body } = await pages.serve({ url: route.request().url(), headers: {} });
      await route.fulfill({ status, headers: { ...headers }, body: Buffer.from(body ?? '') });
    });
    await page.goto(pageAddress('app', '/index.html'));
    await page.evaluate(`document.querySelector('iframe').src = '${pageAddress('chat', '/index.html', { lang })}'`);
    await page.evaluate('ready');
    await page.locator('iframe').focus();
    return new ChatStage(browser, page, folder);
  }

  /** As the window does for the engine. Answers once the page has drawn it. */
  async call(fn: ChatFn, arg: unknown = null): Promise<void> {
    await this.send({ fn, arg });
    await this.read('new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))');
  }

  /** What an expression gives in the chat page. */
  read<T>(expression: string): Promise<T> {
    return this.chat.evaluate(expression);
  }

  /** What an expression gives for each element `one` of a selector. */
  each<T>(selector: string, expression: string): Promise<T[]> {
    return this.read(`[...document.querySelectorAll('${selector}')].map((one) => ${expression})`);
  }

  /** Answers once the page has heard it. */
  async send(envelope: unknown): Promise<void> {
    const origin = pageOrigin('chat');
    await this.read(
      `void (globalThis.came = new Promise((come) => addEventListener('message', come, { once: true })))`,
    );
    await this.page.evaluate(
      `document.querySelector('iframe').contentWindow.postMessage(${JSON.stringify(envelope)}, '${origin}')`,
    );
    await this.read('came.then(() => {})');
  }

  /** Everything the page has said to the window until now, also what is still on its way. */
  async told(): Promise<Record<string, unknown>[]> {
    const mark = ++this.marks;
    await this.read(`parent.postMessage({ mark: ${mark} }, '*')`); // it comes after all others
    return this.page.evaluate(`mark(${mark}).promise.then(() => told)`);
  }

  /** All of that, so that only what comes from now on is told. */
  async forget(): Promise<void> {
    await this.told();
    await this.page.evaluate('told.length = 0');
  }

  async posted(type: string): Promise<ChatPageMessage[]> {
    const all = await this.told();
    return all.map(({ kestChat }) => kestChat as ChatPageMessage).filter((message) => message?.type === type);
  }

  async close(): Promise<void> {
    await this.browser.close();
    rmSync(this.folder, { recursive: true });
  }
}
