import { isCard, withFolderMates } from '../../shared/folders.ts';
import { has } from '../base/features.ts';
import { msRested, watchTyping } from '../base/typing-watch.ts';
import { PlaceholderCard } from '../cards/placeholder-card.ts';
import { claim } from '../ui/element.ts';
import { isTextTarget, modalOpen, undoKey, undoOwner, undoTarget } from '../ui/undo-owner.ts';
import type { Canvas } from './canvas.ts';
import type { CardTool } from './gestures/card-tools.ts';
import type { DeletionResult } from './host.ts';

const CARD_KEYS: ReadonlyMap<string, CardTool> = new Map([
  ['t', 'terminal'],
  ['n', 'note'],
  ['f', 'fileTree'],
  ['p', 'portal'],
  ['x', 'draw'],
]);

/** Pressing these is not typing. */
const MODIFIER_KEYS = new Set(['Shift', 'Control', 'Alt', 'Meta', 'CapsLock', 'AltGraph', 'OS']);

/** Who has written nothing for so long corrects nothing any more. */
const CORRECTING_MS = 5000;

/** Letters that follow each other faster are words for a card that does not have the keyboard, and no choice of tools. */
const WORD_MS = 500;

/** A shorter press of the Space bar that did not pan is a tap. */
const TAP_MS = 350;

/** Without a text that has the keyboard, the browser would undo in the one that was edited last, wherever it is. */
function keepTexts(event: KeyboardEvent, target: Element | null): void {
  if (!isTextTarget(undoTarget(target))) event.preventDefault();
}

/** The keys that the canvas itself answers. All chords of the window are handled elsewhere. */
export class CanvasKeys {
  /** A drag on the empty canvas pans. */
  spaceDown = false;
  /** Since the last press or choice the person has written something that nothing here takes. */
  private wrote = false;
  private readonly canvas: Canvas;
  private letterAt = -Infinity;
  private spaceTap: { at: number; panned: boolean } | null = null;

  constructor(canvas: Canvas) {
    this.canvas = canvas;
    watchTyping();
  }

  setSpace(on: boolean): void {
    this.spaceDown = on;
    document.body.classList.toggle('space-pan', on);
  }

  /** What is typed next is about something new. */
  startAnew(): void {
    this.wrote = false;
    this.letterAt = -Infinity;
  }

  /** The view is dragged while Space is held: letting go of it is no tap. */
  spacePans(): void {
    if (this.spaceTap) this.spaceTap.panned = true;
  }

