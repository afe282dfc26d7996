// The bottom of the page: the message box and its buttons.
import { byId, icon } from '../element.ts';
import { post } from '../link.ts';
import { takeOver } from '../voice/dictation.ts';
import { pasteFiles } from './attachments.ts';
import { autosize, focusInput, input, saveDraft } from './box.ts';
import { renderSend } from './send-button.ts';
import { send } from './send.ts';
import { updateMenuFromInput } from './word-menus.ts';

const composer = byId('composer');
const clip = byId('attach');

export function installComposer(): void {
  input.addEventListener('input', () => {
    saveDraft();
    autosize();
    renderSend();
    updateMenuFromInput();
  });
  input.addEventListener('paste', pasteFiles);
  addEventListener('resize', autosize);
  composer.addEventListener('submit', (event) => event.preventDefault());
  byId('send').addEventListener('click', () => {
    takeOver('send');
    send();
  });
  clip.append(icon('clip'));
  clip.addEventListener('click', () => post({ type: 'pick' }));
  // whatever is pressed around the box, it has the keyboard
  composer.addEventListener('mousedown', (press) => {
    if (press.target === input) return;
    press.preventDefault();
    input.focus();
  });
  focusInput(); // a busy page hears the window's wish only after the first keys
}
