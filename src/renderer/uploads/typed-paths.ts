// Paths of files as text for a terminal's prompt. The name of a file may come from anywhere: what a shell could take for
// more than a name is not typed at all.
import { t } from '../base/i18n.ts';

export type QuoteStyle = 'posix' | 'windows';

const CONTROL = /[\x00-\x1f\x7f-\x9f]/;

/** What a Windows shell reads inside double quotes too. The last three close them there, like the plain one. */
const READ_BY_WINDOWS = /[$`\u201c\u201d\u201e]/;

export const hasControlChars = (path: string): boolean => CONTROL.test(path);

export function visibleControls(text: string): string {
  return text.replace(new RegExp(CONTROL, 'g'), '\ufffd');
}

export function shellQuote(path: string, style: QuoteStyle = 'posix'): string {
  // fish reads a backslash inside the quotes too
  return style === 'windows' ? `"${path}"` : `'${path.replace(/['\\]/g, (sign) => `'\\${sign}'`)}'`;
}

export function typeRefused(path: string, style: QuoteStyle): boolean {
  return hasControlChars(path) || (style === 'windows' && READ_BY_WINDOWS.test(path));
}

/** Ends with a space, ready for the next word; empty when no path may be typed. */
export function typedPaths(paths: readonly string[], style: QuoteStyle): string {
  const typed = paths.filter((path) => !typeRefused(path, style));
  return typed.map((path) => `${shellQuote(path, style)} `).join('');
}

/** No shell reads more than a name in these, at most in quotes. */
const HARMLESS = /^[\p{L}\p{N}/._,:@%+= -]+$/u;

/** Paths as words of a message to an agent. The message may be a command for the shell: no name is more than a name there. */
export function chatPaths(paths: readonly string[], style: QuoteStyle): string {
  const word = (path: string): string => {
    if (!HARMLESS.test(path)) return typedPaths([path], style);
    return path.includes(' ') ? `"${path}" ` : `${path} `;
  };
  return paths.map(word).join('');
}

/** The names stand one by one in the quotes of the sentence around them. */
function names(paths: readonly string[]): string {
  return paths.map((path) => visibleControls(path.split(/[/\\]/).at(-1)!)).join('”, “');
}

export function controlCharsWarning(paths: readonly string[]): string {
  return t('Não colei o caminho de “%@”: o nome tem caracteres de controle.', names(paths));
}

export function refusedPathsWarning(paths: readonly string[]): string {
  const [control, shell] = [paths.filter(hasControlChars), paths.filter((path) => !hasControlChars(path))];
  const sentences = [
    control.length > 0 && controlCharsWarning(control),
    shell.length > 0 &&
      t('Não colei o caminho de “%@”: o shell do Windows leria parte do nome como comando.', names(shell)),
  ];
  return sentences.filter(Boolean).join(' ');
}
