// What the window does for file cards beyond showing them: their text editors, and sending them to terminals.

import type { FileRef } from '../../../shared/files.ts';
import { report } from '../../../shared/report.ts';
import { LOCAL, sameTarget } from '../../../shared/target.ts';
import { fieldsOf } from '../../../shared/validate.ts';
import { FileCard } from '../../attachments/card.ts';
import { fileParts } from '../../attachments/file-parts.ts';
import { TextEditor } from '../../attachments/text-editor.ts';
import { api } from '../../base/api.ts';
import type { Board } from '../../canvas/board.ts';
import type { TerminalCard } from '../../terminals/card.ts';
import { PdfView } from '../../viewer/pdf-view.ts';
import { settleUnsaved } from '../../viewer/settle-unsaved.ts';
import type { Parts } from '../parts.ts';
import type { FileServices } from './file-services.ts';

/** Less is no room to write in. */
const EDITOR = { w: 640, h: 460 };

/**
 * Installs the PDF view and text editor that file cards use, and handles a card's two larger
 * actions: switching its view and going to a terminal. View changes are sent as intents; the
 * card's frame is not altered directly.
 */
export class FileCards {
  private readonly app: Parts<'canvas' | 'extras' | 'intents' | 'theme' | 'toasts'>;
  private readonly files: FileServices;

  constructor(app: Parts<'canvas' | 'extras' | 'intents' | 'theme' | 'toasts'>, files: FileServices) {
    this.app = app;
    this.files = files;
    const { canvas, toasts } = app;
    // Compares the card object, not just its id: a card that was replaced under the same id, or
    // that lies on another board, gives null.
    const onScreen = (card: FileCard): Board | null => {
      const board = canvas.current;
      return board?.cards.get(card.id) === card ? board : null;
    };
    const host = {
      request: api.request,
      toast: toasts.show,
      // Looks the board up by the card's workspace, so this works for a board that is not current,
      // unlike the callbacks below.
      touched: (card: FileCard) => {
        const board = canvas.boards.get(card.workspaceId);
        if (board) canvas.use(board, card.id);
      },
      zoom: (card: FileCard, deltaY: number, deltaMode: number, x: number, y: number) => {
        if (onScreen(card)) canvas.view.wheelZoom(card, deltaY, deltaMode, x, y);
      },
      quickLook: (card: FileCard) => {
        const board = onScreen(card);
        if (board) app.extras.use((extras) => extras.quickLookCards(board, [card.id]));
      },
      close: (card: FileCard) => {
        const board = onScreen(card);
        if (board) void this.setView(board, card, false).catch(report);
      },
    };
    fileParts.now = { pdf: (url) => new PdfView(url), editor: (card) => new TextEditor(card, host) };
    // Cards already on the open boards are shown again now that `fileParts.now` is filled.
    for (const board of canvas.boards.values()) {
      for (const card of board.cards.values()) if (card instanceof FileCard) card.show();
    }
  }

  /** The link to the engine came back. */
  engineChanged(): void {
    for (const editor of TextEditor.all) editor.engineChanged();
  }

  /** Switches a text's card between the file and its editor. */
  async setView(board: Board, card: FileCard, editor: boolean): Promise<void> {
    // A missing `file.editor` counts as false, so asking for the plain file view twice sends
    // nothing the second time.
    if (!card.canEdit || (card.file.editor === true) === editor) return;
    // Unsaved text has to be settled before the view changes; a refusal leaves the editor open and
    // sends no intent.
    if (card.editor && !(await settleUnsaved([card.editor.page]))) return;
    const { canvas, intents } = this.app;
    intents.send(board, { kind: 'setFileView', node: card.id, editor });
    const { h, w } = card.frame;
    // Opening the editor only ever enlarges the card, each side by itself: 500 by 600 becomes 640
    // by 600. Going back to the file keeps the size.
    if (editor && (w < EDITOR.w || h < EDITOR.h)) {
      const frame = { ...card.frame, w: Math.max(w, EDITOR.w), h: Math.max(h, EDITOR.h) };
      intents.send(board, { kind: 'moveNodes', moves: [{ node: card.id, frame }] });
    }
    // The wait above gives time to switch boards or lose the card, so focus is given only if both
    // still stand.
    if (canvas.current === board && canvas.holds(card)) canvas.focusCard(card);
  }

  /** Its path is typed into the terminal, or the chat there takes it. */
  async send(card: FileCard, terminal: TerminalCard): Promise<void> {
    const ref = await this.refFor(card, terminal);
    if (ref) await this.files.toTerminal(terminal, [ref]);
  }

  /** The file where it came from, when that is the terminal's machine; else the engine's copy of it. */
  private async refFor({ file, id, workspaceId }: FileCard, terminal: TerminalCard): Promise<FileRef | null> {
    const isFolder = file.kind === 'folder';
    // A file already on the terminal's machine is named by its original path, without a request to
    // the engine.
    if (file.origin && sameTarget(file.origin.target, terminal.target)) return { ...file.origin, isFolder };
    const reply = await api.request('attachments.locate', { workspace: workspaceId, node: id });
    const { path } = fieldsOf('ok' in reply ? reply.ok : null);
    // The located copy lies on this computer, hence `LOCAL`, even if the terminal runs elsewhere;
    // `toTerminal` receives that target along with the path.
    if (typeof path === 'string') return { target: LOCAL, path, isFolder };
    // An error reply is shown here, so `send` can stop quietly on null.
    if ('err' in reply) this.app.toasts.show(reply.err.msg, 'error');
    return null;
  }
}
