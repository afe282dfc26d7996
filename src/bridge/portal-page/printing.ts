// What a page prints becomes a file. Many print a receipt in a window of its own and close that at once: a browser keeps it
// until the person has answered its dialog, and here it stays until the file is whole.
import { copyOf } from './document-copy.ts';
import { say } from './say.ts';

/** How many prints have not been answered yet. */
let prints = 0;
let isLeaving = false;
const { close } = window;

/** A PDF is such a file already. */
function keep(): void {
  Object.assign(document.createElement('a'), { href: location.href, download: '' }).click();
}

export function tellPrints(): void {
  const isFrame = window !== window.top; // the browser makes files of whole pages only
  window.print = () => {
    if (document.contentType === 'application/pdf') return keep();
    prints++;
    say({ kind: 'print', ...(isFrame && { frame: { title: document.title, html: copyOf(document) } }) });
  };
  if (isFrame) return;
  window.close = () => {
    if (prints > 0) isLeaving = true;
    else close.call(window);
  };
}

export function printed(): void {
  prints--;
  if (prints === 0 && isLeaving) close.call(window);
}
