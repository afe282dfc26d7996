import type { Canvas } from '../canvas.ts';
import { DRAG_THRESHOLD, followPointer, pointOf, travelled } from './pointer.ts';

/** Drags the view. `still` runs when the pointer was released where it was pressed. */
export function pan(canvas: Canvas, event: PointerEvent, still?: () => void): void {
  const press = pointOf(event);
  let last = press;
  let moved = false;
  document.body.classList.add('panning');
  followPointer(event, {
    move: (now) => {
      if (!moved && travelled(press, now) < DRAG_THRESHOLD) return;
      moved = true;
      canvas.view.byHand();
      canvas.view.panBy(now.clientX - last.x, now.clientY - last.y);
      last = pointOf(now);
    },
    end: (released) => {
      released.preventDefault(); // else the middle button pastes the selected text into whatever has the keyboard
      document.body.classList.remove('panning');
      if (!moved && released.type === 'pointerup') still?.();
    },
  });
}
