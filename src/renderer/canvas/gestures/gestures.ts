/*
 * Sorts presses on the canvas by button, by what was hit and by the state of the board, and hands
 * each to the gesture that carries it out, such as panning, choosing, dragging or resizing.
 * pointerDown parts the middle button, the empty canvas and the cards; cardDown passes what it
 * does not settle to bodyOrTabDown, which selects and drags. A primary press also leaves its time
 * and the selection it found, which click and pageMessage use afterwards.
 */
import type { CardView } from '../../cards/card.ts';
import type { Direction } from '../../geometry/resize.ts';
import { pressedInPage } from '../../ui/dismiss.ts';
import { claim } from '../../ui/element.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';
import { awayPress, pressContent } from './away-press.ts';
import { chooseCards } from './choose-cards.ts';
import { CardDrag } from './drag.ts';
import { pan } from './pan.ts';
import { followPointer, isOn } from './pointer.ts';
import { resizeCard } from './resize-card.ts';
import { clickOnRelease, pressThrough } from './shields.ts';
import { dragTab } from './tab-drag.ts';

// Every press on the canvas comes here before the cards' elements see it. The order of the rules matters: the first one
// that knows the press decides. A claimed press goes no further; any other reaches what was pressed.

const MIDDLE = 1;

export class Gestures {
  private readonly canvas: Canvas;
  /** The selection when the button last went down: a double click means that one, not what its first click left. */
  private pressSelection: { ids: readonly string[]; time: number } | null = null;

  /**
   * Event time of the last primary press that got past the early exits of pointerDown.
   */
  private pressedAt = 0;

  constructor(canvas: Canvas) {
    this.canvas = canvas;
  }

  click({ detail }: MouseEvent): void {
    // The second click of a double click has detail 2 and is skipped, so the selection from before
    // the first click stays noted.
    if (detail === 1 && this.pressSelection) this.canvas.standard.clickSelection = this.pressSelection;
  }

  /** Who has pressed elsewhere since is no longer in that page. */
  pageMessage(event: MessageEvent): void {
    // A message without a press time counts as Infinity and passes. One whose press is older than
    // the last press here is stopped before later listeners get it.
    if ((pressedInPage(event) ?? Infinity) < this.pressedAt) event.stopImmediatePropagation();
  }

  pointerDown(event: PointerEvent): void {
    const { canvas } = this;
    const board = canvas.current;
    const target = event.target as Element;
    if (!board || canvas.tabsMode) return;
    if (event.button === MIDDLE) {
      this.middleDown(board, event);
      return;
    }
    canvas.keys.startAnew();
    if (event.button === 0) canvas.markKeyboardByTab(null);
    // These parts handle their own presses, so nothing is claimed and the noted selection stays as
    // it was.
    if (event.button !== 0 || target.closest('input, .board-editor, .window-drag')) return;
    this.pressedAt = event.timeStamp;
    // Copied before any rule below can change the selection.
    this.pressSelection = { ids: [...board.chosen.selection], time: performance.now() };
    const badge = target.closest<HTMLElement>('.group-badge');
    if (target.closest('.lift-veil')) {
      claim(event);
      canvas.focus.putBack();
    } else if (badge) {
      this.take(event);
      this.dragGroup(board, badge.dataset.group ?? '', event);
    } else {
      const card = canvas.cardOf(target);
      if (card) this.cardDown(board, card, event);
      else this.emptyDown(board, event);
    }
  }

  /** Claims the press for the canvas, which takes the keyboard. */
  private take(event: Event): void {
    claim(event);
    this.canvas.viewport.focus({ preventScroll: true });
  }

  /** A still click with the middle button pastes into a terminal, where the platform knows that. */
  private middleDown(board: Board, event: PointerEvent): void {
    const card = this.canvas.cardOf(event.target);
    // Leaves before preventDefault, so a middle press on a lifted or docked card stays with its
    // content.
    if (card && board.away.isAway(card.id)) return;
    event.preventDefault();
    const terminal = card && board.asTerminal(card);
    const inScreen =
      terminal &&
      !terminal.showsChat &&
      terminal.body.contains(event.target as Element) &&
      !isOn(terminal.labels.foot, event);
    // The assertion holds because paste is handed on only when inScreen is true, which needs a
    // terminal.
    const paste = () => this.canvas.hooks.pastePrimary?.(terminal!);
    pan(this.canvas, event, inScreen && document.body.dataset.platform === 'linux' ? paste : undefined);
  }

  private emptyDown(board: Board, event: PointerEvent): void {
    const { canvas } = this;
    event.preventDefault();
    canvas.viewport.focus({ preventScroll: true });
    // Tested before the tools, so holding Space pans whichever tool is chosen.
    if (canvas.keys.spaceDown || canvas.tool === 'hand') {
      canvas.keys.spacePans();
      pan(canvas, event);
      return;
    }
    // Each of the two takes the press only when a tool of its own kind is chosen. Cables and the
    // selection rectangle come after both.
    if (canvas.cardDraw.emptyDown(event) || canvas.boardTools?.emptyDown(event)) return;
    // With Shift a cable under the pointer is passed over, so that the rectangle can add to the
    // selection from there.
    const cable = event.shiftKey ? null : canvas.linking.cableAt(event.clientX, event.clientY);
    if (cable) canvas.selectCable(cable);
    else chooseCards(canvas, board, event);
  }

