import { el } from '../element.ts';
import { terminalLines } from './terminal-text.ts';

/** A block that shows what a command printed, in the page's colours. */
export function terminalPre(text: string | undefined, className = ''): HTMLPreElement {
  const parts: (string | Node)[] = [];
  let plain = ''; // in one piece, also over many lines
  terminalLines(text).forEach((line, index) => {
    if (index > 0) plain += '\n';
    for (const [piece, look] of line) {
      if (!look) plain += piece;
      else {
        parts.push(plain, el('span', look, piece));
        plain = '';
      }
    }
  });
  const block = el('pre', className);
  block.append(...parts.filter((part) => part !== ''), plain);
  return block;
}
