// The icon of a file by its name: an exact name beats every suffix, an icon's own suffix beats every language, and a
// language is known by a whole name before a pattern, by a pattern before a suffix.

import table from '../../../gen/file-icons.json';

type Glyph = [codePoint: number, dark: string, light: string];

interface FileIcons {
  default: string;
  icons: Readonly<Record<string, Glyph>>;
  names: Readonly<Record<string, string>>;
  suffixes: Readonly<Record<string, string>>;
  languageNames: Readonly<Record<string, string>>;
  languagePatterns: readonly (readonly [pattern: string, language: string])[];
  languageSuffixes: Readonly<Record<string, string>>;
  languages: Readonly<Record<string, string>>;
}

const seti = table as unknown as FileIcons;

export interface FileIcon {
  char: string;
  /** Colours for the dark and the light theme. */
  dark: string;
  light: string;
}

/** A file may be named like an inherited member. */
const own = <T>(map: Readonly<Record<string, T>>, key: string): T | undefined =>
  Object.hasOwn(map, key) ? map[key] : undefined;

function firstOf(map: Readonly<Record<string, string>>, keys: readonly string[]): string | undefined {
  return own(map, keys.find((key) => Object.hasOwn(map, key)) ?? '');
}

/** The suffixes of a lower-case name, longest first: `a.tar.gz` has `tar.gz` and `gz`. */
export function endings(name: string): string[] {
  const parts = name.split('.');
  return parts.map((_, index) => parts.slice(index + 1).join('.')).filter((ending) => ending !== '');
}

const compiled = new Map<string, RegExp>();

/** Whether a pattern with `*` and `?` matches the whole name. */
export function matches(name: string, pattern: string): boolean {
  let whole = compiled.get(pattern);
  if (!whole) {
    const literal = pattern.replace(/[.+^${}()|[\]\\]/g, '\\$&');
    whole = new RegExp(`^${literal.replaceAll('*', '.*').replaceAll('?', '.')}$`, 's');
    compiled.set(pattern, whole);
  }
  return whole.test(name);
}

function languageOf(name: string, suffixes: readonly string[]): string | undefined {
  return (
    own(seti.languageNames, name) ??
    seti.languagePatterns.find(([pattern]) => matches(name, pattern))?.[1] ??
    firstOf(seti.languageSuffixes, suffixes)
  );
}

export function iconName(file: string): string {
  const name = file.toLowerCase();
  const suffixes = endings(name);
  const known = own(seti.names, name) ?? firstOf(seti.suffixes, suffixes);
  return known ?? own(seti.languages, languageOf(name, suffixes) ?? '') ?? seti.default;
}

export function fileIcon(file: string): FileIcon {
  const [codePoint, dark, light] = own(seti.icons, iconName(file)) ?? seti.icons[seti.default]!;
  return { char: String.fromCodePoint(codePoint), dark, light };
}

export function fileIconHTML(file: string): string {
  const { char, dark, light } = fileIcon(file);
  return `<span class="ft-seti" style="--seti-dark: ${dark}; --seti-light: ${light}">${char}</span>`;
}

export const FOLDER_ICON =
  '<svg class="ft-folder" viewBox="0 0 32 32" width="16" height="16" aria-hidden="true">' +
  '<defs><linearGradient id="ft-folder-front" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#76CFF6"/><stop offset="1" stop-color="#48AAD8"/></linearGradient></defs>' +
  '<path fill="#58BAE6" d="M2 7.5A2.5 2.5 0 0 1 4.5 5h7.3a2.5 2.5 0 0 1 1.8.8L15.5 7.7h12A2.5 2.5 0 0 1 30 10.2v14.3a2.5 2.5 0 0 1-2.5 2.5h-23A2.5 2.5 0 0 1 2 24.5Z"/>' +
  '<path fill="#39A7DC" d="M2 9.5h28v3H2Z"/>' +
  '<path fill="#000" fill-opacity=".18" d="M2 25.5h28a2.5 2.5 0 0 1-2.5 2.3h-23A2.5 2.5 0 0 1 2 25.5Z"/>' +
  '<path fill="url(#ft-folder-front)" d="M2 12h28v12.5a2.5 2.5 0 0 1-2.5 2.5h-23A2.5 2.5 0 0 1 2 24.5Z"/>' +
  '<path fill="#80D4F7" d="M2 12h28v.9H2Z"/></svg>';
