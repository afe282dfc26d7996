// Escape cancels what is going on in the drawing. When there is nothing left to cancel, the card lets go of the keyboard.
import { post } from './link.ts';
import type { Whiteboard } from './whiteboard.ts';

export function leaveOnEscape(board: Whiteboard): void {
  let idle = false;
  addEventListener('keydown', ({ key }) => (idle = key === 'Escape' && board.isIdle), true);
  const released = ({ key }: KeyboardEvent): void => {
    if (key === 'Escape' && idle && !board.deselect()) post({ type: 'escape' });
  };
  addEventListener('keyup', released, true);
}
