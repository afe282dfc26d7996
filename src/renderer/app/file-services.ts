// What all file trees of the window share beside the trees themselves.

import type { FileRef } from '../../shared/files.ts';
import { api } from '../api.ts';
import type { App } from '../app.ts';
import type { TerminalCard } from '../canvas/terminal.ts';
import { has } from '../features.ts';
import type { FileTreeHost } from '../filetree/host.ts';
import { toTerminal } from '../filetree/to-terminal.ts';
import type { Transfers } from '../transfers.ts';

/**
 * Takes two members from the tree host's own type, so their signatures stay equal to what a tree
 * expects.
 */
export interface FileServices extends Pick<FileTreeHost, 'copy' | 'tasksAgent'> {
  toTerminal(terminal: TerminalCard, refs: readonly FileRef[]): Promise<void>;
}

export function fileServices({ preferences, settings, toasts, uploads }: App, transfers: Transfers): FileServices {
  // Bound because it is handed on as a plain function and would otherwise lose its `this`.
  const copy = transfers.copy.bind(transfers);
  const host = {
    api,
    toast: toasts.show,
    copy,
    quoteStyle: (terminal: TerminalCard) => uploads.quoteStyle(terminal),
    type: (terminal: TerminalCard, paths: readonly string[]) => uploads.type(terminal, paths),
  };
  const tasksAgent = {
    using() {
      // Read at each call, so a changed preference counts at once. 'auto' becomes null, meaning no
      // particular agent was chosen.
      const choice = preferences.current.tasksAgent;
      return choice === 'auto' ? null : choice;
    },
    change: () => settings.open('agents'),
  };
  return {
    copy,
    toTerminal: (terminal, refs) => toTerminal(host, terminal, refs),
    // The feature is checked at each call, since the engine's announcement can come after this
    // object is made.
    tasksAgent: () => (has('tasksAgent') ? tasksAgent : null),
  };
}
