/*
 * Builds the chip of one tab from a `TabLook` and passes clicks, menu and drag on to the handlers,
 * each time with the card's id. The chip keeps no state and does not redraw itself, so a changed
 * look needs a new chip. Being open is the exception: `tabChip` does not read `look.open`, and
 * `markOpen` sets it on a chip that already stands.
 */
import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { claim, drawn, h, leavesKeyboard, listen } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { hicon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import type { CardStatus } from './host.ts';
import { statusMark } from './status-mark.ts';

/** What a tab shows in the strip: of a split, the card that the person is in. */
export interface TabLook {
  readonly card: string;
  readonly node: Node;
  /** How many cards the tab holds. */
  readonly count: number;
  readonly open: boolean;
  /** A drawing of 15 px. */
  readonly icon: string;
  readonly status: CardStatus | null;
  readonly server: string | null;
}

export interface ChipHandlers {
  activate(card: string): void;
  close(card: string): void;
  menu(card: string, at: { x: number; y: number }): void;
  dragStart(event: DragEvent, card: string): void;
  dragEnd(): void;
}

/**
 * An empty title counts as missing too, because of `||`.
 */
export const titleOf = ({ title }: Node): string => title || t('Sem título');

/** What closing a tab does with its cards. */
export function tabCloseTitle(cards: number, plainShell: boolean): string {
  // The number of cards is asked first, so a split gets the text for several parts even when its
  // shown card is a plain shell.
  if (cards > 1) {
    return withKeys(
      t('Fechar aba (todas as partes): vão para o histórico do workspace; ⌘W fecha só a parte com o teclado'),
    );
  }
  return withKeys(
    plainShell
      ? t('Fechar aba (⌘W): shells não ficam no histórico, ele some')
      : t('Fechar aba (⌘W): vai para o histórico do workspace'),
  );
}

export function markOpen(chip: HTMLElement, open: boolean): void {
  chip.classList.toggle('active', open);
  // Relies on the main button being the chip's first child, as `tabChip` appends it; another
  // element put before it would get the mark instead.
  (chip.firstElementChild as HTMLElement).ariaCurrent = String(open);
}

export function tabChip(look: TabLook, handlers: ChipHandlers): HTMLElement {
  const { card, node, count, server } = look;
  const title = titleOf(node);
  const el = h('div', 'tab-chip');
  el.dataset.test = `tab:${card}`;
  el.draggable = true;
  el.role = 'group';
  el.ariaLabel = title;

  const main = h('button', 'tab-chip-main');
  main.type = 'button';
  main.append(drawn('tab-chip-icon', look.icon), h('span', 'cut', title));
  // Compared with the raw title, not the fallback text, so a card named after its server does not
  // show the same word twice.
  if (server && server !== node.title) main.append(h('span', 'tab-chip-server cut', server));
  // The title already stands for one card, so a tab of three shows "+2".
  if (count > 1) main.append(h('span', 'number', `+${count - 1}`));
  const mark = statusMark(look.status);
  if (mark) main.append(mark);
  main.title = title; // where it is cut
  onClick(main, () => handlers.activate(card));

  const close = h('button', 'tab-chip-close');
  close.type = 'button';
  close.innerHTML = markup(hicon('close', 12, 2));
  tip(close, { title: tabCloseTitle(count, node.terminal?.agent === 'shell') });
  leavesKeyboard(close);
  onClick(close, (event) => {
    // The close button sits beside the main one, not inside it; this keeps the click from
    // listeners on the chip and on what holds it.
    event.stopPropagation();
    handlers.close(card);
  });

  el.append(main, close);
  // the menu gives the keyboard back to what had it: that must not be the tab
  listen(el, 'mousedown', (event) => event.button === 2 && event.preventDefault());
  listen(el, 'contextmenu', (event) => {
    claim(event);
    handlers.menu(card, { x: event.clientX, y: event.clientY });
  });
  // The whole chip is draggable, so a drag may begin on either button, and the handler gets the
  // event to fill its data.
  listen(el, 'dragstart', (event) => handlers.dragStart(event, card));
  listen(el, 'dragend', () => handlers.dragEnd());
  return el;
}
