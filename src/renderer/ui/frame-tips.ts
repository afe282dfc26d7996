// A framed page may be smaller than a hint. Over its control lies an unseen stand-in, which hears of the mouse in its place.
import { parseFrame } from '../../shared/frame.ts';
import { h, placeAt } from './element.ts';
import { hearFrames } from './hear-frames.ts';

export function installFrameTips(): void {
  let standIn = h('div');
  hearFrames('kestHint', (hint, inWindow) => {
    standIn.dispatchEvent(new PointerEvent('pointerout', { bubbles: true }));
    standIn.remove();
    if (!hint) return;
    standIn = h('div', 'kest-tip-place');
    const { dataset } = standIn;
    dataset.tip = String(hint.tip);
    dataset.tipLine = String(hint.tipLine);
    if (hint.isRow === true) dataset.tipBeside = '';
    placeAt(standIn, inWindow(parseFrame(hint.control)));
    document.body.append(standIn);
    const { x, y } = inWindow(parseFrame(hint.mouse));
    const at = { clientX: x, clientY: y, screenX: x, screenY: y };
    for (const type of ['pointerover', 'pointermove']) {
      standIn.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerType: 'mouse', ...at }));
    }
  });
}
