// The addresses that portals open: those of the web, and no others.

const HOST = /^(localhost|\[[\da-f:]+\]|[\p{L}\d_-]+(\.[\p{L}\d_-]+)*)(:\d{1,5})?(?=[/?#]|$)/iu;
/** Addresses of networks of one's own seldom have a certificate. */
const PLAIN = /^(localhost|[\w-]+\.localhost|\d+\.\d+\.\d+\.\d+|\[[\da-f:]+\])(:|[/?#]|$)/i;

const OWN_PAGES = /(^|\.)kest\.localhost$/;

function parsed(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}

/** Whether a portal may show the address. The pages of this program are not for it. */
export function isWebAddress(address: string): boolean {
  const url = parsed(address);
  return url !== null && /^https?:$/.test(url.protocol) && !OWN_PAGES.test(url.hostname);
}

/** The address that a person means; null when the text is none. It may come without a scheme, but words are no search. */
export function webAddress(text: string): string | null {
  const typed = text.trim();
  if (/\s/.test(typed)) return null;
  if (/^https?:\/\//i.test(typed)) return isWebAddress(typed) ? new URL(typed).href : null;
  const [, host = '', , port] = HOST.exec(typed) ?? [];
  if (!host || !(PLAIN.test(typed) || host.includes('.') || port)) return null;
  const whole = `${PLAIN.test(typed) || !host.includes('.') ? 'http' : 'https'}://${typed}`;
  return isWebAddress(whole) ? new URL(whole).href : null;
}

/** Means the machine itself, so on a server another place than here. */
export const isLoopback = (host: string): boolean =>
  /^(localhost|.+\.localhost|127(\.\d+){3}|\[::1?\]|0\.0\.0\.0)$/.test(host);

/** Host and path, as far as they tell pages apart. */
export function short(address: string): string {
  const url = parsed(address);
  if (!url?.host) return address;
  let path = url.pathname;
  try {
    path = decodeURI(path);
  } catch {
    // shown as it is
  }
  return url.host.replace(/[[\]]/g, '') + path.replace(/\/$/, '');
}
