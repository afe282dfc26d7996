// The Tab key goes round the bars of the window and the card in use. The browser would lead on into any other card, however
// far away, where nobody sees what they type: Ctrl+Tab leads from card to card. Escape leads from the bars back to the card.
import { isFramedPage } from '../../shared/addresses.ts';
import { isRecord } from '../../shared/validate.ts';
import { listen } from '../ui/element.ts';
import { installFocusKeys, nextStop } from '../ui/tab-stops.ts';
import { modalOpen } from '../ui/undo-owner.ts';
import { keyboardHome } from './go-on.ts';
import type { Parts } from './parts.ts';

export function watchTabKey(app: Parts<'canvas'>): void {
  const { canvas } = app;
  const isAway = (el: Element, from: Element): boolean => {
    const card = el.closest('.card');
    const used = canvas.current?.cards.get(canvas.current.chosen.activeId ?? '');
    return card !== null && card !== used?.el && !card.contains(from);
  };
  installFocusKeys(window, isAway);
  listen(window, 'message', ({ data, origin, source }) => {
    if (!isFramedPage(origin) || !isRecord(data) || typeof data.kestTab !== 'string') return;
    const frame = [...document.querySelectorAll('iframe')].find((one) => one.contentWindow === source);
    if (frame) nextStop(frame, data.kestTab === 'back', isAway)?.el.focus();
  });
  listen(window, 'keydown', ({ defaultPrevented, isComposing, key, target }) => {
    if (key !== 'Escape' || defaultPrevented || isComposing || modalOpen()) return;
    if (target === document.body || canvas.viewport.contains(target as Element)) return;
    canvas.setTool('select');
    keyboardHome(app);
  });
}
