import { claim, listen } from '../ui/element.ts';

const CLASS = 'board-editor';

interface Writer {
  writing(text: string): void;
  done(text: string): void;
}

/** Lets the person write in the element until the keyboard leaves it, or Escape. It begins with what they have typed. */
export function editText(el: HTMLElement, typed: string, { writing, done }: Writer): void {
  el.contentEditable = 'plaintext-only';
  el.spellcheck = false;
  el.classList.add(CLASS);
  // Read while it shows: the keyboard also leaves an element that has just been hidden, and then it has no text.
  const read = (): string => el.innerText.replace(/\n$/, '');
  let text = read();
  const unlisten = [
    listen(el, 'input', () => writing((text = read()))),
    listen(el, 'keydown', (event) => {
      event.stopPropagation(); // no key is the canvas's now
      if (event.key !== 'Escape' || event.isComposing) return;
      claim(event);
      el.blur();
    }),
  ];
  el.focus({ preventScroll: true });
  getSelection()?.selectAllChildren(el);
  if (typed) document.execCommand('insertText', false, typed);
  const finish = () => {
    for (const stop of unlisten) stop();
    el.contentEditable = 'inherit';
    el.classList.remove(CLASS);
    done(text);
  };
  el.addEventListener('blur', finish, { once: true });
}

/** As if the person had gone elsewhere. */
export const endWriting = (): void => document.querySelector<HTMLElement>(`.${CLASS}`)?.blur();
