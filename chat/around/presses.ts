// A press outside what is open closes it.
import { byId } from '../element.ts';
import { effortPanel } from '../menus/effort.ts';
import { closeMenu } from '../menus/menu.ts';
import { usagePanel } from '../menus/usage.ts';

const menu = byId('menu');

export function installPresses(): void {
  /** A choice may redraw the menu under the pointer. */
  let inMenu = false;
  addEventListener('pointerdown', ({ target }) => (inMenu = menu.contains(target as Node)), true);
  document.addEventListener('click', ({ target }) => {
    const pressed = target as Element;
    if (!inMenu && !menu.contains(pressed) && !pressed.closest('.chip')) closeMenu();
    inMenu = false;
    usagePanel.closeUnlessIn(pressed);
    effortPanel.closeUnlessIn(pressed);
  });
}
