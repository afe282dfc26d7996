/*
 * Draws a thinking entry as a row that opens on its text, or as an empty element when there is no
 * text and none is streaming.
 */
import type { ThinkingItem } from '../../src/shared/chat.ts';
import { el } from '../element.ts';
import { fromEngine } from '../markup.ts';
import { t } from '../texts.ts';
import { row } from './row.ts';

export function renderThinking({ id, html, streaming, tokens }: ThinkingItem): HTMLElement {
  const text = (html ?? '').trim();
  if (!text && !streaming) return el('div', 'unseen'); // the agent kept it to itself
  // Passed as a function, so the markup is made only on first opening.
  const thoughts = () => {
    const box = el('div', 'md thoughts');
    box.append(fromEngine(text));
    return box;
  };
  return row(id, 'thinking', {
    icon: 'think',
    label: [streaming ? el('span', 'shimmer', t('Pensando…')) : t('Pensou')],
    meta: tokens ? [t('~{0} tokens', tokens)] : [],
    body: text ? [thoughts] : [],
  });
}
