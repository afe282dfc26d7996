// How files come onto the canvas: picked with the attach tool, dropped, pasted, or dragged out of a tree.

import type { FileRef } from '../../../shared/files.ts';
import type { IntentOf } from '../../../shared/intents.ts';
import type { Point } from '../../../shared/workspace.ts';
import { reasonText } from '../../base/engine-text.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import { native } from '../../base/native.ts';
import { typingNow } from '../../base/typing-watch.ts';
import type { Board } from '../../canvas/board.ts';
import { toWorld } from '../../geometry/camera.ts';
import { fileToBase64 } from '../../uploads/upload-files.ts';
import { engineThere } from '../../workspaces/engine-state.ts';
import type { Parts } from '../parts.ts';
import type { FileServices } from './file-services.ts';

type Files = Pick<IntentOf<'addFiles'>, 'items' | 'paths'>;

export class Attachments {
  private readonly app: Parts<'canvas' | 'engine' | 'toasts'>;
  private readonly files: FileServices;

  constructor(app: Parts<'canvas' | 'engine' | 'toasts'>, files: FileServices) {
    this.app = app;
    this.files = files;
  }

  /** Files of any machine. Those of servers are copied here first; one whose copy failed or was stopped is left out. */
  async addItems(board: Board, refs: readonly FileRef[], at: Point): Promise<void> {
    if (!has('attachments'))
      return this.app.toasts.show(t('Este tipo de cartão ainda não aparece no Kestrun Desktop.'));
    const away = refs.some(({ target }) => target.kind !== 'local');
    const copies = away ? await this.files.bringHere(refs) : null;
    const items = refs.flatMap((ref, index) => {
      const copy = copies?.[index];
      return ref.target.kind === 'local' ? ref : copy ? { ...ref, copy } : [];
    });
    if (items.length > 0) await this.add(board, { items }, at);
  }

  async pick(): Promise<void> {
    const board = this.app.canvas.current;
    const paths = await native().pickAttachments({ title: t('Anexar arquivos'), button: t('Anexar') });
    if (board && paths.length > 0) await this.add(board, { paths }, this.middle(board));
  }

  /** Files and pictures of the clipboard. False when there are none. */
  async paste(): Promise<boolean> {
    const board = this.app.canvas.current;
    if (!board || !has('attachments')) return false;
    const { paths } = await native().canvasClipboard();
    if (paths.length > 0) await this.add(board, { paths }, this.middle(board));
    return paths.length > 0;
  }

  /** `at` is a point of the window. Files without a path here are kept first. */
  async drop(files: readonly File[], at: Point): Promise<void> {
    const board = this.app.canvas.current;
    if (!board) return;
    const point = toWorld(board.cam, at.x, at.y);
    const paths: string[] = [];
    for (const file of files) {
      try {
        const path = (await native().pathForFile(file)) || (await this.keep(file));
        if (path) paths.push(path);
      } catch (error) {
        this.app.toasts.show(t('Não deu para ler o arquivo: %@', reasonText(error)), 'error');
      }
    }
    if (paths.length > 0) await this.add(board, { paths }, point);
  }

  private async keep(file: File): Promise<string | null> {
    return native().savePasted(file.name || t('arquivo'), await fileToBase64(file));
  }

  private middle(board: Board): Point {
    const { left, top, w, h: height } = this.app.canvas.areas.area;
    return toWorld(board.cam, left + w / 2, top + height / 2);
  }

  private async add(board: Board, files: Files, { x, y }: Point): Promise<void> {
    const { canvas, engine, toasts } = this.app;
    if (!engineThere({ ready: () => engine.ready, toast: toasts.show })) return;
    const at = { x: Math.round(x), y: Math.round(y) };
    const outcome = await board.store.intent({ kind: 'addFiles', at, ...files });
    if (outcome.status !== 'ok' || canvas.current !== board) return;
    if (canvas.tabsMode) {
      const card = board.cards.get(outcome.created[0] ?? '');
      if (card && files.paths) canvas.focusCard(card); // items fell on the canvas, before the person went on to the tabs
      return;
    }
    canvas.select(outcome.created);
    if (!typingNow()) canvas.viewport.focus({ preventScroll: true }); // the next key is for them
  }
}
