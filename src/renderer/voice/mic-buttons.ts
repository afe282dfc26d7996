// Shows on the microphones of cards, panes and chat pages which of them the voice listens to.
import { t } from '../base/i18n.ts';
import type { ChatView } from '../chat/view.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import type { MicState } from './controller.ts';

const LOOKS: { readonly [S in MicState]: () => string } = {
  listening: () => t('Parar a voz'),
  closing: () => t('Fechando a voz…'),
  none: () => t('Falar: ditar o texto com a voz'),
};

/** On every board, also of hidden workspaces. */
export function showMics(stateOf: (node: string) => MicState): void {
  for (const el of document.querySelectorAll<HTMLElement>('.card-mic')) {
    const state = stateOf(el.closest<HTMLElement>('.card')?.dataset.id ?? '');
    if (el.dataset.voice === state) continue;
    el.dataset.voice = state;
    el.classList.toggle('listening', state === 'listening');
    el.classList.toggle('closing', state === 'closing');
    const look = LOOKS[state]();
    if (el.dataset.tip) tip(el, state === 'none' ? TIPS.dictate() : { title: look }, look);
    else el.title = el.ariaLabel = look;
  }
}

/** The microphone of a chat's page, which is told only when its state changes. */
export class ChatMic {
  private view: ChatView | null = null;
  private state: MicState = 'none';

  show(view: ChatView | null, state: MicState): void {
    const next = state === 'none' ? null : view;
    if (next !== this.view) this.view?.call('voice', { state: 'idle' });
    if (next && (next !== this.view || state !== this.state)) next.call('voice', { state });
    this.view = next;
    this.state = state;
  }
}
