/*
 * Lets the person pick an icon and a colour for new cards, through a button that previews both and
 * a panel with all the choices. A pick goes out through the choose callback and changes nothing
 * here by itself; the preview and the marks follow when the owner calls update with the new state.
 * The panel's elements are built when it opens, so the last state is kept to paint them. The owner
 * calls dispose at the end, which closes a panel that is still open.
 */
import { choiceInfo } from '../agents/choices.ts';
import { t } from '../base/i18n.ts';
import { AnchoredPanel } from '../ui/anchored-panel.ts';
import { tintIcon, WORKSPACE_COLOR_NAMES, workspaceColor } from '../ui/colors.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick, section } from '../ui/forms.ts';
import { icon, TERMINAL_ICONS, terminalIcon } from '../ui/icons.ts';
import { colorName, symbolName } from '../ui/look-names.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import type { SheetState } from './state.ts';

/**
 * A symbol without a drawing of its own falls back to the terminal icon, so the button and the
 * panel do not stay blank.
 */
const glyph = (symbol: string, size: number) => markup(icon(terminalIcon(symbol) ?? 'terminal', size));

/** The icon and the colour of the new cards: a button that shows them, and the panel that it opens above itself. */
export class AppearanceChoice {
  readonly el = h('button', 'kest-button secondary small appearance');
  private readonly icon = h('span', 'ico');
  private readonly dot = h('span', 'appearance-dot');
  private readonly panel = new AnchoredPanel();
  private readonly choose: (kind: 'icon' | 'color', name: string) => void;
  /**
   * Both lists are empty until the panel is first drawn, and update then has nothing to mark. Each
   * drawing replaces them with new elements.
   */
  private symbols: readonly HTMLElement[] = [];
  private colors: readonly HTMLElement[] = [];
  private state?: SheetState;

  constructor(choose: (kind: 'icon' | 'color', name: string) => void) {
    this.choose = choose;
    const { el } = this;
    el.type = 'button';
    el.name = 'appearance';
    el.ariaHasPopup = 'dialog';
    tip(el, { title: t('Ícone e cor do cartão') });
    el.append(this.icon, this.dot, drawn('picker-chevron', icon('chevronDown', 12)));
    onClick(el, () => this.toggle());
  }

  update(state: SheetState): void {
    this.state = state;
    // A null icon means that none was picked: the button shows the symbol of the agent, while no
    // icon in the panel is marked as chosen.
    const symbol = state.icon ?? choiceInfo(state.agent).symbol;
    this.icon.innerHTML = glyph(symbol, 16);
    tintIcon(this.icon, state.color);
    this.dot.style.setProperty('--dot', workspaceColor(state.color));
    mark(this.symbols, state.icon);
    mark(this.colors, state.color);
    // Every icon is visited, not just the chosen one, so that the one chosen before loses the
    // colour.
    for (const choice of this.symbols) tintIcon(choice, choice.dataset.value === state.icon ? state.color : null);
  }

  dispose(): void {
    this.panel.close();
  }

  private toggle(): void {
    this.panel.toggle(
      this.el,
      () => this.draw(),
      (el, anchor) => {
        el.style.left = `${anchor.left}px`;
        // Placed by its bottom edge, so the panel grows upwards whatever its height. In a window
        // 900 px high with the button's top at 700, bottom is 900 - 700 + 6 = 206, which leaves a
        // gap of 6 px.
        el.style.bottom = `${window.innerHeight - anchor.top + 6}px`;
      },
    );
  }

  private draw(): HTMLElement {
    const choice = (kind: 'icon' | 'color', name: string, className: string) => {
      const el = h('button', className);
      el.type = 'button';
      el.role = 'radio';
      // The name under which mark and update find this element again; it has to be the same string
      // that the state holds.
      el.dataset.value = name;
      tip(el, { title: kind === 'icon' ? symbolName(name) : colorName(name) });
      onClick(el, () => this.choose(kind, name));
      return el;
    };
    this.symbols = TERMINAL_ICONS.map((symbol) => {
      const el = choice('icon', symbol, 'we-icon');
      el.innerHTML = glyph(symbol, 17);
      return el;
    });
    this.colors = WORKSPACE_COLOR_NAMES.map((name) => {
      const el = choice('color', name, 'swatch');
      el.style.setProperty('--tint', workspaceColor(name));
      return el;
    });
    const group = (className: string, label: string, choices: readonly HTMLElement[]) => {
      const el = h('div', className);
      el.role = 'radiogroup';
      el.ariaLabel = label;
      el.append(...choices);
      return section(label, el);
    };
    const el = h('div', 'button-panel appearance-panel panel');
    el.role = 'dialog';
    el.ariaLabel = t('Ícone e cor do cartão');
    el.append(group('appearance-icons', t('Ícone'), this.symbols), group('swatches', t('Cor'), this.colors));
    // New elements carry no marks. This has to follow the assignment of both lists, because update
    // works on those fields.
    if (this.state) this.update(this.state);
    return el;
  }
}

/**
 * Sets the class for the eye and ariaChecked for screen readers from the same comparison, so they
 * agree. A null value matches no element and clears the whole group.
 */
function mark(choices: readonly HTMLElement[], value: string | null): void {
  for (const el of choices) {
    el.classList.toggle('chosen', el.dataset.value === value);
    el.ariaChecked = String(el.dataset.value === value);
  }
}
