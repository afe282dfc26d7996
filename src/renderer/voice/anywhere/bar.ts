// The small window that shows what the voice hears while it writes into another program. This page opens and fills it.
import type { AnywhereMode } from '../../../shared/voice/anywhere.ts';
import { t } from '../../base/i18n.ts';
import { h, drawn } from '../../ui/element.ts';
import { kestMark } from '../../ui/icons.ts';
import { dressWindow } from '../../ui/second-window.ts';

/** The main process knows the window by this name. */
const FRAME = 'kest-voice';

export class VoiceBar {
  private view: Window | null = null;
  private readonly said = h('span');
  private readonly heard = h('span', 'heard');

  /** Works only while the main process lends the page a gesture. */
  open(mode: AnywhereMode | 'polish', keys: (event: KeyboardEvent) => void, closed: () => void): void {
    const view = window.open('about:blank', FRAME, 'popup');
    if (!view) return;
    this.view = view;
    const { document: other } = view;
    dressWindow(other, 'Kestrun');
    other.body.className = 'voice-bar';
    const text = h('div', 'voice-bar-text');
    text.role = 'status';
    const words = h('div');
    words.append(this.said, this.heard);
    text.append(words);
    const enter = mode === 'polish' ? [] : [hint('↩', mode === 'bar' ? t('insere') : t('envia'))];
    other.body.append(drawn('voice-bar-mark', kestMark(20)), text, ...enter, hint('esc', t('cancela')));
    view.addEventListener('keydown', keys, true);
    view.addEventListener('pagehide', () => {
      if (this.view === view) closed(); // by the person
    });
  }

  /** `heard`: still being said. */
  show(said: string, heard: string): void {
    if (!this.view) return;
    this.said.textContent = said;
    this.heard.textContent = heard;
  }

  close(): void {
    const { view } = this;
    this.view = null;
    view?.close();
  }
}

function hint(key: string, what: string): HTMLElement {
  const el = h('span', 'voice-bar-hint');
  el.append(h('kbd', '', key), what);
  return el;
}
