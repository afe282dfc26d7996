/*
 * Mouse events on the canvas are sorted by what lies under them: a group's badge, a card, a cable
 * or empty ground. A context menu first settles the selection and then opens through the canvas's
 * hooks, so that the menu acts on what is selected. Double clicks rename a group, put a lifted or
 * docked card back, or toggle a card's standard state. The two renaming methods wait for a sheet
 * and check afterwards that their subject still exists before they send the change.
 */
import { isCard } from '../../shared/folders.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { CardView } from '../cards/card.ts';
import { claim } from '../ui/element.ts';
import { showMenu } from '../ui/menu.ts';
import { askText } from '../ui/sheet.ts';
import { isTextTarget, undoTarget } from '../ui/undo-owner.ts';
import type { Board } from './board.ts';
import type { Canvas } from './canvas.ts';
import { isOn, pointOf } from './gestures/pointer.ts';
import { openTab } from './gestures/tab-drag.ts';

const WITHOUT_MENU = '.card, .group-badge, .panel, .glass, button, input, textarea';

/** What the right button and double clicks do on the canvas, and the sheets that give names. */
export class CanvasMenus {
  private readonly canvas: Canvas;

  constructor(canvas: Canvas) {
    this.canvas = canvas;
  }

  /** The right button on the tab or the foot of the card in use: after its menu the person goes on there. */
  keepKeyboard(event: MouseEvent): void {
    // Preventing the default of the press stops the browser from moving the focus. The card's
    // content is left out, so a press there still works as usual.
    const { current } = this.canvas;
    const card = this.canvas.cardOf(event.target);
    if (event.button !== 2 || !card || card.id !== current?.chosen.activeId) return;
    if (!card.content.contains(event.target as Node)) event.preventDefault();
  }

  contextMenu(event: MouseEvent): void {
    const { canvas } = this;
    const target = event.target as HTMLElement;
    const inScreen = target.closest('.xterm') !== null;
    // A terminal's screen is exempt, because the element that takes its typing is itself a text
    // field.
    if (!inScreen && isTextTarget(undoTarget(target, { readOnly: false }))) return; // the menu of editable text
    event.preventDefault();
    const board = canvas.current;
    if (!board || canvas.tabsMode) return;
    // A menu event that did not come from the right button was made with the keyboard. On a
    // terminal's screen its card is selected first, so that the menu is about the card being typed
    // in.
    const byKey = (target === canvas.viewport || inScreen) && event.button !== 2;
    const typedIn = byKey && inScreen ? canvas.cardOf(target) : null;
    if (typedIn && !board.chosen.selection.has(typedIn.id)) canvas.select([typedIn.id]);
    if (byKey && this.menuOfChosen(board)) return;
    const at = pointOf(event);
    const group = has('groups') && target.closest<HTMLElement>('.group-badge')?.dataset.group;
    const tab = has('folders') ? target.closest<HTMLElement>('.ftab')?.dataset.tab : undefined;
    const card = tab ? openTab(canvas, board, tab) : canvas.cardOf(target);
    // A cable is looked for only where no card was hit, so a card wins over a cable at the same
    // point.
    const cable = has('cables') && !card && canvas.linking.cableAt(at.x, at.y);
    if (group) {
      canvas.selectGroup(group);
      canvas.hooks.groupMenu?.(group, at);
    } else if (card) {
      // The browser's own menu is already suppressed here, so a terminal that keeps the button
      // shows neither menu.
      if (this.keepsRightButton(board, card, event)) return;
      if (board.chosen.selection.has(card.id)) board.chosen.primary = card.id;
      else canvas.select([card.id]);
      canvas.hooks.cardMenu?.(card, at, tab !== undefined);
    } else if (cable) {
      canvas.selectCable(cable);
      const disconnect = { label: t('Desligar'), danger: true, run: () => canvas.linking.disconnect(cable) };
      showMenu([disconnect], { at, name: 'cable' });
    } else if (!target.closest(WITHOUT_MENU)) canvas.hooks.emptyMenu?.(at);
  }

