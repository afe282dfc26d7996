// What a portal's page takes its window for, as the card saves it: a word or a size.
import type { Size } from './frame.ts';

export type PortalDevice =
  { readonly kind: 'desktop' } | { readonly kind: 'phone' } | { readonly kind: 'custom'; readonly size: Size };

const PHONES: ReadonlySet<string> = new Set(['mobile', 'celular', 'phone', 'iphone', 'móvel', 'movel']);
const DESKTOPS: ReadonlySet<string> = new Set(['desktop', 'computador', 'pc', 'mac']);
const DESKTOP: PortalDevice = { kind: 'desktop' };

export const PHONE_SIZE: Size = { w: 390, h: 844 };

const allowed = (length: number): boolean => length >= 200 && length <= 4000;

/** Null when the text names no device. */
export function parseDevice(text: string): PortalDevice | null {
  const word = text.trim().toLowerCase();
  if (PHONES.has(word)) return { kind: 'phone' };
  if (DESKTOPS.has(word)) return DESKTOP;
  const [, w, h] = /^(\d{3,4})\s*[x×]\s*(\d{3,4})$/.exec(word) ?? [];
  const size = { w: Number(w), h: Number(h) };
  return allowed(size.w) && allowed(size.h) ? { kind: 'custom', size } : null;
}

/** Whatever a card holds, its page shows on some device. */
export const savedDevice = (text: string | null | undefined): PortalDevice => parseDevice(text ?? '') ?? DESKTOP;