  private cardDown(board: Board, card: CardView, event: PointerEvent): void {
    const { canvas } = this;
    const target = event.target as HTMLElement;
    if (target.closest('.card-mic')) return; // who stops a dictation there goes on where they are
    board.onTouch?.(card.id);
    if (target.closest('.ftab-new')) {
      claim(event);
      this.selectUnlessSelected(board, card);
      canvas.hooks.newTabMenu?.(card, target.closest('.ftab-new')!.getBoundingClientRect());
      return;
    }
    const tab = target.closest<HTMLElement>('.ftab');
    if (tab?.dataset.tab) {
      this.take(event);
      dragTab(canvas, board, card, tab, tab.dataset.tab, event);
      return;
    }
    // Claimed here so that a press on the close button does not go on to raise or drag the card.
    if (target.closest('.card-close')) {
      claim(event);
      this.selectUnlessSelected(board, card);
      return;
    }
    // The rules above hold for lifted and docked cards too; those below are for cards that stand
    // on the canvas.
    if (board.away.isAway(card.id)) {
      awayPress(canvas, board, card, event);
      return;
    }
    if (!event.shiftKey) canvas.raise(board, card);
    if (canvas.boardTools?.cardDown(card, target, event)) return;
    // With Shift the press passes on even where the content would own it, so that the card can be
    // added to the selection or taken out.
    if (!event.shiftKey && card.ownsPointer(target)) {
      pressContent(canvas, board, card);
      return;
    }
    const direction = target.closest<HTMLElement>('.rz')?.dataset.dir as Direction | undefined;
    if (direction) {
      // Has to be read before take, which moves the focus to the viewport. The callback given to
      // resizeCard can then hand the keyboard back to the field that had it.
      const writing = card.el.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
      this.take(event);
      this.selectUnlessSelected(board, card);
      resizeCard(canvas, board, card, direction, event, () => writing?.focus({ preventScroll: true }));
      return;
    }
    this.bodyOrTabDown(board, card, event);
  }

  private bodyOrTabDown(board: Board, card: CardView, event: PointerEvent): void {
    const { canvas } = this;
    const target = event.target as Element;
    const terminal = board.asTerminal(card);
    if (terminal && target.closest('.term-overlay') && !target.closest('.to-button')) {
      claim(event);
      canvas.focusCard(card);
      return;
    }
    // The foot of a terminal counts as part of its tab: a press there selects and drags, even
    // where the shield covers it.
    const onFoot = terminal !== null && isOn(terminal.labels.foot, event);
    const onShield = !event.shiftKey && target.closest('.shield') !== null; // with Shift it is chosen, not used
    if (onShield && board.kindOf(card) === 'draw') {
      this.take(event);
      this.drawingDown(board, card, event);
      return;
    }
    // The first press on a shielded card already uses what lies beneath: a terminal screen gets it
    // through pressThrough, other content through clickOnRelease unless it is under a .pt-shield.
    // The default action is left alone for a terminal screen only.
    if (onShield && !onFoot) {
      event.stopPropagation();
      if (!terminal || terminal.showsChat) event.preventDefault();
      canvas.focusCard(card);
      if (terminal && !terminal.showsChat) pressThrough(card, event);
      else if (!target.closest('.pt-shield')) clickOnRelease(canvas, card, event);
      return;
    }
    const onTab = onFoot || card.tab.contains(target) || target.closest('.moves-card, .shield') !== null;
    // A press on the body of the active card stays unclaimed, so its content receives it.
    if (!onTab && board.chosen.activeId === card.id) return;
    this.take(event);
    // Noted before select changes the answer; the branches below and the collapse on a still click
    // depend on it.
    const wasSelected = board.chosen.selection.has(card.id);
    if (event.shiftKey && wasSelected) {
      const rest = [...board.chosen.selection].filter((id) => id !== card.id);
      // Taking out the primary card hands that role to the first one left, or to none. From A, B,
      // C with B primary, removing B leaves A and C with A primary.
      canvas.select(rest, board.chosen.primary === card.id ? (rest[0] ?? null) : board.chosen.primary);
      return;
    }
    if (event.shiftKey) canvas.select([...board.chosen.selection, card.id], card.id);
    else if (wasSelected) board.chosen.primary = card.id;
    else canvas.select([card.id]);
    canvas.enterByTab(board, card, !(event.shiftKey || event.ctrlKey || event.metaKey));
    this.dragCards(board, card, event, !event.shiftKey && wasSelected);
  }

  private dragCards(board: Board, card: CardView, event: PointerEvent, collapseOnClick: boolean): void {
    // Decided after the selection has been updated, so a newly chosen card moves alone or, with
    // Shift, along with those it joined.
    const ids = board.chosen.selection.has(card.id) ? [...board.chosen.selection] : [card.id];
    new CardDrag(this.canvas, board, ids, event, card, { collapseOnClick, intoFolders: true, copies: true });
  }

  private dragGroup(board: Board, group: string, event: PointerEvent): void {
    const ids = board.groupOnCanvas(group);
    if (ids.length === 0) return;
    this.canvas.selectGroup(group);
    // With no grabbed card and no options, the group cannot be dropped on tabs or copied, and a
    // still click leaves it selected.
    new CardDrag(this.canvas, board, ids, event, null, {});
  }

  /** The first press on a drawing selects or moves it; the next ones draw. */
  private drawingDown(board: Board, card: CardView, event: PointerEvent): void {
    this.canvas.focus.putBack(false);
    this.canvas.use(board, card.id);
    card.el.classList.add('shield-holding');
    // Follows the same pointer as the CardDrag below but on its own, so the class goes at release
    // whether or not the card was moved.
    followPointer(event, { end: () => card.el.classList.remove('shield-holding') });
    new CardDrag(this.canvas, board, [card.id], event, card, { intoFolders: true, copies: true });
  }

  private selectUnlessSelected(board: Board, card: CardView): void {
    // A press on one of several selected cards keeps them all selected.
    if (!board.chosen.selection.has(card.id)) this.canvas.select([card.id]);
  }
}
