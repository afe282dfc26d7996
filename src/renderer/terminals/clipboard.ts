// What may pass between the terminal and the clipboard.

import type { Disposer } from '../../shared/disposers.ts';
import { listen } from '../ui/element.ts';

/** Pasted text may hold no control characters but tab and line ends: an escape sequence could end the paste early and
 *  have the rest run as typed commands. */
export function pasteSafe(text: string): string {
  return text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/g, ' ');
}

/** For a terminal that is not there yet: no program has asked for whole pastes, so the lines would run one by one. */
export const asOneLine = (text: string): string => pasteSafe(text).replace(/[\t\n\r]+/g, ' ');

/** The text that a program puts on the clipboard with OSC 52. It can write it, but never ask for it. */
export function clipboardWrite(data: string): string | undefined {
  const payload = data.slice(data.indexOf(';') + 1);
  if (payload === '' || payload === '?') return undefined;
  try {
    const bytes = Uint8Array.from(atob(payload), (character) => character.charCodeAt(0));
    return new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);
  } catch {
    return undefined;
  }
}

/** Pastes into the emulator go to `take`: it would take the text as it is, with escape sequences that end the paste and
 *  type on. */
export function takePastes(el: HTMLElement, take: (text: string) => void): Disposer {
  const pasted = (event: ClipboardEvent) => {
    event.preventDefault();
    event.stopPropagation();
    take(event.clipboardData?.getData('text/plain') ?? '');
  };
  return listen(el, 'paste', pasted, true);
}
