// What the desktop's frame does for other windows. These have none, so the page itself moves the window, by the strips
// that it marks with `app-region: drag`, and resizes it by its edges.
import { SMALLEST_WINDOW as SMALLEST } from '../shared/page-link.ts';
import { say } from './link.ts';

/** How close to the window's edge a press resizes it. */
const EDGE = 5;

/**
 * Follows the pointer from a press until it is let go, once for each frame drawn. The browser takes whole pixels only, and on a
 * scaled screen the pointer also stands between them. On a busy computer a move may tell a place that counts from where the
 * window was before, so the release says where it ends.
 */
function follow(press: PointerEvent, step: (dx: number, dy: number) => void): void {
  const end = new AbortController();
  let frame = 0;
  const go = ({ screenX, screenY }: PointerEvent): void => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => step(Math.round(screenX - press.screenX), Math.round(screenY - press.screenY)));
  };
  const move = (event: PointerEvent): void => (event.buttons ? go(event) : end.abort());
  const release = (event: PointerEvent): void => {
    if (frame) go(event);
    end.abort();
  };
  const how = { capture: true, signal: end.signal };
  addEventListener('pointermove', move, how);
  addEventListener('pointerup', release, how);
  addEventListener('pointercancel', () => end.abort(), how);
}

/** So far a press on a strip of a maximised window must go before it is a drag. */
const PULL_OFF = 8;

const isFullScreen = (): boolean => matchMedia('(display-mode: fullscreen)').matches;

/** A window that fills the screen is not resized, and comes off it when it is dragged. */
const fillsScreen = (): boolean => outerWidth >= screen.availWidth && outerHeight >= screen.availHeight;

function isStrip(target: EventTarget | null): boolean {
  for (let element = target as Element | null; element; element = element.parentElement) {
    const region = getComputedStyle(element).getPropertyValue('app-region');
    if (region === 'drag') return true;
    if (region === 'no-drag') return false;
  }
  return false;
}

export function moveByStrips(): void {
  addEventListener('pointerdown', (press) => {
    if (press.button !== 0 || !isStrip(press.target) || isFullScreen()) return;
    const { screenX: left, screenY: top } = window;
    if (!fillsScreen()) return follow(press, (dx, dy) => say('place', { left: left + dx, top: top + dy }));
    // Off the screen it has another size, and stays under the pointer where it was taken, in proportion.
    const share = press.clientX / outerWidth;
    let isOff = false;
    follow(press, (dx, dy) => {
      if (!isOff && Math.hypot(dx, dy) > PULL_OFF) {
        isOff = true;
        say('zoom');
      } else if (isOff && !fillsScreen()) {
        say('place', { left: Math.round(press.screenX - share * outerWidth) + dx, top: top + dy });
      }
    });
  });
}

/** A double click on a strip, as on other windows' title bars. */
export function zoomByStrips(): void {
  addEventListener('dblclick', (click) => {
    if (isStrip(click.target)) say('zoom');
  });
}

/** The compass names of the edges under a point, as in "nw"; empty away from them. */
function edgesAt({ clientX, clientY }: PointerEvent): string {
  if (fillsScreen()) return '';
  const vertical = clientY < EDGE ? 'n' : clientY >= innerHeight - EDGE ? 's' : '';
  const horizontal = clientX < EDGE ? 'w' : clientX >= innerWidth - EDGE ? 'e' : '';
  return vertical + horizontal;
}

export function resizeByEdges(): void {
  const cursor = new CSSStyleSheet();
  let shown = '';
  const show = (edges: string): void => {
    if (edges === shown) return;
    shown = edges;
    cursor.replaceSync(edges && `* { cursor: ${edges}-resize !important }`);
    const others = document.adoptedStyleSheets.filter((sheet) => sheet !== cursor);
    document.adoptedStyleSheets = edges ? [...others, cursor] : others;
  };
  addEventListener('pointermove', (move) => move.buttons || show(edgesAt(move)), true);
  document.addEventListener('pointerleave', () => show(''));
  const press = (down: PointerEvent): void => {
    const edges = down.button === 0 ? edgesAt(down) : '';
    if (!edges) return;
    down.preventDefault();
    down.stopImmediatePropagation();
    const { screenX: left, screenY: top, outerWidth: width, outerHeight: height } = window;
    follow(down, (dx, dy) => {
      const next = { left, top, width, height };
      if (edges.includes('e')) next.width = Math.max(SMALLEST.width, width + dx);
      if (edges.includes('s')) next.height = Math.max(SMALLEST.height, height + dy);
      if (edges.includes('w')) next.width = Math.max(SMALLEST.width, width - dx);
      if (edges.includes('n')) next.height = Math.max(SMALLEST.height, height - dy);
      if (edges.includes('w')) next.left = left + width - next.width;
      if (edges.includes('n')) next.top = top + height - next.height;
      say('place', next);
    });
  };
  addEventListener('pointerdown', press, true);
}
