import type { Disposer } from '../../../shared/disposers.ts';
import { nodeOf } from '../../../shared/folders.ts';
import type { Node, Point } from '../../../shared/workspace.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import type { CardView } from '../../cards/card.ts';
import { screenFrame, toWorld } from '../../geometry/camera.ts';
import { claim, listen } from '../../ui/element.ts';
import { hitCable } from '../cables.ts';
import type { Canvas } from '../canvas.ts';
import { decideLink } from './links.ts';
import { followPointer, pointOf, travelled } from './pointer.ts';

// Pulling a cable from one card to another, in one of two ways:
//
//   press the link button, drag to the other card, release
//   click the link button (or Ctrl+Shift+L): the cable follows the pointer until the next press

const CABLE_HIT_PX = 6;
const LINK_CLICK_PX = 8;
/** Where a cable ends that was not started by the pointer: this far right of its card. */
const START_PX = 40;

export class Linking {
  private readonly canvas: Canvas;
  private stopFollowing: Disposer | null = null;

  constructor(canvas: Canvas) {
    this.canvas = canvas;
  }

  /** A cable follows the pointer until the next press. */
  get following(): boolean {
    return this.stopFollowing !== null;
  }

  cancel(): void {
    this.stopFollowing?.();
  }

  /** The cable on screen under a window point. */
  cableAt(x: number, y: number): string | null {
    const board = this.canvas.current;
    return board && hitCable(toWorld(board.cam, x, y), board.drawnCables, CABLE_HIT_PX / board.cam.zoom);
  }

  disconnect(id: string): void {
    const board = this.canvas.current;
    if (!board || !has('cables')) return;
    board.chosen.selectedCable = null;
    this.canvas.hooks.intent(board, { kind: 'disconnect', connections: [id] });
  }

  /** A press on the link button of a card. */
  press(card: CardView, event: PointerEvent): void {
    const { canvas } = this;
    const board = canvas.current;
    if (!board || !has('cables')) return;
    if (!board.chosen.selection.has(card.id)) canvas.select([card.id]);
    const press = pointOf(event);
    let dragged = false;
    this.preview(card, press);
    followPointer(event, {
      move: (moved) => {
        dragged ||= travelled(press, moved) > LINK_CLICK_PX;
        this.preview(card, pointOf(moved));
      },
      end: (released) => {
        const target = this.targetAt(card, pointOf(released));
        this.endPreview();
        if (released.type === 'pointercancel') return;
        if (target) this.connect(card.node, target);
        else if (!dragged) this.start(card, pointOf(released));
      },
    });
  }

  /** The cable follows the pointer: from this card, else from the only selected one. */
  start(given?: CardView, at?: Point): void {
    const { canvas } = this;
    const board = canvas.current;
    if (!board || !has('cables')) return;
    const [only, ...more] = board.chosen.selection;
    const card = given ?? (more.length === 0 ? board.cards.get(only ?? '') : undefined);
    if (!card) {
      canvas.hooks.notice(t('Escolha um cartão para ligar.'));
      return;
    }
    this.cancel();
    const { x, y, w, h } = card.lift?.screen ?? screenFrame(board.cam, card.frame);
    this.preview(card, at ?? { x: x + w + START_PX, y: y + h / 2 });
    const drop = (event: Event) => {
      claim(event);
      this.cancel();
    };
    // A page inside a card keeps its keys to itself, Escape too.
    const framed = document.activeElement instanceof HTMLIFrameElement ? document.activeElement : null;
    if (framed) canvas.viewport.focus({ preventScroll: true });
    const offs = [
      listen(window, 'pointermove', (event) => this.preview(card, pointOf(event)), true),
      listen(
        window,
        'pointerdown',
        (event) => {
          const target = this.targetAt(card, pointOf(event));
          drop(event);
          if (target) this.connect(card.node, target);
        },
        true,
      ),
      listen(window, 'keydown', (event) => event.key === 'Escape' && drop(event), true),
    ];
    this.stopFollowing = () => {
      offs.forEach((off) => off());
      this.stopFollowing = null;
      this.endPreview();
      if (document.activeElement === canvas.viewport) framed?.focus({ preventScroll: true });
    };
  }

  /** What a cable from this card meets there; on a closed tab of a folder it is the card of that tab. */
  private targetAt(source: CardView, { x, y }: Point): Node | undefined {
    const { current: board } = this.canvas;
    const card = this.canvas.cardAtPoint(x, y);
    if (!board || !card || card === source) return undefined;
    const tab = document.elementFromPoint(x, y)?.closest<HTMLElement>('.ftab')?.dataset.tab;
    return nodeOf(board.store.view, tab ?? card.id);
  }

  private connect(from: Node, to: Node): void {
    const board = this.canvas.current;
    if (!board || !has('cables')) return;
    const decision = decideLink(from, to, board.store.view.connections);
    if (decision.ok) {
      const ends = { from: from.id, to: to.id, connectionKind: decision.kind };
      this.canvas.hooks.intent(board, { kind: 'connectNodes', ...ends });
    } else if ('reason' in decision) this.canvas.hooks.notice(decision.reason);
  }

  private preview(source: CardView, at: Point): void {
    const board = this.canvas.current;
    if (!board) return;
    document.body.classList.add('linking');
    const under = this.canvas.cardAtPoint(at.x, at.y);
    const target = under === source ? null : under;
    const before = board.linkPreview?.target ?? null;
    if (before !== (target?.id ?? null)) board.cards.get(before ?? '')?.el.classList.remove('link-target');
    target?.el.classList.add('link-target');
    board.linkPreview = { from: source.id, to: toWorld(board.cam, at.x, at.y), target: target?.id ?? null };
    board.drawCables();
  }

  private endPreview(): void {
    document.body.classList.remove('linking');
    for (const board of this.canvas.boards.values()) {
      if (!board.linkPreview) continue;
      board.cards.get(board.linkPreview.target ?? '')?.el.classList.remove('link-target');
      board.linkPreview = null;
      board.drawCables();
    }
  }
}
