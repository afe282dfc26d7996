// How files come onto the canvas: picked with the attach tool, dropped, or pasted.

import type { Point } from '../../shared/workspace.ts';
import type { App } from '../app.ts';
import type { FileCard } from '../attachments/file-card.ts';
import type { Board } from '../canvas/board.ts';
import { toWorld } from '../canvas/camera.ts';
import { has } from '../features.ts';
import { t } from '../i18n.ts';
import { native } from '../native.ts';
import type { MenuItem } from '../ui/menu.ts';
import { fileToBase64 } from '../uploads/upload-files.ts';
import { sendFileEntries } from './send-file.ts';
import { engineThere } from './status.ts';

/**
 * Picking, pasting and dropping each gather paths and end in `add`, which places them on a board
 * at a world point. Each takes the board before its first await, so the files go to the workspace
 * that was current when the action began, even if the person switches meanwhile.
 */
export class Attachments {
  private readonly app: App;

  constructor(app: App) {
    this.app = app;
  }

  async pick(): Promise<void> {
    const board = this.app.canvas.current;
    const paths = await native().pickAttachments({ title: t('Anexar arquivos'), button: t('Anexar') });
    if (board) await this.add(board, paths, this.middle(board));
  }

  /** Files and pictures of the clipboard. False when there are none. */
  async paste(): Promise<boolean> {
    const board = this.app.canvas.current;
    if (!board || !has('attachments')) return false;
    const { paths } = await native().canvasClipboard();
    await this.add(board, paths, this.middle(board));
    // True when the clipboard held paths, even if `add` stopped because the engine was not ready.
    return paths.length > 0;
  }

  /** `at` is a point of the window. Files without a path here are kept first. */
  async drop(files: readonly File[], at: Point): Promise<void> {
    const board = this.app.canvas.current;
    if (!board) return;
    // Converted before the files are read: the camera can move during the awaits below, and the
    // drop should land where it was let go.
    const point = toWorld(board.cam, at.x, at.y);
    const paths: string[] = [];
    for (const file of files) {
      try {
        // An empty path leads to `keep`, which hands over the file's bytes and gives a path or
        // null; null skips the file. A failure shows a toast and the loop goes on with the next
        // file.
        const path = (await native().pathForFile(file)) || (await this.keep(file));
        if (path) paths.push(path);
      } catch (error) {
        const reason = error instanceof Error ? error.message : String(error);
        this.app.toasts.show(t('Não deu para ler o arquivo: %@', reason), 'error');
      }
    }
    await this.add(board, paths, point);
  }

  /** The terminals that the card's file can go to. */
  sendEntries(board: Board, card: FileCard): MenuItem[] {
    return sendFileEntries(this.app, board, card);
  }

  private async keep(file: File): Promise<string | null> {
    return native().savePasted(file.name || t('arquivo'), await fileToBase64(file));
  }

  private middle(board: Board): Point {
    // The area is in window coordinates: left 200 and w 1000 give x 700, which the board's camera
    // then turns into a world point.
    const { left, top, w, h: height } = this.app.canvas.area;
    return toWorld(board.cam, left + w / 2, top + height / 2);
  }

  private async add(board: Board, paths: readonly string[], { x, y }: Point): Promise<void> {
    const { canvas, engine, toasts } = this.app;
    if (paths.length === 0 || !engineThere({ ready: () => engine.ready, toast: toasts.show })) return;
    const outcome = await board.store.intent({ kind: 'addFiles', at: { x: Math.round(x), y: Math.round(y) }, paths });
    // The answer can come after a switch of workspace. The new cards are selected only while their
    // own board is still the current one.
    if (outcome.status === 'ok' && canvas.current === board) canvas.select(outcome.created);
  }
}
