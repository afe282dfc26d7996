// Files of any machine for a terminal: their paths are typed at its prompt. A card that shows its chat takes pictures into the
// next message, and the paths of everything else into its text.

import type { FileRef } from '../../shared/files.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { chatPicture } from '../uploads/chat-picture.ts';
import { pathsThere, type CopyHost } from '../uploads/paths-there.ts';
import { chatPaths, refusedPathsWarning, typeRefused, type QuoteStyle } from '../uploads/typed-paths.ts';

export interface ToTerminalHost extends CopyHost {
  quoteStyle(terminal: TerminalCard): QuoteStyle;
  /** Types the paths at the terminal's prompt. */
  type(terminal: TerminalCard, paths: readonly string[]): void;
  focus(terminal: TerminalCard): void;
}

export async function toTerminal(
  host: ToTerminalHost,
  terminal: TerminalCard,
  refs: readonly FileRef[],
): Promise<void> {
  if (refs.length === 0) return;
  host.focus(terminal);
  const chat = terminal.showsChat ? terminal.chat : null;
  if (!chat) {
    const paths = await soundPaths(host, terminal, refs, host.quoteStyle(terminal));
    if (paths.length > 0) host.type(terminal, paths);
    return;
  }
  const reading = Promise.all(refs.map((ref) => chatPicture(host.api, ref)));
  await chat.attachPictures(reading.then((found) => found.filter((picture) => picture !== null)));
  const pictures = await reading;
  const named = refs.filter((_, index) => !pictures[index]);
  const paths = await soundPaths(host, terminal, named, 'posix');
  if (paths.length > 0) chat.call('insert', chatPaths(paths, 'posix'));
}

/** Their paths on the terminal's machine, without those that must not be typed, of which the person reads. */
async function soundPaths(
  host: ToTerminalHost,
  terminal: TerminalCard,
  refs: readonly FileRef[],
  style: QuoteStyle,
): Promise<readonly string[]> {
  const isSound = (path: string): boolean => !typeRefused(path, style);
  const tell = (paths: readonly string[]): void => {
    const refused = paths.filter((path) => !isSound(path));
    if (refused.length > 0) host.toast(refusedPathsWarning(refused), 'error');
  };
  tell(refs.map(({ path }) => path));
  const sound = refs.filter(({ path }) => isSound(path));
  const paths = sound.length > 0 ? ((await pathsThere(host, terminal, sound)) ?? []) : [];
  tell(paths);
  return paths.filter(isSound);
}
