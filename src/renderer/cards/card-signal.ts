import { reasonText } from '../../shared/alert-reasons.ts';
import { t } from '../base/i18n.ts';

/** What the agent of a card does, or wants. */
export interface CardSignal {
  kind: 'asking' | 'done' | 'working';
  reason: string;
  text: string;
}

export interface SignalLook {
  /** Beside the title; a finished agent shows by the card's edge alone. */
  text: string;
  tip: string;
  tabTip: string;
}

export function signalLook(signal: CardSignal | null): SignalLook {
  if (!signal) return { text: '', tip: '', tabTip: '' };
  if (signal.kind === 'working') {
    return { text: t('trabalhando'), tip: t('Um agente trabalha neste cartão'), tabTip: '' };
  }
  const asking = signal.kind === 'asking';
  const reason = reasonText(signal.reason, t) || (asking ? t('esperando você') : t('Terminou'));
  const tip = signal.text ? `${reason}: ${signal.text}` : reason;
  return { text: asking ? t('esperando você') : '', tip, tabTip: tip };
}

/** Two signals that look the same on a card. What a working agent does shows elsewhere. */
export function sameSignal(one: CardSignal | null, other: CardSignal | null): boolean {
  if (one?.kind !== other?.kind) return false;
  return !one || one.kind === 'working' || (one.reason === other?.reason && one.text === other.text);
}
