import { isFramedPage } from '../../shared/addresses.ts';
import type { Disposer } from '../../shared/disposers.ts';
import type { Frame } from '../../shared/frame.ts';
import { type Fields, isRecord } from '../../shared/validate.ts';
import { listen } from './element.ts';

/** Hears what framed pages say under a name. `inWindow` finds a place of the page: the canvas draws it at its own zoom. */
export function hearFrames(
  name: string,
  run: (said: Fields | null, inWindow: (place: Frame) => Frame) => void,
): Disposer {
  return listen(window, 'message', ({ data, origin, source }) => {
    if (!isFramedPage(origin) || !isRecord(data) || data[name] === undefined) return;
    const frame = [...document.querySelectorAll('iframe')].find(({ contentWindow }) => contentWindow === source);
    if (!frame) return;
    const { left, top, width } = frame.getBoundingClientRect();
    const scale = width / Math.max(1, frame.offsetWidth);
    run(isRecord(data[name]) ? data[name] : null, ({ x, y, w, h }) => {
      return { x: left + x * scale, y: top + y * scale, w: w * scale, h: h * scale };
    });
  });
}
