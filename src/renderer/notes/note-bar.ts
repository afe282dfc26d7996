// The formatting bar of a note. It draws what it is told and reports clicks.

import { t } from '../base/i18n.ts';
import { separator } from '../ui/bar-button.ts';
import { h } from '../ui/element.ts';
import { iconButton } from '../ui/forms.ts';
import { icon, moreIcon } from '../ui/icons.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { showMenu, type MenuItem } from '../ui/menu.ts';
import { selectionBar } from '../ui/selection-bar.ts';
import type { TipText } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import { NOTE_COLORS, noteColor } from './colors.ts';
import type { InlineMarker, LineStyle } from './markdown-edits.ts';

/**
 * The bar only disables its buttons at these ends; it does not clamp the sizes it is given.
 */
export const NOTE_SIZE_RANGE = { min: 9, max: 32 } as const;

/**
 * Everything the bar shows comes from here. It is compared as JSON, so a field that JSON leaves
 * out would not cause a new drawing.
 */
export interface NoteBarState {
  /** The one selected note; without it the bar hides. */
  readonly id: string | null;
  readonly color: string;
  readonly fontSize: number;
  readonly lifted: boolean;
  readonly raw: boolean;
  readonly editable: boolean;
  /** Colour and size can be changed. */
  readonly style: boolean;
}

export interface NoteBarHost {
  setColor(id: string, color: string): void;
  setSize(id: string, size: number): void;
  inline(id: string, marker: InlineMarker): void;
  lines(id: string, style: LineStyle): void;
  codeBlock(id: string): void;
  copy(id: string): void;
  focus(id: string): void;
  toggleRaw(id: string): void;
  remove(): void;
}

/**
 * An unknown name gets the yellow swatch, as noteColor falls back to it.
 */
const swatch = (name: string, size = 16) => {
  const { fill, header } = noteColor(name);
  return drawing(`<circle cx="12" cy="12" r="9.5" fill="${fill}" stroke="${header}" stroke-width="3"/>`, size);
};

/** The colours of notes as entries of a menu. */
export const colorEntries = (current: string, choose: (color: string) => void): MenuItem[] =>
  NOTE_COLORS.map(({ name, title }) => ({
    label: t(title),
    icon: swatch(name),
    checked: name === current,
    run: () => choose(name),
  }));

/**
 * Keeps no state of the note but the last one drawn: update builds all buttons anew, and clicks go
 * to the host, whose changes show only once update is called again.
 */
export class NoteBar {
  readonly el: HTMLElement;
  private readonly host: NoteBarHost;
  private readonly inline: boolean;
  /**
   * The last drawn state as JSON. Empty at first, which no state equals, so the first update
   * always draws.
   */
  private key = '';

  /** `inline`: it stands in the head of the note's pane, which has buttons of its own for the rest. */
  constructor(parent: HTMLElement, host: NoteBarHost, inline = false) {
    this.host = host;
    this.inline = inline;
    this.el = selectionBar(parent, 'notebar');
    this.el.ariaLabel = t('Formatar');
    if (!inline) return;
    this.el.className = 'notebar-inline';
    this.el.removeAttribute('id'); // each pane has one
  }

  update(state: NoteBarState): void {
    const key = JSON.stringify(state);
    if (key === this.key) return;
    this.key = key;
    const { id } = state;
    this.el.hidden = id === null;
    if (id === null) return this.el.replaceChildren();
    // Replacing the buttons would lose the keyboard focus, so the name of the focused one is kept
    // and its successor gets the focus. If that one is missing or disabled, nothing is focused.
    const focused = this.el.contains(document.activeElement) && (document.activeElement as HTMLButtonElement).name;
    this.el.replaceChildren(...this.buttons(id, state));
    if (focused) this.el.querySelector<HTMLElement>(`[name="${focused}"]`)?.focus();
  }

