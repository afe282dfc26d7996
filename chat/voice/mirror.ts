// While dictation or a polish shows something in the message box, a copy of the box draws its text: the phrase being heard
// in grey, a phrase that lands with a sweep of colour, polished words marked.
import { input } from '../composer/box.ts';
import { byId, el } from '../element.ts';
import { post } from '../link.ts';
import { copyBox } from './copy.ts';
import { voice } from './state.ts';

export const LANDING_MS = 650;

const mirror = el('div', 'box-copy');
mirror.id = 'voice-mirror';
mirror.ariaHidden = 'true';
mirror.hidden = true;

const end = el('i');
let reported = '';

interface Part {
  readonly from: number;
  readonly to: number;
  readonly look: 'interim' | 'landing' | 'changed';
}

function parts(now: number): Part[] {
  const { on, start, interim, landing, marks } = voice;
  const found: Part[] = [];
  if (on && interim) found.push({ from: start, to: start + interim.length, look: 'interim' });
  if (landing && now - landing.at < LANDING_MS) found.push({ from: landing.start, to: landing.end, look: 'landing' });
  if (marks && now < marks.until)
    found.push(...marks.ranges.map(([from, to]) => ({ from, to, look: 'changed' as const })));
  return found.toSorted((one, other) => one.from - other.from);
}

export function renderVoice(): void {
  const shown = parts(Date.now());
  mirror.hidden = !voice.on && shown.length === 0;
  input.classList.toggle('mirrored', !mirror.hidden);
  if (mirror.hidden) {
    mirror.replaceChildren();
    return;
  }
  const text = input.value;
  const pieces: (Node | string)[] = [];
  let at = 0;
  for (const { from, to, look } of shown) {
    if (from < at || to <= from) continue;
    pieces.push(text.slice(at, from), el('span', look, text.slice(from, to)));
    if (look === 'interim') pieces.push(end);
    at = to;
  }
  pieces.push(text.slice(at));
  if (voice.on && !pieces.includes(end)) pieces.push(end);
  pieces.push('\u200b'); // an empty last line keeps its height
  mirror.replaceChildren(...pieces);
  copyBox(mirror);
  reportCaret();
}

/** The window's figure points to where the text goes in. */
function reportCaret(): void {
  const box = input.getBoundingClientRect();
  const line = Number.parseFloat(getComputedStyle(input).lineHeight) || 20;
  const mark = end.isConnected ? end.getBoundingClientRect() : null;
  const x = mark?.x ?? box.x;
  const y = mark?.y ?? box.bottom - 22;
  const caret = { x, y, w: 2, h: mark ? mark.height || line : 20, vw: innerWidth };
  const key = JSON.stringify(caret);
  if (key === reported) return;
  reported = key;
  post({ type: 'voiceCaret', ...caret });
}

export function installMirror(): void {
  byId('field').append(mirror);
  const redraw = (): void => {
    if (!mirror.hidden) renderVoice();
  };
  input.addEventListener('input', redraw);
  input.addEventListener('scroll', () => (mirror.scrollTop = input.scrollTop));
  addEventListener('resize', redraw);
}
