import { Disposers, type Disposer } from '../../../shared/disposers.ts';
import type { Point } from '../../../shared/workspace.ts';
import { listen } from '../../ui/element.ts';

/** Window pixels from the press until it is a drag. */
export const DRAG_THRESHOLD = 3;

export const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY });

export const travelled = (press: Point, { clientX, clientY }: MouseEvent): number =>
  Math.hypot(clientX - press.x, clientY - press.y);

/** Whether the pointer is on the element, whatever lies over it there. */
export function isOn(el: Element, { clientX: x, clientY: y }: MouseEvent): boolean {
  const { left, right, top, bottom, width } = el.getBoundingClientRect();
  return width > 0 && x >= left && x <= right && y >= top && y <= bottom;
}

export interface PointerFollower {
  move?(event: PointerEvent): void;
  /** The button went up, or the pointer was taken away. */
  end(event: PointerEvent): void;
}

type PointerEventName = 'pointermove' | 'pointerup' | 'pointercancel' | 'lostpointercapture';

/**
 * Follows the pressing pointer over the whole window, ahead of all other listeners, until it is released or cancelled. The
 * pressed element captures it: a page inside a card would keep to itself what happens over it, the release too.
 */
export function followPointer({ pointerId, target }: PointerEvent, { move, end }: PointerFollower): Disposer {
  const owned = new Disposers();
  const on = (type: PointerEventName, run: (event: PointerEvent) => void) => {
    owned.add(listen(window, type, (event) => event.pointerId === pointerId && run(event), true));
  };
  const release = (event: PointerEvent) => {
    owned.dispose();
    end(event);
  };
  on('pointermove', (event) => {
    if (event.buttons === 0)
      release(new PointerEvent('pointercancel', event)); // released where nobody saw it
    else move?.(event);
  });
  on('pointerup', release);
  on('pointercancel', release);
  const { documentElement: page } = document;
  on('lostpointercapture', () => page.setPointerCapture(pointerId)); // what was pressed has gone
  (target instanceof Element && target.isConnected ? target : page).setPointerCapture(pointerId);
  return () => owned.dispose();
}
