import { el } from '../element.ts';
import { terminalLines } from './terminal-text.ts';

/** A block that shows what a command printed, in the page's colours. */
export function terminalPre(text: string | undefined, className = ''): HTMLPreElement {
  const block = el('pre', className);
  terminalLines(text).forEach((line, index) => {
    if (index > 0) block.append('\n');
    block.append(...line.map(([piece, look]) => (look ? el('span', look, piece) : piece)));
  });
  return block;
}
