// A window without the desktop's title bar is moved by the strips that the page marks with `app-region: drag`.
import { say } from './link.ts';

const region = (element: Element): string =>
  getComputedStyle(element).getPropertyValue('app-region') ||
  getComputedStyle(element).getPropertyValue('-webkit-app-region');

function isStrip(target: EventTarget | null): boolean {
  for (let element = target as Element | null; element; element = element.parentElement) {
    const value = region(element);
    if (value === 'drag') return true;
    if (value === 'no-drag') return false;
  }
  return false;
}

export function dragStrips(): void {
  /** From the pointer to the window's corner, while a drag goes on. */
  let held: { x: number; y: number } | null = null;
  let next = 0;
  addEventListener('pointerdown', (pointer) => {
    if (pointer.button !== 0 || !isStrip(pointer.target)) return;
    held = { x: window.screenX - pointer.screenX, y: window.screenY - pointer.screenY };
  });
  addEventListener('pointermove', (pointer) => {
    if (!held) return;
    if (!pointer.buttons) held = null;
    else if (!next) {
      next = requestAnimationFrame(() => {
        next = 0;
        if (held) say('move', pointer.screenX + held.x, pointer.screenY + held.y);
      });
    }
  });
  addEventListener('pointerup', () => (held = null));
  addEventListener('dblclick', (click) => {
    if (isStrip(click.target)) say('zoom');
  });
}
