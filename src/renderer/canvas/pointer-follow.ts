import type { Disposer } from '../../shared/disposers.ts';
import { listen } from '../ui/element.ts';

export interface PointerFollower {
  move?(event: PointerEvent): void;
  /** The button went up, or the pointer was taken away. */
  end(event: PointerEvent): void;
}

/** Follows the pointer on the whole window, ahead of all other listeners, until it is released or cancelled. */
export function followPointer({ move, end }: PointerFollower): Disposer {
  const stops = [
    listen(window, 'pointermove', (event) => move?.(event), true),
    ...(['pointerup', 'pointercancel'] as const).map((type) =>
      listen(
        window,
        type,
        (event) => {
          stop();
          end(event);
        },
        true,
      ),
    ),
  ];
  const stop = () => stops.forEach((off) => off());
  return stop;
}
