import { h, listen } from './element.ts';
import { giveKeyboardUp } from './keyboard.ts';

const CLASS = 'typed-ahead';

export interface Ahead {
  /** Ends the wait, and answers what was typed. */
  (): string;
  /** Somebody else has had the keyboard since: the person has gone on there. */
  left: boolean;
  /** Not all of it was typed. */
  pasted: boolean;
  /** Takes out what was typed until now. The person goes on in the field. */
  clear(): string;
}

/** The person types for something that is not there yet. */
export const typesAhead = (): boolean => document.activeElement?.classList.contains(CLASS) === true;

/**
 * A field that nobody sees takes what is typed for something that is not there yet. The answer takes it away, and gives what
 * it took. It also goes as soon as somebody else has the keyboard, so that nobody gives it back to the field. `before` was
 * typed already.
 */
export function typeAhead(parent: HTMLElement, before = ''): Ahead {
  const el = h('textarea', CLASS);
  el.value = before;
  parent.append(el);
  el.focus({ preventScroll: true });
  listen(el, 'keydown', (event) => {
    const { ctrlKey, key, shiftKey } = event;
    if (key === 'Enter' && el.value === '') event.preventDefault(); // it would answer what nobody has seen yet
    if (key !== 'Tab' || ctrlKey || shiftKey) return;
    event.preventDefault(); // it completes a command, and leads nowhere from here
    document.execCommand('insertText', false, '\t');
  });
  listen(el, 'input', ({ inputType }) => (take.pasted ||= inputType === 'insertFromPaste'));
  const stop = listen(el, 'blur', () => {
    if (document.activeElement === el) return; // the whole window has lost it
    take.left = true;
    take();
  });
  const take: Ahead = () => {
    stop(); // to be taken away counts as a loss too
    if (document.activeElement === el) giveKeyboardUp();
    el.remove();
    return el.value;
  };
  take.left = take.pasted = false;
  take.clear = () => {
    const { value } = el;
    el.value = '';
    return value;
  };
  return take;
}

/** For what takes a while to load: the person may go elsewhere meanwhile, and come back. */
export class TypeAhead {
  private text = '';
  private field: Ahead | null = null;

  get isOpen(): boolean {
    return this.field !== null;
  }

  begin(parent: HTMLElement): void {
    if (typesAhead() && parent.contains(document.activeElement)) return; // in the field that is there
    this.text += this.field?.() ?? '';
    this.field = typeAhead(parent);
  }

  /** What was typed elsewhere, and so before. */
  addBefore(text: string): void {
    this.text = text + this.text;
  }

  /** What was typed until now. It changes no field: keys that a busy window has not handled yet belong together. */
  take(): string {
    const text = this.text + (this.field?.clear() ?? '');
    this.text = '';
    return text;
  }

  end(): string {
    const text = this.take();
    this.field?.();
    this.field = null;
    return text;
  }
}
