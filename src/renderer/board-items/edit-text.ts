import { claim, listen } from '../ui/element.ts';

/** Lets the person write in the element until the keyboard leaves it, or Escape. `done` gets the text. */
export function editText(el: HTMLElement, done: (text: string) => void): void {
  el.contentEditable = 'plaintext-only';
  el.spellcheck = false;
  el.classList.add('board-editor');
  const unlisten = listen(el, 'keydown', (event) => {
    event.stopPropagation(); // no key is the canvas's now
    if (event.key !== 'Escape') return;
    claim(event);
    el.blur();
  });
  el.focus({ preventScroll: true });
  getSelection()?.selectAllChildren(el);
  const finish = () => {
    unlisten();
    el.contentEditable = 'inherit';
    el.classList.remove('board-editor');
    done(el.innerText.replace(/\n$/, ''));
  };
  el.addEventListener('blur', finish, { once: true });
}
