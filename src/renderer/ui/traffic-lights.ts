// The window buttons that a window without a desktop frame draws itself.

import { native } from '../base/native.ts';
import { h, leavesKeyboard, listen } from './element.ts';
import { drawing } from './icons/drawing.ts';
import { markup } from './markup.ts';

type Action = 'close' | 'minimize' | 'zoom';

const BUTTONS: readonly [action: Action, label: string, glyph: string][] = [
  ['close', 'Fechar', '<path d="m4.6 4.6 4.8 4.8M9.4 4.6 4.6 9.4"/>'],
  ['minimize', 'Minimizar', '<path d="M4 7h6"/>'],
  [
    'zoom',
    'Maximizar',
    '<path fill="currentColor" stroke="none" d="M4.3 8.9V4.9c0-.3.3-.6.6-.6h4ZM9.7 5.1v4c0 .3-.3.6-.6.6h-4Z"/>',
  ],
];

const glyph = (body: string) => drawing(body, 14, { stroke: 1.4, grid: 14 });

/** `target` names the window that the buttons act on; `label` translates their names. */
export function trafficLights(
  document: Document,
  target: 'app' | 'settings',
  label: (source: string) => string = (source) => source,
): HTMLElement {
  const group = h('div', 'traffic-lights');
  for (const [action, name, body] of BUTTONS) {
    const button = h('button', `light light-${action}`);
    button.type = 'button';
    button.tabIndex = -1; // as with any window: the Tab key begins in what the window holds
    button.ariaLabel = label(name);
    button.dataset.action = action;
    button.innerHTML = markup(glyph(body));
    listen(button, 'dblclick', (event) => event.stopPropagation());
    listen(button, 'click', (event) => {
      event.stopPropagation();
      native().windowAction(target, action);
    });
    group.append(button);
  }
  leavesKeyboard(group); // else the first blank after coming back would press the button again
  const update = () => group.classList.toggle('inactive', !document.hasFocus());
  const view = document.defaultView!;
  listen(view, 'focus', update);
  listen(view, 'blur', update);
  update();
  return group;
}
