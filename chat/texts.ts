// The page's own texts. Each is written in Portuguese where it is used; "{0}", "{1}"… stand for what is put in.
import around from './texts/around.json';
import conversation from './texts/conversation.json';
import menus from './texts/menus.json';
import requests from './texts/requests.json';
import tools from './texts/tools.json';
import work from './texts/work.json';

type Texts = Readonly<Record<string, readonly string[]>>;

const ALL: Texts = { ...around, ...conversation, ...menus, ...requests, ...tools, ...work };
/** The place of each language in the tables. */
const LANGUAGES: readonly string[] = ['en', 'es'];

const asked = new URLSearchParams(location.search).get('lang') ?? '';
const language = LANGUAGES.indexOf(asked);

/** For numbers and dates. */
export const LOCALE = language < 0 ? 'pt-BR' : asked;

const translated = (text: string): string =>
  (language >= 0 && Object.hasOwn(ALL, text) && ALL[text]![language]) || text;

/** A place whose value is missing stays as written. */
export function t(text: string, ...values: readonly unknown[]): string {
  if (values.length === 0) return translated(text);
  return translated(text).replace(/\{(\d+)\}/g, (place, index) => String(values[Number(index)] ?? place));
}

/** A part of a line; what is missing or empty is left out. */
export type Piece = string | Node | null | undefined | false;

/** A translated text in pieces, with elements in its places. */
export function pieces(text: string, ...values: readonly Piece[]): Piece[] {
  return text
    .split(/(\{\d+\})/)
    .filter((part) => part !== '')
    .map((part) => (/^\{\d+\}$/.test(part) ? (values[Number(part.slice(1, -1))] ?? part) : part));
}