  /** The menu key means what is selected, wherever the pointer is. False when nothing is. */
  private menuOfChosen({ cards, chosen }: Board): boolean {
    // The primary card comes first, then the first selected one, then the active one. A selected
    // group needs such a card too, since the menu opens at its lower left corner.
    const card = cards.get(chosen.primary ?? [...chosen.selection][0] ?? chosen.activeId ?? '');
    if (!card) return false;
    // A tab that is not laid out has width 0 and no useful position, so the whole card stands in
    // for it.
    const { left, bottom } = (card.tab.offsetWidth > 0 ? card.tab : card.el).getBoundingClientRect();
    const at = { x: left, y: bottom };
    if (chosen.selectedGroup) this.canvas.hooks.groupMenu?.(chosen.selectedGroup, at);
    else this.canvas.hooks.cardMenu?.(card, at, false);
    return true;
  }

  /** Programs in a terminal use the right button themselves. */
  private keepsRightButton(board: Board, card: CardView, event: MouseEvent): boolean {
    const terminal = board.asTerminal(card);
    if (!terminal) return false;
    const onScreen = (event.target as Element).closest('.xterm, .shield') !== null;
    // A terminal that shows its chat, and the foot of any terminal, still get the card's menu.
    return !terminal.showsChat && onScreen && !isOn(terminal.labels.foot, event);
  }

  async renameGroup(group: string): Promise<void> {
    const { canvas } = this;
    const board = canvas.current;
    // A function and not a value, because it is asked again after the sheet closes: the group may
    // be gone by then.
    const nameOf = () => board?.store.view.groups[group];
    const old = nameOf();
    if (!board || old === undefined || !has('groups')) return;
    const name = await askText({ title: t('Nome do grupo'), value: old, name: 'group-rename' });
    if (!name || name === old || nameOf() === undefined) return;
    canvas.hooks.intent(board, { kind: 'renameGroup', group, name });
  }

  async rename(card: CardView): Promise<void> {
    const { canvas } = this;
    const board = canvas.current;
    if (!board) return;
    const old = card.node.title;
    const title = await askText({ title: t('Renomear'), value: old, name: 'rename' });
    // Comparing the card itself, and not just its id, also stops the renaming when another card
    // object has taken its place.
    if (!title || title === old || board.cards.get(card.id) !== card) return;
    card.setTitle(title);
    canvas.hooks.intent(board, { kind: 'renameNode', node: card.id, title });
  }

  doubleClick(event: MouseEvent): void {
    const { canvas } = this;
    const target = event.target as HTMLElement;
    const board = canvas.current;
    if (!board || canvas.tabsMode || target.closest('input, .board-editor')) return;
    // The board's tools are asked first; what they take goes no further.
    if (canvas.boardTools?.doubleClick(event)) return;
    const group = target.closest<HTMLElement>('.group-badge')?.dataset.group;
    const mark = target.closest<HTMLElement>('.lift-placeholder');
    const card = canvas.cardOf(target);
    if (group) void this.renameGroup(group);
    else if (mark) {
      // A mark whose id names a card of the board puts that card back; without one, the lifted
      // card goes back.
      const docked = board.cards.get(mark.dataset.id ?? '');
      if (docked) canvas.focus.putBackCard(docked);
      else canvas.focus.putBack();
    } else if (card && (card.tab.contains(target) || this.onFoot(card, event))) canvas.standard.toggle(card.id);
    else return;
    // Reached only when one of the branches acted; elsewhere the double click keeps its usual
    // effect.
    event.preventDefault();
  }

  /** On the foot, but not on one of its buttons. */
  private onFoot(card: CardView, event: MouseEvent): boolean {
    // The foot and its buttons are tested by the pointer's position, not by the event's target.
    const foot = card.el.querySelector('.card-foot');
    if (!foot || !isOn(foot, event)) return false;
    return ![...foot.querySelectorAll('button')].some((button) => isOn(button, event));
  }

  /** With Ctrl a double click anywhere on a card does what one on its tab does. */
  controlDoubleClick(event: MouseEvent): void {
    const { canvas } = this;
    if (!event.ctrlKey || event.button !== 0 || canvas.tabsMode) return;
    const card = canvas.cardOf(event.target);
    if (!card || !isCard(card.node) || (event.target as Element).closest('input')) return;
    claim(event);
    canvas.standard.toggle(card.id);
  }
}
