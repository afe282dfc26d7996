// The loose items of the board: what their tools and their bar change.

import { report } from '../../../shared/report.ts';
import type { Node, Point } from '../../../shared/workspace.ts';
import { has } from '../../base/features.ts';
import { BoardBar, type BoardBarState } from '../../board-items/board-bar.ts';
import { endWriting } from '../../board-items/edit-text.ts';
import type { LineStyle, TextStyle } from '../../board-items/item-look.ts';
import { TextCard } from '../../board-items/text-card.ts';
import type { Board } from '../../canvas/board.ts';
import { BOARD_TOOLS, BoardTools, type DrawnShape } from '../../canvas/gestures/board-tools.ts';
import { byId } from '../../ui/element.ts';
import { whenWhole } from '../../ui/half-typed.ts';
import { typeAhead } from '../../ui/type-ahead.ts';
import { engineThere } from '../../workspaces/engine-state.ts';
import { followBarWidths } from '../fixed-buttons.ts';
import type { Parts } from '../parts.ts';

/**
 * Joins the board tools, which make items, with the bar, which styles them. Both work on the same
 * defaults object: a style picked in the bar is changed there in place, so the next item made
 * takes it. Changes to existing items go to the engine as intents. The bar follows what is chosen
 * only when update is called.
 */
export class BoardItems {
  /** How the next items look, until the window closes. */
  readonly defaults: { text: TextStyle; shape: LineStyle } = {
    text: { font: 'sans', size: 22, bold: false, color: 'black' },
    shape: { color: 'black', background: null, width: 2, fill: 'none', strokeStyle: 'solid' },
  };
  readonly bar: BoardBar;
  readonly tools: BoardTools;
  private readonly app: Parts<'canvas' | 'deleteSelection' | 'engine' | 'intents' | 'toasts' | 'unsaved' | 'unsent'>;

  constructor(app: Parts<'canvas' | 'deleteSelection' | 'engine' | 'intents' | 'toasts' | 'unsaved' | 'unsent'>) {
    this.app = app;
    // The tools get the defaults object itself, not a copy, so they see later changes. That is why
    // the style methods use Object.assign and never replace it.
    this.tools = new BoardTools(app.canvas, {
      defaults: this.defaults,
      addText: (board, at) => void this.addText(board, at).catch(report),
      addShape: (board, shape) => void this.addShape(board, shape).catch(report),
    });
    app.canvas.boardTools = this.tools;
    this.bar = new BoardBar(byId('app'), {
      text: (change) => void this.styleText(change).catch(report),
      shape: (change) => this.styleShapes(change),
      remove: () => app.deleteSelection(),
    });
    followBarWidths(this.bar.el.id);
    app.unsaved.add({
      // The order matters: ending the writing may send a last text, then the stores of all boards,
      // not just the current one, are waited for, and only then is what remains unsent kept.
      async flush() {
        endWriting();
        await Promise.all([...app.canvas.boards.values()].map(({ store }) => store.answered()));
        await app.unsent.keep();
      },
    });
    this.update();
  }

  update(): void {
    this.bar.update(this.state());
  }

  /**
   * The nodes of the selected cards, in the order of the selection. It is empty while a group is
   * selected, and ids without a card on the board are dropped.
   */
  private get chosen(): readonly Node[] {
    const board = this.app.canvas.current;
    if (!board || board.chosen.selectedGroup !== null) return [];
    return [...board.chosen.selection].flatMap((id) => board.cards.get(id)?.node ?? []);
  }

