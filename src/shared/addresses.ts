// Where pages live. Each host is an origin of its own; the main process answers every request to them, so nothing of it
// leaves the browser. No other module spells these addresses out.

const DOMAIN = 'kest.localhost';

const PAGE_HOSTS = ['app', 'chat', 'viewer', 'draw'] as const;
export type PageHost = (typeof PAGE_HOSTS)[number];

/** Matches every address of every host. */
export const ALL_PAGES = `https://*.${DOMAIN}/*`;

export function pageOrigin(host: PageHost): string {
  return `https://${host}.${DOMAIN}`;
}

/** The origin of a page that cards frame. */
export const isFramedPage = (origin: string): boolean =>
  PAGE_HOSTS.some((host) => host !== 'app' && pageOrigin(host) === origin);

/** `path` begins with a slash and is escaped already. */
export function pageAddress(host: PageHost, path: string, query: Readonly<Record<string, string>> = {}): string {
  const text = new URLSearchParams({ ...query }).toString();
  return pageOrigin(host) + path + (text && `?${text}`);
}

export interface PageAddress {
  host: PageHost;
  /** Still escaped, and without the query. */
  path: string;
}

export function readPageAddress(address: string): PageAddress | null {
  let url: URL;
  try {
    url = new URL(address);
  } catch {
    return null;
  }
  if (url.protocol !== 'https:' || url.port) return null;
  const host = PAGE_HOSTS.find((one) => url.hostname === `${one}.${DOMAIN}`);
  return host ? { host, path: url.pathname } : null;
}

const CARD_PAGES: Readonly<Record<string, string>> = {
  chat: '/index.html',
  viewer: '/index.html',
  draw: '/index.html',
};

/** The pages that cards of the app page may frame. */
export function isCardPage(address: string): boolean {
  const page = readPageAddress(address);
  return page !== null && Object.hasOwn(CARD_PAGES, page.host) && page.path === CARD_PAGES[page.host];
}
