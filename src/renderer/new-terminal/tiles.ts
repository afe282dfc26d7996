/*
 * Draws a set of choices as a radio group and reports which one the person picks. A click or a key
 * only calls `choose`; the mark moves when the owner answers with `set`, so the owner's state
 * decides what looks chosen.
 */
import type { Choice, ChoiceInfo } from '../agents/choices.ts';
import { h, listen } from '../ui/element.ts';
import { markup } from '../ui/markup.ts';
import { tip, type TipText } from '../ui/tip.ts';

/**
 * Both axes move along the same single order, since the tiles may wrap into rows.
 */
const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

/**
 * A radio group drawn as tiles: one stop of the keyboard, the arrows choose. The tiles are no buttons, so Enter on one is
 * still the sheet's own Enter.
 */
export class Tiles {
  readonly el = h('div', 'tiles');
  private readonly tiles = new Map<Choice, HTMLElement>();
  private readonly choose: (choice: Choice) => void;

  constructor(label: string, choices: readonly ChoiceInfo[], choose: (choice: Choice) => void) {
    this.choose = choose;
    this.el.role = 'radiogroup';
    this.el.ariaLabel = label;
    this.el.append(...choices.map((choice) => this.tile(choice)));
    listen(this.el, 'keydown', (event) => this.key(event));
  }

  set(chosen: Choice): void {
    for (const [value, el] of this.tiles) {
      el.classList.toggle('chosen', value === chosen);
      el.ariaChecked = String(value === chosen);
      // Only the chosen tile is reached with Tab. The others can still take focus from `key`.
      el.tabIndex = value === chosen ? 0 : -1;
    }
  }

  tip(choice: Choice, text: TipText): void {
    const el = this.tiles.get(choice);
    if (el) tip(el, text);
  }

  private tile({ value, label, icon }: ChoiceInfo): HTMLElement {
    const el = h('div', 'tile');
    el.role = 'radio';
    el.dataset.value = value;
    el.innerHTML = markup(icon);
    el.append(h('span', 'cut', label));
    listen(el, 'click', () => this.choose(value));
    this.tiles.set(value, el);
    return el;
  }

  private key(event: KeyboardEvent): void {
    const { key, target } = event;
    const values = [...this.tiles.keys()];
    const at = values.findIndex((value) => this.tiles.get(value) === target);
    const step = key === ' ' ? 0 : STEPS[key];
    // Keys from anything but a tile itself, unknown keys and shortcuts with a modifier pass
    // through untouched.
    if (at < 0 || step === undefined || event.altKey || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    // Adding the length keeps the index from going negative: with four tiles, ArrowLeft on the
    // first gives (0 - 1 + 4) % 4 = 3, the last. Space has step 0 and chooses the focused tile.
    const value = values[(at + step + values.length) % values.length]!;
    this.choose(value);
    this.tiles.get(value)!.focus();
  }
}
