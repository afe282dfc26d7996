// Where the person reads. At the end the view follows the conversation; higher up, what is read stays where it is, also
// when the page takes another size.
import { byId, icon } from '../element.ts';
import { log } from './places.ts';

export const scroller = byId('scroll');
const dock = byId('dock');
const jump = byId('jump');

/** This close to the end counts as being there. */
const NEAR_END = 80;

const reading = {
  end: true,
  /** The entry at the top of the view. */
  anchor: null as Element | null,
  /** How much of it lies above the view, as a share of its height. */
  into: 0,
  /** Where the page itself last put the end. As long as the view stands there, the person has not left it. */
  endedAt: -1,
  /** The question of the agent that the person has moved about in. */
  known: null as Element | null,
};

export function atBottom(): boolean {
  const { scrollHeight, scrollTop, clientHeight } = scroller;
  if (scrollTop === reading.endedAt) return true;
  return scrollHeight - scrollTop - clientHeight < NEAR_END;
}

const viewTop = (): number => scroller.getBoundingClientRect().top;

/** What the agent asks is read from its beginning, also where it has no room as a whole. */
export function scrollToBottom(): void {
  scroller.scrollTop = scroller.scrollHeight;
  const asked = dock.firstElementChild;
  const above = asked && asked !== reading.known ? viewTop() - asked.getBoundingClientRect().top : 0;
  if (above > 0) scroller.scrollTop -= above;
  reading.end = true;
  reading.endedAt = scroller.scrollTop;
  jump.hidden = true;
}

export const showJump = (): void => void (jump.hidden = false);

/** The first entry that reaches below this line of the page. */
export function entryAt(top: number): Element | null {
  const { children } = log;
  let low = 0;
  let high = children.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (children[middle]!.getBoundingClientRect().bottom > top) high = middle;
    else low = middle + 1;
  }
  return children[low] ?? null;
}

export function noteReading(): void {
  if (scroller.scrollTop !== reading.endedAt) {
    reading.endedAt = -1;
    reading.known = dock.firstElementChild;
  }
  reading.end = reading.endedAt >= 0 || atBottom();
  if (reading.end) jump.hidden = true;
  const top = viewTop();
  const anchor = (reading.anchor = entryAt(top));
  if (!anchor) return;
  const box = anchor.getBoundingClientRect();
  reading.into = (top - box.top) / Math.max(1, box.height);
}

function keepReading(): void {
  const { end, anchor, into } = reading;
  if (end) scrollToBottom();
  else if (anchor?.isConnected) {
    const box = anchor.getBoundingClientRect();
    scroller.scrollTop += box.top + into * box.height - viewTop();
  }
}

export function followReading(): void {
  scroller.addEventListener('scroll', noteReading, { passive: true });
  new ResizeObserver(keepReading).observe(scroller); // the page's own size, and the room that the parts below take
  document.fonts.addEventListener('loadingdone', keepReading);
  log.addEventListener('load', () => reading.end && scrollToBottom(), true); // a picture takes its room only now
  jump.append(icon('arrowDown'));
  jump.addEventListener('click', scrollToBottom);
}
