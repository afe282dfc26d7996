/*
 * Turns a card's status into a small `i` element, with classes for its look and a tooltip for its
 * words, or into null without a status.
 */
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { tip } from '../ui/tip.ts';
import type { CardStatus } from './host.ts';

/**
 * `text` is a function so that `t` runs at each drawing, not once at load.
 */
const LOOKS: Readonly<Record<CardStatus, { look: string; text: () => string }>> = {
  asking: { look: 'dot halo waiting', text: () => t('Esperando você') },
  done: { look: 'dot halo running', text: () => t('Terminou') },
  unsaved: { look: 'dot waiting', text: () => t('Não salvo') },
  working: { look: 'spinner', text: () => t('Trabalhando') },
};

/** How a card does, beside its name. */
export function statusMark(status: CardStatus | null): HTMLElement | null {
  if (!status) return null;
  const { look, text } = LOOKS[status];
  const mark = h('i', `status-mark ${status} ${look}`);
  mark.role = 'img';
  tip(mark, { title: text() });
  return mark;
}
