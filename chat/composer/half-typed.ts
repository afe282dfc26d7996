// A letter that takes several keys, from a dead key or an input method. Whatever is put into the message box before it is whole
// would take its place, together with all that was written before it.
import { input } from './box.ts';

const waiting: (() => void)[] = [];
let halfTyped = false;

function goOn(): void {
  while (!halfTyped && waiting.length > 0) waiting.shift()!();
}

input.addEventListener('compositionstart', () => (halfTyped = true));
input.addEventListener('compositionend', () => {
  halfTyped = false;
  setTimeout(goOn); // the browser still has to put the caret behind the letter
});

/** The call waits until the letter is whole. All such calls keep their order. */
export const whenWhole =
  <A>(call: (arg: A) => void) =>
  (arg: A): void => {
    waiting.push(() => call(arg));
    goOn();
  };
