// The bar of the selected texts or shapes, or of the shape that comes next.

import { t } from '../base/i18n.ts';
import { separator } from '../ui/bar-button.ts';
import { h } from '../ui/element.ts';
import { iconButton } from '../ui/forms.ts';
import { boardIcon, icon } from '../ui/icons.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { showMenu, type MenuItem } from '../ui/menu.ts';
import { selectionBar } from '../ui/selection-bar.ts';
import { TIPS } from '../ui/tips.ts';
import { type LineStyle, type TextStyle, ITEM_COLORS, itemColor, itemGround } from './item-look.ts';

/**
 * Has to stay plain data, as update() compares two states by their JSON.
 */
export type BoardBarState =
  | { readonly kind: 'text'; readonly style: TextStyle }
  /** `open`: a line or arrow, which has no ground. `next`: nothing is selected, the next shape gets this style. */
  | { readonly kind: 'shape'; readonly style: LineStyle; readonly open: boolean; readonly next: boolean };

/**
 * Hears what the person chose, as just the fields that change. The bar does not redraw itself
 * after a choice: the new look arrives with the next update().
 */
export interface BoardBarHost {
  text(change: Partial<TextStyle>): void;
  shape(change: Partial<LineStyle>): void;
  remove(): void;
}

/**
 * Needs a title for every name in ITEM_COLORS, because the menus look them up without a fallback.
 */
const COLOR_TITLES: Readonly<Record<string, string>> = {
  black: 'Padrão',
  gray: 'Cinza',
  red: 'Vermelho',
  orange: 'Laranja',
  yellow: 'Amarelo',
  green: 'Verde',
  blue: 'Azul',
  purple: 'Roxo',
};

/**
 * The first entry is the name that goes to the host and into the style, the second the title
 * before translation.
 */
const FONTS = [
  ['sans', 'Sem serifa'],
  ['serif', 'Com serifa'],
  ['mono', 'Monoespaçada'],
] as const;

const WIDTHS = [
  [1, 'Fina'],
  [2, 'Média'],
  [4, 'Grossa'],
  [8, 'Muito grossa'],
] as const;

/**
 * The dashes here are for the menu's icons alone; on the board they are worked out from the
 * stroke's width.
 */
const STROKES = [
  ['solid', 'Contínua', ''],
  ['dashed', 'Tracejada', '5 4'],
  ['dotted', 'Pontilhada', '0 4'],
] as const;

/**
 * Limits and step of the two size buttons, in the pixels that styleText sets.
 */
const SIZE = { min: 10, max: 96, step: 2 } as const;

const dot = (fill: string, stroke = fill, size = 16) =>
  drawing(`<circle cx="12" cy="12" r="8.5" style="fill:${fill};stroke:${stroke}"/>`, size, { stroke: 2 });
const line = (width: number, dashes = '') =>
  drawing(`<path d="M3 12h18" stroke-dasharray="${dashes}"/>`, 16, { stroke: width });

export class BoardBar {
  readonly el: HTMLElement;
  private readonly host: BoardBarHost;
  /**
   * The JSON of the state on show. No state serialises to an empty string, so the first update()
   * gets through, even with null.
   */
  private key = '';

  constructor(parent: HTMLElement, host: BoardBarHost) {
    this.host = host;
    this.el = selectionBar(parent, 'boardbar');
    this.el.ariaLabel = t('Formatar');
  }

  /**
   * Rebuilds the whole bar, but for an equal state leaves it alone, so that the buttons in use are
   * not replaced for nothing. Null hides and empties it.
   */
  update(state: BoardBarState | null): void {
    const key = JSON.stringify(state);
    if (key === this.key) return;
    this.key = key;
    this.el.hidden = state === null;
    if (state === null) return this.el.replaceChildren();
    const parts = state.kind === 'text' ? this.forText(state.style) : this.forShape(state.style, state.open);
    const remove = iconButton(icon('trash', 17, { stroke: 1.6 }), TIPS.delete(), () => this.host.remove(), 'delete');
    // With nothing selected there is nothing to delete, so the bar for the next shape ends without
    // that button.
    this.el.replaceChildren(...parts, ...(state.kind === 'shape' && state.next ? [] : [separator(), remove]));
  }

