// Words between the fields of the account's sheet.

import { drawn, h } from '../ui/element.ts';
import { cloudIcon } from '../ui/icons.ts';

export const note = (text: string): HTMLElement => h('div', 'kest-note', text);

export function warning(text: string): HTMLElement {
  const el = h('div', 'cloud-warning');
  el.append(drawn('', cloudIcon('warning', 15)), h('span', '', text));
  return el;
}
