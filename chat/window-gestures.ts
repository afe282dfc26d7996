// What happens over the page and belongs to the window around it: zooming the canvas, presses, dropped files, and Ctrl+Z as long as
// the card has the keyboard only through its tab.
import { relayTextMenu } from '../src/framed/text-menu.ts';
import { hear, keepPlace, relayPress, relayTab, relayTyping, relayWheel, tell } from '../src/framed/window-link.ts';

/** Pressing these alone is not typing. */
const MODIFIERS = new Set(['Shift', 'Control', 'Alt', 'Meta', 'CapsLock', 'AltGraph', 'OS']);

/** Keys by their place on the keyboard, whatever its layout. */
export function undoKey(key: Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'code'>) {
  if (!(key.ctrlKey || key.metaKey) || key.altKey) return null;
  if (key.code === 'KeyZ') return key.shiftKey ? 'redo' : 'undo';
  return key.code === 'KeyY' && !key.shiftKey ? 'redo' : null;
}

function relayUndo(): void {
  let undoToCanvas = false;
  hear(({ kestUndoToCanvas: on }) => {
    if (typeof on === 'boolean') undoToCanvas = on;
  });
  const keyDown = (key: KeyboardEvent): void => {
    if (!undoToCanvas) return;
    const undo = undoKey(key);
    if (undo) {
      key.preventDefault();
      key.stopImmediatePropagation();
      tell({ kestUndo: undo });
    } else if (!MODIFIERS.has(key.key)) undoToCanvas = false;
  };
  addEventListener('keydown', keyDown, true);
  addEventListener('pointerdown', () => (undoToCanvas = false), true);
}

/** Without this the frame would open a dropped file in place of the page. */
function relayDrops(): void {
  const carriesFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes('Files') === true;
  addEventListener('dragover', (drag) => {
    if (!carriesFiles(drag)) return;
    drag.preventDefault();
    drag.dataTransfer!.dropEffect = 'copy';
  });
  addEventListener('drop', (drop) => {
    if (!carriesFiles(drop)) return;
    drop.preventDefault();
    tell({ kestDrop: { files: [...drop.dataTransfer!.files] } });
  });
}

export function relayToWindow(): void {
  relayUndo();
  keepPlace();
  relayTab();
  relayTyping();
  relayTextMenu();
  relayWheel();
  relayPress();
  relayDrops();
}
