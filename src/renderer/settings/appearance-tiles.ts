import type { Appearance } from '../../shared/settings.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';

const NAMES: Readonly<Record<Appearance, () => string>> = {
  system: () => t('Sistema'),
  light: () => t('Claro'),
  dark: () => t('Escuro'),
};

export const appearanceName = (appearance: Appearance): string => NAMES[appearance]();

/** The choice of an appearance, with a small window in the colours of each. */
export class AppearanceTiles {
  readonly el = h('div', 'tiles appearance-tiles');
  private readonly tiles: readonly HTMLButtonElement[];

  constructor(chosen: Appearance, choose: (appearance: Appearance) => void) {
    this.el.role = 'radiogroup';
    this.tiles = (['system', 'light', 'dark'] as const).map((appearance) => {
      const tile = h('button', 'tile');
      tile.type = 'button';
      tile.role = 'radio';
      tile.name = `appearance-${appearance}`;
      tile.dataset.value = appearance;
      tile.append(picture(appearance), appearanceName(appearance));
      onClick(tile, () => choose(appearance));
      return tile;
    });
    this.el.append(...this.tiles);
    this.set(chosen);
  }

  set(chosen: Appearance): void {
    for (const tile of this.tiles) {
      tile.classList.toggle('chosen', tile.dataset.value === chosen);
      tile.ariaChecked = String(tile.dataset.value === chosen);
    }
  }
}

function picture(appearance: Appearance): HTMLElement {
  const el = h('span', 'fp-picture');
  for (const scheme of appearance === 'system' ? ['light', 'dark'] : [appearance]) el.append(smallWindow(scheme));
  return el;
}

/** A sidebar, two lines of text and a button, in the colours of one theme. Two of them share a picture by halves. */
function smallWindow(scheme: string): HTMLElement {
  const el = h('span', 'fp-window');
  el.style.colorScheme = scheme;
  el.append(h('i'), h('b'), h('b'), h('em'));
  return el;
}
