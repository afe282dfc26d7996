// Sending a file card to a terminal: into the chat of its agent, or typed at its prompt.

import { chatPaths } from '../../shared/chat-files.ts';
import { parsePaths, type FileRef } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import { LOCAL, sameTarget } from '../../shared/target.ts';
import { obj, str } from '../../shared/validate.ts';
import { api } from '../api.ts';
import type { App } from '../app.ts';
import type { FileCard } from '../attachments/file-card.ts';
import type { Board } from '../canvas/board.ts';
import type { TerminalCard } from '../canvas/terminal.ts';
import { t } from '../i18n.ts';
import type { MenuItem } from '../ui/menu.ts';

/** A terminal for each entry. */
export function sendFileEntries(app: App, board: Board, card: FileCard): MenuItem[] {
  const entries = board.terminals.map((terminal) => ({
    label: terminal.node.title || t('Sem título'),
    run: () => void sendFile(app, card, terminal).catch(report),
  }));
  return entries.length > 0 ? entries : [{ label: t('Nenhum terminal para enviar'), disabled: true, run: () => {} }];
}

/** The engine brings it to the terminal's machine, when that is another one. */
async function sendFile(app: App, card: FileCard, terminal: TerminalCard): Promise<void> {
  const place = { workspace: terminal.workspaceId, node: terminal.id };
  const file = await fileFor(app, card, terminal);
  const paths = file && (await asked(app, 'files.toTerminal', { ...place, items: [file] }, parsePaths));
  if (!paths) return;
  const { chat } = terminal;
  if (!terminal.showsChat || !chat) return app.uploads.type(terminal, paths);
  chat.call('insert', chatPaths(paths));
  app.canvas.focusCard(terminal);
}

/** The original where the terminal runs, else the engine's copy. */
async function fileFor(app: App, card: FileCard, { target }: TerminalCard): Promise<FileRef | null> {
  const { kind, origin } = card.file;
  const isFolder = kind === 'folder';
  if (origin && sameTarget(origin.target, target)) return { ...origin, isFolder };
  const readPath = (answer: unknown): string => str(obj(answer, 'result').path, 'result.path');
  const path = await asked(app, 'attachments.locate', { workspace: card.workspaceId, node: card.id }, readPath);
  return path === null ? null : { target: LOCAL, path, isFolder };
}

/** null after a notice. */
async function asked<T>(
  { toasts }: App,
  method: string,
  params: object,
  read: (answer: unknown) => T,
): Promise<T | null> {
  const reply = await api.request(method, params);
  if ('ok' in reply) return read(reply.ok);
  toasts.show(reply.err.msg, 'error');
  return null;
}
