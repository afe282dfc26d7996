import { h } from './element.ts';

/** A field that nobody sees takes what is typed for a text that is not there yet. The answer takes it away, and gives what it took. */
export function typeAhead(parent: HTMLElement): () => string {
  const el = h('textarea', 'typed-ahead');
  parent.append(el);
  el.focus({ preventScroll: true });
  return () => {
    el.remove();
    return el.value;
  };
}
