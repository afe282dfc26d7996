/*
 * Builds the small status element that settings rows share: a dot or spinner chosen by kind, then
 * the text, with name and kind kept as data attributes.
 */
import { h } from '../ui/element.ts';

export type StatusKind = 'on' | 'error' | 'waiting' | 'idle' | 'busy';

const DOTS: Readonly<Record<StatusKind, string>> = {
  on: 'dot running',
  error: 'dot failed',
  waiting: 'dot waiting',
  idle: 'dot',
  busy: 'spinner',
};

/** How something stands now. */
export function statusLine(name: string, kind: StatusKind, text: string): HTMLElement {
  const el = h('div', 'settings-status');
  el.dataset.name = name;
  el.dataset.state = kind;
  el.append(h('span', DOTS[kind]), h('span', '', text));
  return el;
}
