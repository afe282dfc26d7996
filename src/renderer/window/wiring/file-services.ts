// What can be done with files of any machine, for trees, file cards and chats.

import type { FileRef } from '../../../shared/files.ts';
import { LOCAL } from '../../../shared/target.ts';
import { api } from '../../base/api.ts';
import { has } from '../../base/features.ts';
import type { FileTreeHost } from '../../filetree/host.ts';
import { toTerminal } from '../../filetree/to-terminal.ts';
import type { TerminalCard } from '../../terminals/card.ts';
import { bring, pathsThere } from '../../uploads/paths-there.ts';
import type { Transfers } from '../../uploads/transfers.ts';
import type { Parts } from '../parts.ts';

export interface FileServices extends Pick<FileTreeHost, 'copy' | 'tasksAgent'> {
  toTerminal(terminal: TerminalCard, refs: readonly FileRef[]): Promise<void>;
  /** Where they lie on the terminal's machine, copied there first when it is another one; null after a notice. */
  pathsThere(terminal: TerminalCard, refs: readonly FileRef[]): Promise<readonly string[] | null>;
  /** Copies those of servers to this computer; see `bring`. */
  bringHere(refs: readonly FileRef[]): Promise<(string | null)[] | null>;
}

export function fileServices(
  { engineSettings, settings, toasts, uploads }: Parts<'engineSettings' | 'settings' | 'toasts' | 'uploads'>,
  transfers: Transfers,
): FileServices {
  const copy = transfers.copy.bind(transfers);
  const host = {
    api,
    toast: toasts.show,
    copy,
    quoteStyle: (terminal: TerminalCard) => uploads.quoteStyle(terminal),
    type: (terminal: TerminalCard, paths: readonly string[]) => uploads.type(terminal, paths),
    focus: (terminal: TerminalCard) => uploads.focus(terminal),
  };
  const tasksAgent = {
    using: () => engineSettings.tasks?.using ?? null,
    change: () => settings.open('agents'),
  };
  return {
    copy,
    toTerminal: (terminal, refs) => toTerminal(host, terminal, refs),
    pathsThere: (terminal, refs) => pathsThere(host, terminal, refs),
    bringHere: (refs) => bring(host, refs, LOCAL),
    tasksAgent: () => (has('tasksAgent') ? tasksAgent : null),
  };
}
