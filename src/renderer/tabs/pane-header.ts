// The bar across the top of a pane: what the card is and how it does at the left, what can be done with it at the right.
// Panes are laid out on every change of anything, so the bar draws only what differs from what it last showed.

import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { claim, drawn, h, leavesKeyboard, listen } from '../ui/element.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { lucide } from '../ui/icons/lucide.ts';
import { TIPS } from '../ui/tips.ts';
import type { CardStatus } from './host.ts';
import { PANE_ORDER, paneButton, paneTip, type PaneItem, type PaneKey } from './pane-button.ts';
import { BUTTON, fitHeader } from './pane-header-fit.ts';
import { statusMark } from './status-mark.ts';

export interface PaneSpec {
  readonly title: string;
  /** A drawing of 14 px, in the colour of the card's state. */
  readonly icon: string;
  /** Where the card works. */
  readonly place: string | null;
  readonly status: CardStatus | null;
  /** Most used first: the last ones give way when the pane is narrow. */
  readonly items: readonly PaneItem[];
  /** The open tab holds more than one pane. */
  readonly split: boolean;
  /** The card takes dictation. */
  readonly voice: boolean;
}

export interface PaneHandlers {
  more(button: HTMLElement): void;
  unsplit(): void;
  closePane(): void;
  menu(at: { x: number; y: number }): void;
  /** Not on a control. */
  dragStart(event: DragEvent): void;
  voice(): void;
}

const CONTROLS = 'button, input, textarea, .notebar-inline';

export class PaneHeader {
  readonly card: string;
  readonly el = h('div', 'pane-header');
  private readonly name = h('span', 'pane-name');
  private readonly actions = h('span', 'pane-actions');
  private readonly more = paneButton(
    cardIcon(CardIcon.more),
    TIPS.more(),
    t('Mais: tudo o que o cartão faz, com os mesmos ícones (e o que não coube na barra)'),
    'pane-more',
  );
  private readonly mic = paneButton(
    drawing(lucide.mic, 15),
    TIPS.dictate(),
    t('Falar: ditar o texto com a voz'),
    'pane-voice',
  );
  private readonly unsplit = paneButton(
    cardIcon(CardIcon.unsplit),
    TIPS.unsplit(),
    t('Separar em aba própria: esta parte sai da divisão e vira uma aba'),
    'pane-unsplit',
  );
  private readonly close = paneButton(
    cardIcon(CardIcon.close, 15),
    TIPS.closePart(),
    withKeys(t('Fechar parte (⌘W): só esta vai para o histórico; as outras ficam')),
    'pane-close',
  );
  private spec: PaneSpec | null = null;
  private nameKey = '';
  private buttonKey = '';
  private fitted = '';
  private readonly buttons = new Map<PaneKey, { el: HTMLElement; width: number }>();

  constructor(card: string, handlers: PaneHandlers) {
    this.card = card;
    const { el, name, actions, mic, more, unsplit, close } = this;
    el.dataset.test = `pane-head:${card}`;
    el.draggable = true;
    mic.classList.add('card-mic');
    el.append(name, h('span', 'pane-room'), actions, mic, more, unsplit, close);
    listen(more, 'click', () => handlers.more(more));
    leavesKeyboard(mic);
    listen(mic, 'click', () => handlers.voice());
    listen(unsplit, 'click', () => handlers.unsplit());
    listen(close, 'click', () => handlers.closePane());
    listen(el, 'dblclick', (event) => event.stopPropagation()); // on the canvas it means something
    listen(el, 'contextmenu', (event) => {
      claim(event);
      handlers.menu({ x: event.clientX, y: event.clientY });
    });
    listen(el, 'dragstart', (event) => {
      const pressed = event.target instanceof Element ? event.target : null;
      if (pressed?.closest(CONTROLS)) event.preventDefault();
      else handlers.dragStart(event);
    });
  }

  update(spec: PaneSpec, width: number): void {
    this.spec = spec;
    const { title, place, status, split, voice } = spec;
    const nameKey = JSON.stringify([title, spec.icon, place, status]);
    if (nameKey !== this.nameKey) {
      this.nameKey = nameKey;
      this.drawName(spec);
    }
    const buttonKey = JSON.stringify([
      split,
      voice,
      ...spec.items.map((item) => [item.key, item.title, item.active, item.count, item.icon.length]),
    ]);
    if (buttonKey !== this.buttonKey) {
      this.buttonKey = buttonKey;
      this.drawButtons(spec.items);
      this.fitted = '';
    }
    this.mic.hidden = !voice || !has('voice');
    const fitted = `${width} ${buttonKey}`;
    if (fitted === this.fitted) return;
    this.fitted = fitted;
    this.fit(spec, width);
  }

  private drawName({ title, icon, place, status }: PaneSpec): void {
    const titleEl = h('span', 'pane-title cut', title);
    titleEl.title = title; // where it is cut
    const words = h('span', 'pane-words');
    words.append(titleEl);
    if (place !== null) {
      const placeEl = h('span', 'pane-place cut', place);
      placeEl.title = place;
      words.append(placeEl);
    }
    const mark = statusMark(status);
    this.name.replaceChildren(drawn('pane-icon', icon), words, ...(mark ? [mark] : []));
  }

  /** Reads the layout, once for each new drawing, when something is wider than a plain button. */
  private drawButtons(items: readonly PaneItem[]): void {
    const made = new Map(items.map((item) => [item.key, item.element ?? this.button(item)]));
    this.actions.hidden = false;
    this.actions.replaceChildren(...PANE_ORDER.flatMap((key) => made.get(key) ?? []));
    this.buttons.clear();
    for (const { key, count, element } of items) {
      const el = made.get(key)!;
      el.hidden = false;
      const width = count || element ? el.getBoundingClientRect().width || BUTTON : BUTTON;
      this.buttons.set(key, { el, width });
    }
  }

  private button(item: PaneItem): HTMLButtonElement {
    const { key, count } = item;
    const el = paneButton(item.icon, paneTip(item), item.title, `pane-${key}`);
    el.classList.toggle('active', item.active === true);
    if (count) el.append(h('span', 'pane-count', String(count)));
    // an item that looks the same may do something else by now
    listen(el, 'click', () => this.spec?.items.find((now) => now.key === key)?.run?.(el));
    return el;
  }

  private fit({ items, split, voice }: PaneSpec, width: number): void {
    const buttons = items.map(({ key }) => this.buttons.get(key)!);
    const room = { width, buttons: buttons.map((button) => button.width), split, voice };
    const { shown, unsplit } = fitHeader(room);
    buttons.forEach(({ el }, index) => (el.hidden = index >= shown));
    this.actions.hidden = shown === 0;
    this.unsplit.hidden = !unsplit;
    this.close.hidden = !split;
  }
}