  /**
   * The handlers hold the id and the values of this drawing, so they are right only as long as
   * each change leads to a new one.
   */
  private buttons(id: string, { color, fontSize, lifted, raw, editable, style }: NoteBarState): HTMLElement[] {
    const { host } = this;
    const parts: HTMLElement[][] = [];
    if (style) parts.push(this.look(id, color, fontSize));
    if (editable) {
      const inline = (name: string, marker: InlineMarker, title: string) =>
        this.button(name, moreIcon(name, 16, { stroke: 1.8 }), { title }, () => host.inline(id, marker));
      // The icon and the button have different names here: the icon "hash" belongs to the button
      // "heading".
      const lines = (name: string, like: LineStyle, tip: TipText) =>
        this.button(like, moreIcon(name, 16, { stroke: 1.7 }), tip, () => host.lines(id, like));
      parts.push(
        [
          inline('bold', '**', t('Negrito')),
          inline('italic', '*', t('Itálico')),
          inline('strike', '~~', t('Riscado')),
          inline('code', '`', t('Código')),
        ],
        [
          lines('hash', 'heading', { title: t('Título'), line: '#, ##, ###' }),
          lines('checklist', 'checklist', { title: t('Lista de tarefas') }),
          lines('bullets', 'bullet', { title: t('Lista') }),
          this.button('codeBlock', moreIcon('braces', 16, { stroke: 1.7 }), { title: t('Bloco de código') }, () =>
            host.codeBlock(id),
          ),
        ],
      );
    }
    // Copying and the raw view do not depend on editable, so a note that can't be edited still has
    // them.
    const copy = this.button(
      'copy',
      moreIcon('copy', 16, { stroke: 1.7 }),
      { title: t('Copiar o texto da nota') },
      () => host.copy(id),
    );
    // The tip says what a click will do, while ariaPressed says how it is now.
    const rawTip = { title: raw ? t('Mostrar formatado') : t('Mostrar o markdown cru') };
    const source = this.button('markdown', moreIcon('markdown', 17, { stroke: 1.7 }), rawTip, () => host.toggleRaw(id));
    source.ariaPressed = String(raw);
    parts.push([copy, source]);
    if (!this.inline) {
      const focus = this.button('focus', icon('focus', 18, { stroke: 1.55 }), TIPS.focus(), () => host.focus(id));
      focus.ariaPressed = String(lifted);
      const remove = this.button('delete', icon('trash', 17, { stroke: 1.6 }), TIPS.delete(), () => host.remove());
      parts.push([focus], [remove]);
    }
    // A separator goes before each group but the first, so none stands at an end, whichever groups
    // were left out.
    return parts.flatMap((part, index) => (index > 0 ? [separator(), ...part] : part));
  }

  private look(id: string, color: string, size: number): HTMLElement[] {
    const { host } = this;
    const { min, max } = NOTE_SIZE_RANGE;
    const paint = this.button('color', swatch(color, 18), { title: t('Cor da nota') }, (button) => {
      const entries = colorEntries(color, (chosen) => host.setColor(id, chosen));
      showMenu(entries, { at: button.getBoundingClientRect(), name: 'note-color' });
    });
    paint.ariaHasPopup = 'menu';
    // Steps from the size of this drawing, so the next click goes further only after an update
    // with the new size.
    const smaller = this.button('smaller', icon('minus', 14, { stroke: 2 }), { title: t('Diminuir a letra') }, () =>
      host.setSize(id, size - 1),
    );
    const bigger = this.button('bigger', icon('plus', 14, { stroke: 2 }), { title: t('Aumentar a letra') }, () =>
      host.setSize(id, size + 1),
    );
    // A size beyond the range can still come back: at 40 the bigger button is off, and the smaller
    // one asks for 39.
    smaller.disabled = size <= min;
    bigger.disabled = size >= max;
    // Only the shown number is rounded: 14.5 reads as 15, but the bigger button asks for 15.5.
    return [paint, smaller, h('span', 'note-size', String(Math.round(size))), bigger];
  }

  /**
   * The name must be unique within the bar, since update finds the button to focus by it.
   */
  private button(name: string, drawn: string, tip: TipText, run: (el: HTMLButtonElement) => void): HTMLButtonElement {
    return iconButton(drawn, tip, run, name);
  }
}
