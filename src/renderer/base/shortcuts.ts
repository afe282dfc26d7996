import { t } from './i18n.ts';

/** The chord that arms the leader keys, as it is shown. */
export function leaderKey(): string {
  return `Ctrl⇧${t('Espaço')}`;
}

/** A leader shortcut, as it is shown. */
export const leader = (key: string): string => `${leaderKey()} ${key}`;

/** The translation tables write shortcuts in the form of another system. */
const SHOWN: ReadonlyMap<string, () => string> = new Map([
  ['⌘D', () => 'Ctrl⇧D'],
  ['⌘G', () => 'Ctrl⇧G'],
  ['⌘J', () => 'Ctrl⇧J'],
  ['⌘K', () => 'Ctrl⇧K'],
  ['⌘T', () => 'Ctrl⇧T'],
  ['⌘W', () => 'Ctrl⇧W'],
  ['⇧⌘E', () => 'Ctrl⇧E'],
  ['⇧⌘U', () => leader('U')],
  ['⇧⌘Y', () => leader('Y')],
  ['⌥⌘G', () => leader('P')],
  ['⌥⌘T', () => leader('S')],
  ['⌃⌘↩', () => leader('↵')],
  ['⌘↑', () => 'Ctrl⇧PgUp'],
  ['⌘↓', () => 'PgDn'], // always behind the one before
]);

/** A translated text with its shortcuts as this system has them. */
export function withKeys(text: string): string {
  return text.replace(/[\u2303\u2325\u21e7]?\u2318./g, (chord) => SHOWN.get(chord)?.() ?? chord);
}
