// Items dragged out of a tree: a terminal or its chat takes them; on the canvas, files become cards and folders trees.

import type { FileRef } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import type { Frame, Point } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { CLICK_TREE } from '../canvas/gestures/card-tools.ts';
import { toWorld } from '../geometry/camera.ts';
import { TerminalCard } from '../terminals/card.ts';
import { claim, listen } from '../ui/element.ts';
import { DropMark } from '../uploads/drop-mark.ts';
import { dropRefs } from './refs.ts';
import { DRAG_TYPE } from './tree-drag.ts';

/**
 * Offset in world units, right and down, between the places of items dropped together, so that
 * they do not cover each other.
 */
const STEP = 30;

export interface CanvasDropsHost {
  readonly canvas: Canvas;
  toTerminal(terminal: TerminalCard, refs: readonly FileRef[]): Promise<void>;
  newTree(board: Board, frame: Frame, target: Target, root: string): Promise<unknown>;
  /** Makes cards of files. */
  addFiles(board: Board, refs: readonly FileRef[], at: Point): void;
}

/**
 * While a drag is still moving the browser reveals only the types of its data, not the content, so
 * this check has to do for dragover as well as for the drop.
 */
const carriesItems = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes(DRAG_TYPE) === true;

export class CanvasDrops {
  private readonly host: CanvasDropsHost;
  private readonly mark = new DropMark();

  constructor(host: CanvasDropsHost) {
    this.host = host;
    const { viewport } = host.canvas;
    listen(viewport, 'dragover', (event) => this.over(event));
    // dragleave also fires when the pointer passes from one element to another inside the
    // viewport. The mark goes only when the pointer really left, or it would flicker.
    listen(viewport, 'dragleave', ({ relatedTarget }) => {
      if (!(relatedTarget instanceof Element) || !viewport.contains(relatedTarget)) this.mark.show(null);
    });
    listen(viewport, 'drop', (event) => this.dropped(event));
    // Covers a drag that ends without a drop here, for example one cancelled with Escape.
    listen(window, 'dragend', () => this.mark.show(null));
  }

  /** The terminal under the pointer, null for the canvas, false where nothing can fall. */
  private placeAt({ target }: DragEvent): TerminalCard | null | false {
    const { canvas } = this.host;
    const card = canvas.cardOf(target);
    if (card instanceof TerminalCard) return card;
    return canvas.tabsMode ? false : null;
  }

  private over(event: DragEvent): void {
    if (!carriesItems(event)) return;
    claim(event);
    const place = this.placeAt(event);
    event.dataTransfer!.dropEffect = place === false ? 'none' : 'copy';
    const text = place && place.showsChat ? t('Soltar para anexar ao chat') : t('Soltar para colar o caminho');
    // The canvas (null) and a refused place (false) both come out as null here: only a terminal is
    // marked.
    this.mark.show(place || null, text);
  }

  private dropped(event: DragEvent): void {
    if (!carriesItems(event)) return;
    claim(event);
    this.mark.show(null);
    const { canvas } = this.host;
    // Board, place and point are settled before anything is awaited, so a board switched to in the
    // meantime does not receive the items.
    const board = canvas.current;
    const place = this.placeAt(event);
    if (!board || place === false) return;
    // As a press there would: the next key is for what fell, not for the files that are still chosen in the tree.
    if (!place) canvas.viewport.focus({ preventScroll: true });
    const point = toWorld(board.cam, event.clientX, event.clientY);
    void this.take(board, event.dataTransfer!, place, point).catch(report);
  }

  private async take(board: Board, data: DataTransfer, terminal: TerminalCard | null, at: Point): Promise<void> {
    const { addFiles, newTree, toTerminal } = this.host;
    // Has to be the first thing awaited: the browser lets the dropped data be read only during the
    // drop event itself.
    const refs = await dropRefs(data);
    if (refs.length === 0) return;
    if (terminal) return toTerminal(terminal, refs);
    // The index is the item's place among all that was dropped. Dropped at (100, 200), the item
    // with index 2 lands at (160, 260).
    const spot = (index: number) => ({ x: Math.round(at.x + STEP * index), y: Math.round(at.y + STEP * index) });
    const files = refs.filter(({ isFolder }) => !isFolder);
    // Files go over in one call with a single point, that of the first file. For a folder followed
    // by two files that is index 1, one step away from the folder's tree.
    if (files.length > 0) addFiles(board, files, spot(refs.indexOf(files[0]!)));
    for (const [index, { isFolder, path, target }] of refs.entries()) {
      // One tree after the other, in the order of the drop. If one fails, the loop ends there and
      // the error reaches the report in dropped().
      if (isFolder) await newTree(board, { ...spot(index), ...CLICK_TREE }, target, path);
    }
  }
}
