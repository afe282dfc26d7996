// `window.kest.inspect`: what the page shows, as plain records. No part of the system calls it, and the window cannot; a
// debugger that is attached to the page does.
import { elements, log } from './conversation/places.ts';
import { byId } from './element.ts';
import { state } from './state.ts';

const texts = (selector: string): string[] =>
  [...document.querySelectorAll<HTMLElement>(selector)].map((one) => one.innerText);

export const inspect = {
  connection: () => state.connection.state,
  text: () => log.innerText,
  counts: () => ({ items: state.items.size, drawn: elements.size, topLevel: log.childElementCount }),
  groups: () => texts('.group-line'),
  earlier: () => ({ before: state.earlier, loading: state.loadingEarlier !== 0 }),
  tool: (id: string) => {
    const row = elements.get(id);
    return row ? { open: row.classList.contains('open'), text: row.innerText } : null;
  },
  find: () => ({
    shown: !byId('find').hidden,
    text: byId<HTMLInputElement>('find-field').value,
    count: byId('find-count').textContent,
  }),
};