  private forText({ font, size, bold, color }: TextStyle): HTMLElement[] {
    const { host } = this;
    const fonts = FONTS.map(([name, title]) => ({
      label: t(title),
      checked: name === font,
      run: () => host.text({ font: name }),
    }));
    // Counts from the size at the time of building, so a further step needs an update() first. An
    // odd size still lands on the limit: 95 and 2 more gives 96, not 97.
    const resize = (by: number) => () => host.text({ size: Math.min(SIZE.max, Math.max(SIZE.min, size + by)) });
    const smaller = iconButton(icon('minus', 14, { stroke: 2 }), { title: t('Diminuir a letra') }, resize(-SIZE.step));
    const bigger = iconButton(icon('plus', 14, { stroke: 2 }), { title: t('Aumentar a letra') }, resize(SIZE.step));
    smaller.disabled = size <= SIZE.min;
    bigger.disabled = size >= SIZE.max;
    const strong = iconButton(boardIcon('bold', 16, { stroke: 1.8 }), { title: t('Negrito') }, () =>
      host.text({ bold: !bold }),
    );
    strong.ariaPressed = String(bold);
    return [
      this.colors(t('Cor do texto'), color, (name) => host.text({ color: name })),
      separator(),
      this.menu('font', boardIcon('textformat', 18, { stroke: 1.6 }), t('Fonte'), fonts),
      smaller,
      h('span', 'note-size', String(size)),
      bigger,
      strong,
    ];
  }

  private forShape({ color, background, width, strokeStyle }: LineStyle, open: boolean): HTMLElement[] {
    const { host } = this;
    // Background and fill change together, since a shape is painted only when it has a background
    // and its fill is not 'none'. A colour chosen without 'solid' would stay invisible on a shape
    // that had no ground.
    const grounds: MenuItem[] = [
      {
        label: t('Sem fundo'),
        checked: background === null,
        run: () => host.shape({ background: null, fill: 'none' }),
      },
      ...[...ITEM_COLORS.keys()].map((name) => ({
        label: t(COLOR_TITLES[name]!),
        icon: dot(itemGround(name), itemColor(name)),
        checked: name === background,
        run: () => host.shape({ background: name, fill: 'solid' }),
      })),
    ];
    const widths = WIDTHS.map(([value, title]) => ({
      label: t(title),
      icon: line(value),
      checked: value === width,
      run: () => host.shape({ width: value }),
    }));
    const strokes = STROKES.map(([name, title, dashes]) => ({
      label: t(title),
      icon: line(2, dashes),
      checked: name === strokeStyle,
      run: () => host.shape({ strokeStyle: name }),
    }));
    const ground =
      background === null ? dot('none', 'currentColor', 17) : dot(itemGround(background), 'currentColor', 17);
    // The width button draws its line one thicker than the real width, up to 6 so that it fits the
    // icon: 1 shows as 2, 4 as 5, and 8 as 6. An open line gets no ground menu.
    return [
      this.colors(t('Cor da linha'), color, (name) => host.shape({ color: name })),
      ...(open ? [] : [this.menu('background', ground, t('Fundo'), grounds)]),
      separator(),
      this.menu('width', line(Math.min(6, width + 1)), t('Espessura'), widths),
      this.menu('stroke', line(2, '5 4'), t('Traço'), strokes),
    ];
  }

  private colors(title: string, current: string, choose: (name: string) => void): HTMLElement {
    const entries = [...ITEM_COLORS].map(([name, color]) => ({
      label: t(COLOR_TITLES[name]!),
      icon: dot(color),
      checked: name === current,
      run: () => choose(name),
    }));
    return this.menu('color', dot(itemColor(current)), title, entries);
  }

  /**
   * The button's place is read at the press, not when the bar is built, so the menu opens where
   * the button stands by then.
   */
  private menu(name: string, drawn: string, title: string, entries: readonly MenuItem[]): HTMLElement {
    const open = (button: HTMLElement) => void showMenu(entries, { at: button.getBoundingClientRect(), name });
    const el = iconButton(drawn, { title }, open, name);
    el.ariaHasPopup = 'menu';
    return el;
  }
}
