import { h } from './element.ts';

/** One line of a path. A long one loses its beginning: the end tells paths apart. */
export function pathText(...path: readonly (Node | string)[]): HTMLElement {
  const el = h('span', 'cut path-text');
  const text = h('bdi');
  text.append(...path);
  el.append(text);
  return el;
}
