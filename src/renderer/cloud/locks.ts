import { drawn, h } from '../ui/element.ts';
import { cloudIcon } from '../ui/icons.ts';

/**
 * Draws the lock that a text begins with: not every computer has a font with such signs. In the text itself it stays, for
 * whoever has it read aloud or copies it.
 */
export function drawLock(el: HTMLElement): void {
  const [, lock, text] = /^(🔒|🔓) (.*)$/su.exec(el.textContent ?? '') ?? [];
  if (!lock) return;
  const sign = drawn('cloud-lock', cloudIcon(lock === '🔓' ? 'lockOpen' : 'lock', 13, { stroke: 2 }));
  sign.append(h('span', '', `${lock} `));
  el.replaceChildren(sign, text!);
}