  keyDown(event: KeyboardEvent): void {
    const { canvas } = this;
    const target = event.target instanceof Element ? event.target : null;
    const redo = undoKey(event);
    if (canvas.tabsMode) {
      if (redo !== undefined) keepTexts(event, target);
      return;
    }
    const typed = redo === undefined && !MODIFIER_KEYS.has(event.key);
    if (typed && target && canvas.keyboardByTab?.el.contains(target)) canvas.markKeyboardByTab(null);
    if (redo !== undefined) {
      this.undoKeyDown(event, target, redo);
      return;
    }
    if (target && (isTextTarget(undoTarget(target)) || target.closest('input, textarea, select'))) return;
    if (target && target !== document.body && !canvas.viewport.contains(target)) return;
    if (event.code === 'Space' && target?.matches('button:focus-visible')) return; // the key presses it
    if (modalOpen()) return; // a click on a sheet's text leaves the keyboard to the page
    if (this.answer(event)) event.preventDefault();
    else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) this.wrote = true;
  }

  private undoKeyDown(event: KeyboardEvent, target: Element | null, redo: boolean): void {
    const { canvas } = this;
    const { keyboardByTab: card, hooks, viewport } = canvas;
    const facts = undoTarget(target, {
      modalOpen: modalOpen(),
      defaultPrevented: event.defaultPrevented,
      keyboardByTab: card !== null && card.undoByTab && card.el.contains(target),
      outsideCanvas: target !== null && target !== document.body && !viewport.contains(target),
    });
    if (undoOwner(facts) !== 'canvas' || !canvas.current) return keepTexts(event, target);
    event.preventDefault();
    if (redo) hooks.redo?.();
    else hooks.undo?.();
  }

  /** True when the key was the canvas's. */
  private answer(event: KeyboardEvent): boolean {
    const { canvas } = this;
    const { key, code, ctrlKey, metaKey, altKey, shiftKey, repeat } = event;
    const control = ctrlKey || metaKey;
    if (code === 'Space' && !control) {
      if (!repeat && !this.spaceDown) this.spaceTap = { at: performance.now(), panned: false };
      this.setSpace(true);
      return true;
    }
    const board = canvas.current;
    if (!board) return false;
    const { hooks } = canvas;
    const chosen = board.chosen.selection.size > 0;
    if (control && !altKey && !shiftKey) {
      if (code === 'KeyA') {
        canvas.select([...board.cards.keys()]);
        return true;
      }
      if (code === 'KeyC' && chosen && hooks.copyNodes && has('copyNodes')) {
        hooks.copyNodes(board, [...board.chosen.selection]);
        return true;
      }
      if (code === 'KeyV' && hooks.paste) {
        if (!repeat) hooks.paste();
        return true;
      }
    }
    if (!control && !altKey && !chosen && key.length === 1) {
      if (this.isInWord(event)) canvas.setTool('select');
      else if (!shiftKey && this.chooseTool(event)) return true;
    }
    if (key === 'Escape' && canvas.tool !== 'select') {
      this.startAnew();
      canvas.setTool('select');
      return true;
    }
    const corrects = this.wrote && msRested(-Infinity) < CORRECTING_MS;
    const deletes = key === 'Delete' || (key === 'Backspace' && !corrects);
    if (deletes && (chosen || board.chosen.selectedCable !== null)) {
      hooks.deleted(this.deleteSelection());
      return true;
    }
    const enter = key === 'Enter' && !control && !altKey && !shiftKey && !repeat;
    if (enter && canvas.cardDraw.place()) return true;
    const only = board.chosen.selection.size === 1 ? board.cards.get([...board.chosen.selection][0]!) : undefined;
    if (enter && only && isCard(only.node)) {
      canvas.focusCard(only);
      return true;
    }
    if (key === 'Escape') canvas.select([]);
    return false;
  }

  private isInWord({ repeat, timeStamp }: KeyboardEvent): boolean {
    if (repeat) return false;
    const before = this.letterAt;
    this.letterAt = timeStamp;
    return timeStamp - before < WORD_MS;
  }

  private chooseTool(event: KeyboardEvent): boolean {
    const { canvas } = this;
    const key = event.key.toLowerCase();
    const tool = key === 'h' ? 'hand' : key === 'v' ? 'select' : CARD_KEYS.get(key);
    if (!tool || !canvas.toolAvailable(tool)) return canvas.boardTools?.toolKey(event) === true;
    canvas.setTool(tool);
    return true;
  }

  keyUp({ code }: KeyboardEvent): void {
    if (code !== 'Space') return;
    const tap = this.spaceTap;
    const board = this.canvas.current;
    this.spaceTap = null;
    const tapped = this.spaceDown && tap && !tap.panned && performance.now() - tap.at < TAP_MS;
    if (tapped && board?.chosen.selection.size) this.canvas.hooks.quickLook?.(board, [...board.chosen.selection]);
    this.setSpace(false);
  }

  /** Puts the lifted card back, unless the key is for what has the keyboard. */
  escapeLift(event: KeyboardEvent): void {
    const { canvas } = this;
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (key !== 'Escape' || ctrlKey || metaKey || altKey || shiftKey) return;
    if (canvas.focus.liftedId === null || canvas.isLinking || modalOpen()) return;
    if (event.target instanceof Element && event.target.closest('.xterm, input')) return;
    claim(event);
    canvas.focus.putBack();
  }

  deleteSelection(): DeletionResult {
    const { canvas } = this;
    const board = canvas.current;
    if (!board) return { deleted: 0, kept: 0 };
    if (board.chosen.selectedCable !== null) {
      canvas.linking.disconnect(board.chosen.selectedCable);
      return { deleted: 1, kept: 0 };
    }
    const ids = [...board.chosen.selection];
    const known = ids.filter((id) => !(board.cards.get(id) instanceof PlaceholderCard));
    const kept = ids.length - known.length;
    const { view } = board.store;
    const nodes = view.folders ? withFolderMates(view, known) : known;
    if (nodes.length > 0) canvas.hooks.intent(board, { kind: 'deleteNodes', nodes });
    return { deleted: nodes.length, kept };
  }
}