  /** What the bar shows. */
  state(): BoardBarState | null {
    const { canvas } = this.app;
    if (!canvas.current || !has('board')) return null;
    const nodes = this.chosen;
    const [first] = nodes;
    // With nothing chosen the bar shows how the next shape will look, provided a shape tool is in
    // hand; the text tool shows no bar.
    if (!first) {
      const { tool } = canvas;
      const shape = tool !== 'text' && BOARD_TOOLS.includes(tool);
      const open = tool === 'arrow' || tool === 'line';
      return shape ? { kind: 'shape', style: this.defaults.shape, open, next: true } : null;
    }
    // A text gets its bar only when it is chosen alone. Two texts fall through to the drawing test
    // below and give null.
    if (nodes.length === 1 && first.text) {
      const { font, size, bold, color } = first.text;
      return { kind: 'text', style: { font, size, bold, color } };
    }
    if (!first.drawing || !nodes.every((node) => node.drawing)) return null;
    // The bar shows the style of the first drawing, even where the others differ.
    const { color, background, width, fill, strokeStyle } = first.drawing;
    // An arrow and a line together count as open; one drawing of another shape among them makes
    // this false.
    const open = nodes.every(({ drawing }) => drawing!.shape === 'arrow' || drawing!.shape === 'line');
    return { kind: 'shape', style: { color, background, width, fill, strokeStyle }, open, next: false };
  }

  private async styleText(change: Partial<TextStyle>): Promise<void> {
    const board = this.app.canvas.current;
    const card = board?.cards.get(this.chosen[0]?.id ?? '');
    // Without a text card the change is dropped before it touches the defaults, unlike in
    // styleShapes.
    if (!board || !(card instanceof TextCard)) return;
    Object.assign(this.defaults.text, change);
    // A new style can change the room the text needs, so the card gives its size first, and style
    // and frame go out in one intent.
    const size = await card.sizeIn(change);
    const frame = { ...card.frame, ...size };
    this.app.intents.send(board, { kind: 'setText', node: card.id, ...change, frame });
  }

  private styleShapes(change: Partial<LineStyle>): void {
    const board = this.app.canvas.current;
    const nodes = this.chosen.map(({ id }) => id);
    // The defaults change even with nothing chosen, since the bar then styles the next shape.
    Object.assign(this.defaults.shape, change);
    if (board && nodes.length > 0) this.app.intents.send(board, { kind: 'setDrawing', nodes, ...change });
    // With nothing chosen no intent goes out, so the bar must be told here to show the new
    // defaults.
    this.update();
  }

  /** The text is written before it is anything: without one the item goes again. */
  private async addText(board: Board, { x, y }: Point): Promise<void> {
    if (!this.ready) return;
    const style = this.defaults.text;
    const height = Math.round(style.size * 1.3);
    // Centres the frame's height on the clicked point: size 22 gives a height of 29 and a shift of
    // 15, so a click at y 100 puts the top at 85.
    const frame = { x, y: y - Math.round(height / 2), w: 24, h: height };
    // Begun before the request, so that keys pressed while the engine answers are not lost to the
    // new text.
    const typed = typeAhead(this.app.canvas.viewport);
    const outcome = await board.store.intent({ kind: 'addText', frame, text: '', ...style });
    const created = outcome.status === 'ok' ? outcome.created : [];
    await new Promise<void>(whenWhole);
    const text = typed();
    // After a refusal created is empty, the lookup finds no card and the method ends at the next
    // line.
    const card = board.cards.get(created[0] ?? '');
    if (!(card instanceof TextCard)) return;
    // The editor opens only if typed.left is false and the item could be selected on the current
    // board. Otherwise the text is written to the card directly, and when typed.left is true the
    // selection is not touched either.
    if (typed.left || !this.show(board, created)) card.write(text);
    else card.edit(text);
  }

  private async addShape(board: Board, shape: DrawnShape): Promise<void> {
    if (!this.ready) return;
    // The defaults are spread last, so they win over a member of the same name in shape.
    const outcome = await board.store.intent({ kind: 'addShape', ...shape, ...this.defaults.shape });
    this.show(board, outcome.status === 'ok' ? outcome.created : []);
  }

  private show(board: Board, ids: readonly string[]): boolean {
    // The person may have changed boards while the engine answered; the selection there is left
    // alone. False also covers a refused request, which created nothing.
    if (this.app.canvas.current !== board || ids.length === 0) return false;
    this.app.canvas.select(ids);
    return true;
  }

  /**
   * Asked before an item is made; engineThere also gets the toasts, so this getter can do more
   * than read a value.
   */
  private get ready(): boolean {
    const { engine, toasts } = this.app;
    return engineThere({ ready: () => engine.ready, toast: toasts.show });
  }
}
