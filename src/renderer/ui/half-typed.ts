// A letter that takes several keys, from a dead key or an input method. What is written beside it before it is whole, or takes
// the keyboard from its field, leaves half of it behind.

const { scheduling } = navigator as unknown as { readonly scheduling: { isInputPending(): boolean } };
const waiting: (() => void)[] = [];
/** The input method has a key, and has not told yet what becomes of it. */
let hasKey = false;
let composes = false;
let running = false;

/** Keys that were pressed while the window was busy go first: one of them may begin a letter. */
const keysWait = (): boolean => document.activeElement !== document.body && scheduling.isInputPending();

function goOn(): void {
  while (!hasKey && !composes && waiting.length > 0) {
    if (keysWait()) return void setTimeout(goOn);
    running = true;
    try {
      waiting.shift()!();
    } finally {
      running = false;
    }
  }
}

function told({ type }: Event): void {
  hasKey = false;
  if (type === 'compositionstart') composes = true;
  if (type === 'compositionend' || type === 'focusout') composes = false; // a field that is taken away tells no other end
  if (waiting.length > 0) setTimeout(goOn); // the browser still has to put the cursor behind the letter
}

document.addEventListener('keydown', ({ key }) => (hasKey = key === 'Process'), true);
for (const type of ['compositionstart', 'compositionend', 'input', 'keyup', 'focusout'])
  document.addEventListener(type, told, true);

/** Runs at once, or as soon as the letter is whole. All such calls keep their order; what one of them calls belongs to it. */
export function whenWhole(run: () => void): void {
  if (running) return run();
  waiting.push(run);
  goOn();
}
