// The mouse wheel does in the drawing what the person chose for the canvas. Two fingers on a touchpad always move it, which
// the whiteboard does by itself.
import type { Whiteboard } from './whiteboard.ts';

const NOTCH = 120;
const STEP = 1.12;

export class MouseWheel {
  zooms = true;

  constructor(board: Whiteboard) {
    const turned = (event: WheelEvent): void => {
      const { clientX, clientY, ctrlKey, deltaX, deltaY, metaKey, shiftKey, target } = event;
      const notches = (event as WheelEvent & { wheelDeltaY?: number }).wheelDeltaY ?? 0;
      const isMouse = deltaX === 0 && notches !== 0 && notches % NOTCH === 0;
      if (!this.zooms || !isMouse || ctrlKey || metaKey || shiftKey || !(target instanceof HTMLCanvasElement)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      board.zoomAt(clientX, clientY, STEP ** -Math.sign(deltaY));
    };
    addEventListener('wheel', turned, { capture: true, passive: false });
  }
}
