/*
 * Makes a button that looks like a field and opens a menu. The text and the entries come from
 * callbacks, so the owner keeps the value; the picker reads the text again after each choice, or
 * when render() is called.
 */
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';

export interface LabelPicker {
  readonly el: HTMLButtonElement;
  /** What it shows has changed. */
  render(): void;
}

/** Shows one text, and offers entries that are made when it is pressed. */
export function picker(name: string, label: () => string, entries: () => readonly MenuEntry[]): LabelPicker {
  const el = h('button', 'kest-input picker');
  const text = h('span', 'picker-label');
  el.type = 'button';
  el.name = name;
  el.ariaHasPopup = 'menu';
  el.append(text, drawn('picker-chevron', treeIcon('updown', 10, { stroke: 2.1 })));
  const render = (): void => {
    text.textContent = label();
  };
  // Wraps an entry so that the label is updated and the focus returns after its own action.
  // Separators and entries without an action pass unchanged.
  const after = (entry: MenuEntry): MenuEntry => {
    if (entry === 'separator' || !('run' in entry)) return entry;
    const run = (): void => {
      entry.run();
      render();
      el.focus();
    };
    return { ...entry, run };
  };
  onClick(el, () => {
    // Measured at each press, so the menu fits the button's present place and width.
    const at = el.getBoundingClientRect();
    showMenu(entries().map(after), { at, minWidth: at.width, name });
  });
  render();
  return { el, render };
}
