// What a page prints becomes a file. Many print a receipt in a window of its own and close that at once: a browser keeps it
// until the person has answered its dialog, and here it stays until the file is whole.
import { say } from './say.ts';

/** How many prints have not been answered yet. */
let prints = 0;
let isLeaving = false;
const { close } = window;

export function tellPrints(): void {
  if (window !== window.top) return;
  window.print = () => {
    prints++;
    say({ kind: 'print' });
  };
  window.close = () => {
    if (prints > 0) isLeaving = true;
    else close.call(window);
  };
}

export function printed(): void {
  prints--;
  if (prints === 0 && isLeaving) close.call(window);
}
