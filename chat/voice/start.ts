// Dictation into the message box, and polishing what is selected in it. The window has the microphone and the service; the
// page keeps the box right, and tells the window of keys.
import { hear } from '../../src/framed/window-link.ts';
import { SILENT_KEYS } from '../../src/shared/voice/silent-keys.ts';
import { input } from '../composer/box.ts';
import { byId } from '../element.ts';
import { post } from '../link.ts';
import { showMicrophone, takeOver } from './dictation.ts';
import { installMirror, renderVoice } from './mirror.ts';
import { hidePolishChip, installPolish, settlePolish } from './polish.ts';
import { voice } from './state.ts';

/** A key in the message box. Answers whether it ends here. */
export function voiceKey({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (SILENT_KEYS.has(key)) return false;
  settlePolish();
  if (voice.marks && (ctrlKey || metaKey) && key.toLowerCase() === 'z') {
    voice.marks = null;
    setTimeout(renderVoice); // after the undo
  }
  if (!voice.on) return false;
  takeOver(key === 'Escape' ? 'cancel' : key === 'Enter' && !shiftKey ? 'send' : 'key');
  return key === 'Escape';
}

function pressed(): void {
  voice.pressed = true;
  takeOver('key');
  settlePolish();
  if (!voice.landing && !voice.marks) return;
  voice.landing = voice.marks = null; // a selection shows in the box itself
  renderVoice();
}

export function startVoice(): void {
  const button = byId('voice');
  installMirror();
  installPolish();
  showMicrophone('idle');
  button.addEventListener('click', () => post({ type: 'voice' }));
  input.addEventListener('mousedown', pressed);
  addEventListener('mouseup', () => (voice.pressed = false));
  hear(({ kestVoice: on }) => {
    if (typeof on !== 'boolean') return;
    voice.offered = on;
    button.hidden = !on;
    if (!on) hidePolishChip();
  });
}
