// A dictation into the message box. Each finished phrase is one step for the box's undo; the phrase still being heard is
// none, and belongs to the person only when they go on by hand.
import { goingOn } from '../../src/shared/voice/phrase.ts';
import { boxChanged, input, typeOver } from '../composer/box.ts';
import { byId, icon } from '../element.ts';
import { post } from '../link.ts';
import { t } from '../texts.ts';
import { LANDING_MS, renderVoice } from './mirror.ts';
import { hidePolishChip } from './polish.ts';
import { voice } from './state.ts';

type MicLook = 'listening' | 'closing' | 'idle';

const button = byId<HTMLButtonElement>('voice');

const LOOKS: { readonly [S in MicLook]: () => string } = {
  listening: () => t('Parar a voz'),
  closing: () => t('Fechando a voz…'),
  idle: () => t('Falar: ditar com a voz'),
};

export function showMicrophone(look: MicLook): void {
  if (button.dataset.look === look) return;
  button.dataset.look = look;
  button.disabled = look === 'closing';
  button.title = button.ariaLabel = LOOKS[look]();
  button.replaceChildren(icon(look === 'listening' ? 'stop' : 'microphone'));
}

/** A phrase as it goes on from what stands before it. */
const pieceAt = (start: number, text: string): string => goingOn(input.value.slice(0, start), text);

/** The phrase being heard changes without a step for undo. */
function putInterim(text: string): void {
  const { start, interim } = voice;
  if (text === interim) return;
  input.setRangeText(text, start, start + interim.length, 'end');
  voice.interim = text;
}

/** As typing would. While the person is in another card it takes no keyboard, and leaves no step for undo. */
function write(from: number, to: number, text: string): void {
  if (document.hasFocus()) typeOver(from, to, text);
  else input.setRangeText(text, from, to, 'preserve');
}

function changed(): void {
  boxChanged();
  renderVoice();
}

export function voiceBegin(): void {
  Object.assign(voice, { on: true, start: input.selectionEnd, interim: '', lastCommit: null });
  hidePolishChip();
  input.focus();
  showMicrophone('listening');
  renderVoice();
}

export function voiceInterim(text: string): void {
  if (!voice.on) return;
  putInterim(pieceAt(voice.start, text));
  changed();
}

export function voiceCommit(text: string): void {
  if (!voice.on && voice.interim === '') voice.start = input.selectionEnd; // stopped meanwhile: it still counts
  const { start, interim } = voice;
  const piece = pieceAt(start, text);
  voice.interim = '';
  write(start, start + interim.length, piece);
  voice.start += piece.length;
  voice.lastCommit = { start, text: piece };
  voice.landing = { start, end: voice.start, at: Date.now() };
  changed();
  setTimeout(renderVoice, LANDING_MS + 50);
}

/** The service knows better what the last phrase was. */
export function voiceReplace({ text }: { text: string }): void {
  const { lastCommit: last, pressed } = voice;
  const { selectionStart: caret, selectionEnd, value } = input;
  if (!last || !value.startsWith(last.text, last.start) || pressed || caret !== selectionEnd) return;
  const piece = pieceAt(last.start, text);
  if (piece === last.text) return;
  const end = last.start + last.text.length;
  write(last.start, end, piece);
  const grown = piece.length - last.text.length;
  if (caret !== end) {
    const back = caret < end ? Math.min(caret, last.start + piece.length) : caret + grown;
    input.setSelectionRange(back, back);
  }
  voice.start += grown;
  voice.lastCommit = { start: last.start, text: piece };
  changed();
}

export function voiceEnd(): void {
  dropHeard();
  showMicrophone('idle');
}

/** How the window sees the microphone. */
export function showVoice({ state }: { state: MicLook }): void {
  if (state === 'idle' && voice.on) keepHeard(); // the window is done, whatever call did not arrive
  showMicrophone(state);
}

/** The phrase being heard becomes the person's own text. */
function keepHeard(): void {
  const { start, interim } = voice;
  if (interim) voice.lastCommit = { start, text: interim };
  voice.start += interim.length;
  voice.interim = '';
  voice.on = false;
  changed();
}

function dropHeard(): void {
  putInterim('');
  voice.on = false;
  changed();
}

/** The person goes on by hand. `how` tells the window what they did. */
export function takeOver(how: 'send' | 'key' | 'cancel'): void {
  if (!voice.on) return;
  if (how === 'cancel') dropHeard();
  else keepHeard();
  post({ type: 'voiceStop', how });
}
