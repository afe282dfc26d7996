// Serves every page of the system from the application's own folder, and the local files that the app page shows.
import { readFile } from 'node:fs/promises';
import { basename, extname, join, normalize, sep } from 'node:path';
import { pageAddress, pageOrigin, readPageAddress, type PageHost } from '../shared/addresses.ts';
import type { PageRequest, PageResponse } from '../shell/index.ts';
import { ownFile } from './own-files.ts';
import { dropOldest } from './recent.ts';
import { mimeType, refusal, serveFile } from './served-file.ts';

const MAX_LOOKS = 200;

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
};

const frames = (['chat', 'viewer', 'draw'] as const).map(pageOrigin).join(' ');

const POLICY = [
  "default-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "media-src 'self' blob:",
  "font-src 'self' data:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
];

const inCard = `frame-ancestors ${pageOrigin('app')}`;

/** They show what comes from anywhere, so they reach nothing, and pictures come as data. */
const closed = (trustedTypes: string): string =>
  [
    "default-src 'none'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self'",
    "img-src 'self' data:",
    "base-uri 'none'",
    "form-action 'none'",
    inCard,
    "require-trusted-types-for 'script'",
    `trusted-types ${trustedTypes}`,
  ].join('; ');

const ofPage: Readonly<Record<PageHost, string>> = {
  // Text from outside cannot become markup by accident: one policy may make it.
  app: [
    ...POLICY,
    `frame-src ${frames}`,
    "frame-ancestors 'none'",
    "require-trusted-types-for 'script'",
    'trusted-types kestrun kestrun-ports',
  ].join('; '),
  chat: closed('kestrun-chat'),
  viewer: closed("'none'"),
  draw: [...POLICY, "script-src 'self' 'wasm-unsafe-eval'", inCard].join('; '), // pictures are made smaller so
};

/**
 * Pages use nothing of other origins, so each answer says that they may use it. An opener policy would make the browser begin a
 * second process for the first page as it loads, and the person wait for that.
 */
const ISOLATION = {
  'cross-origin-embedder-policy': 'require-corp',
  'cross-origin-resource-policy': 'same-site',
  'x-content-type-options': 'nosniff',
};

export interface CardFiles {
  serve(path: string, range?: string | null): Promise<PageResponse>;
}

export class PageScheme {
  private readonly folders: Readonly<Record<PageHost, string>>;
  private readonly cards: CardFiles;
  private readonly icon: string;
  /** Tokens of local files that the app page may show, oldest first. */
  private readonly looks = new Map<string, string>();
  private readonly pages = new Map<string, Promise<Uint8Array>>();

  /** `icon`: the picture that the desktop shows for the app window. */
  constructor(folders: Readonly<Record<PageHost, string>>, cards: CardFiles, icon: string) {
    this.folders = folders;
    this.cards = cards;
    this.icon = icon;
  }

  async serve(request: PageRequest): Promise<PageResponse> {
    const response = await this.find(request);
    return { ...response, headers: { ...response.headers, ...ISOLATION } };
  }

  /** Reads a page before the window asks for it. */
  warm(host: PageHost, names: readonly string[]): void {
    for (const name of names) this.read(join(this.folders[host], name)).catch(() => {});
  }

  /** Forgets what was read, so that a reloaded window shows the pages as they are now. */
  refresh(): void {
    this.pages.clear();
  }

  /** An address that shows a local file, or an empty text for anything but a full path. */
  lookURL(path: unknown): string {
    if (typeof path !== 'string' || !/^(\/|[A-Za-z]:[\\/])/.test(path)) return '';
    const token = Math.random().toString(36).slice(2) + Date.now().toString(36);
    this.looks.set(token, path);
    dropOldest(this.looks, MAX_LOOKS);
    const name = basename(path.replaceAll('\\', '/'));
    return pageAddress('app', `/look/${token}/${encodeURIComponent(name)}`);
  }

  private async find({ url, headers }: PageRequest): Promise<PageResponse> {
    const page = readPageAddress(url);
    if (!page) return refusal(404, 'não encontrado');
    if (page.host === 'app' && /^\/file(icon)?\//.test(page.path)) return this.cards.serve(page.path, headers.range);
    if (page.path === '/favicon.ico') return serveFile(this.icon, null);
    if (page.host === 'app' && page.path.startsWith('/look/')) {
      const path = this.looks.get(page.path.split('/')[2] ?? '');
      return path ? serveFile(path, headers.range) : refusal(404, 'não encontrado');
    }
    return this.page(page.host, page.path);
  }

  private async page(host: PageHost, path: string): Promise<PageResponse> {
    const folder = this.folders[host];
    let file: string;
    try {
      file = normalize(join(folder, decodeURIComponent(path)));
    } catch {
      return refusal(404, 'não encontrado');
    }
    if (!file.startsWith(folder + sep)) return refusal(403, 'fora da pasta');
    const extension = extname(file).toLowerCase();
    const type = Object.hasOwn(TYPES, extension) ? TYPES[extension]! : mimeType(file);
    const policy = extension === '.html' && {
      'content-security-policy': ofPage[host],
    };
    try {
      return { status: 200, headers: { 'content-type': type, ...policy }, body: await this.read(file) };
    } catch {
      return refusal(404, 'não encontrado');
    }
  }

  private read(file: string): Promise<Uint8Array> {
    let content = this.pages.get(file);
    if (content) return content;
    content = readFile(ownFile(file));
    content.catch(() => this.pages.delete(file));
    this.pages.set(file, content);
    return content;
  }
}
