// The small window that shows what the voice hears while it writes into another program.
import type { AnywhereMode } from '../../../shared/voice/anywhere.ts';
import { t } from '../../base/i18n.ts';
import { native } from '../../base/native.ts';
import { h, drawn } from '../../ui/element.ts';
import { kestMark } from '../../ui/icons.ts';
import { pictureOf } from '../../ui/picture.ts';
import { dressWindow } from '../../ui/second-window.ts';

/** The main process knows the window by this name. */
const FRAME = 'kest-voice';

type BarMode = AnywhereMode | 'polish';

export interface VoiceBar {
  open(mode: BarMode, keys: (event: KeyboardEvent) => void, closed: () => void): void;
  /** `heard`: still being said. */
  show(said: string, heard: string): void;
  close(): void;
}

class Words {
  readonly el = h('div', 'voice-bar-text');
  private readonly said = h('span');
  private readonly heard = h('span', 'heard');

  constructor() {
    this.el.role = 'status';
    const words = h('div');
    words.append(this.said, this.heard);
    this.el.append(words);
  }

  show(said: string, heard: string): void {
    this.said.textContent = said;
    this.heard.textContent = heard;
  }

  /** Between what stands around them. */
  inBar(mode: BarMode): HTMLElement[] {
    const enter = mode === 'polish' ? [] : [hint('↩', mode === 'bar' ? t('insere') : t('envia'))];
    return [drawn('voice-bar-mark', kestMark(20)), this.el, ...enter, hint('esc', t('cancela'))];
  }
}

/** This page opens and fills it. */
export class WindowBar implements VoiceBar {
  private view: Window | null = null;
  private readonly words = new Words();

  /** Works only while the main process lends the page a gesture. */
  open(mode: BarMode, keys: (event: KeyboardEvent) => void, closed: () => void): void {
    const view = window.open('about:blank', FRAME, 'popup');
    if (!view) return;
    this.view = view;
    const { document: other } = view;
    dressWindow(other, 'Kestrun');
    other.body.className = 'voice-bar';
    other.body.append(...this.words.inBar(mode));
    view.addEventListener('keydown', keys, true);
    view.addEventListener('pagehide', () => {
      if (this.view === view) closed(); // by the person
    });
  }

  show(said: string, heard: string): void {
    if (this.view) this.words.show(said, heard);
  }

  close(): void {
    const { view } = this;
    this.view = null;
    view?.close();
  }
}

/** Where a window of the browser would take the keyboard, the desktop shows a picture of it. */
export class PictureBar implements VoiceBar {
  private readonly el = h('div', 'voice-bar drawn');
  private readonly words = new Words();

  open(mode: BarMode): void {
    this.el.replaceChildren(...this.words.inBar(mode));
    document.body.append(this.el);
    this.show('', '');
  }

  show(said: string, heard: string): void {
    if (!this.el.isConnected) return;
    this.words.show(said, heard);
    native().anywherePicture(pictureOf(this.el));
  }

  close(): void {
    this.el.remove();
  }
}

function hint(key: string, what: string): HTMLElement {
  const el = h('span', 'voice-bar-hint');
  el.append(h('kbd', '', key), what);
  return el;
}
