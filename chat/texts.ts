// The page's own texts.
import { LOCALE, translator } from '../src/framed/translator.ts';
import around from './texts/around.json';
import conversation from './texts/conversation.json';
import menus from './texts/menus.json';
import requests from './texts/requests.json';
import tools from './texts/tools.json';
import voice from './texts/voice.json';
import work from './texts/work.json';

export { LOCALE };

export const t = translator({ ...around, ...conversation, ...menus, ...requests, ...tools, ...voice, ...work });

/** A part of a line; what is missing or empty is left out. */
export type Piece = string | Node | null | undefined | false;

/** A translated text in pieces, with elements in its places. */
export function pieces(text: string, ...values: readonly Piece[]): Piece[] {
  return text
    .split(/(\{\d+\})/)
    .filter((part) => part !== '')
    .map((part) => (/^\{\d+\}$/.test(part) ? (values[Number(part.slice(1, -1))] ?? part) : part));
}
