// The person's mouse and keyboard, and an agent's, as a page takes them for real.
import type { PortalInput } from '../../shared/portal-bridge.ts';
import type { Session } from '../pipe.ts';

const BUTTONS = ['left', 'middle', 'right', 'back', 'forward'] as const;
const CTRL = 2;
const META = 4;

/** Keys that write something other than their name. */
const WRITES: Readonly<Record<string, string>> = { Enter: '\r', Tab: '\t' };

/** A move names the button that is held: without one the page takes it for no drag. */
const held = (buttons: number): (typeof BUTTONS)[number] | 'none' =>
  buttons & 1 ? 'left' : buttons & 4 ? 'middle' : buttons & 2 ? 'right' : 'none';

const TYPES = { press: 'mousePressed', release: 'mouseReleased', move: 'mouseMoved' } as const;

/** `scale`: how much larger than the page its window is, in whose measures the browser takes the mouse. */
export async function dispatchInput(session: Session, input: PortalInput, scale: number): Promise<void> {
  switch (input.kind) {
    case 'press':
    case 'release':
    case 'move': {
      const { buttons, clicks: clickCount, mods: modifiers } = input;
      const [x, y] = [input.x * scale, input.y * scale];
      const button = input.kind === 'move' ? held(buttons) : (BUTTONS[input.button] ?? 'none');
      await session.send('Input.dispatchMouseEvent', {
        type: TYPES[input.kind],
        ...{ x, y, buttons, clickCount, modifiers, button },
      });
      return;
    }
    case 'wheel': {
      const { dx: deltaX, dy: deltaY, mods: modifiers } = input;
      const [x, y] = [input.x * scale, input.y * scale];
      await session.send('Input.dispatchMouseEvent', { type: 'mouseWheel', x, y, deltaX, deltaY, modifiers });
      return;
    }
    case 'keyDown':
    case 'keyUp': {
      const { kind, key, code, keyCode, repeat, mods: modifiers } = input;
      const text = modifiers & (CTRL | META) ? '' : (WRITES[key] ?? ([...key].length === 1 ? key : ''));
      const isDown = kind === 'keyDown';
      await session.send('Input.dispatchKeyEvent', {
        type: isDown ? (text ? 'keyDown' : 'rawKeyDown') : 'keyUp',
        ...{ key, code, modifiers, windowsVirtualKeyCode: keyCode, nativeVirtualKeyCode: keyCode },
        ...(isDown && { autoRepeat: repeat, ...(text && { text }) }),
        ...(isDown && { commands: editing(key, modifiers) }),
      });
      return;
    }
    case 'text':
      await session.send('Input.insertText', { text: input.text });
      return;
    case 'compose': {
      const { length } = input.text;
      await session.send('Input.imeSetComposition', { text: input.text, selectionStart: length, selectionEnd: length });
    }
  }
}

/** The browser maps these only for keys that come from a window. */
function editing(key: string, modifiers: number): string[] {
  if ((modifiers & ~8) !== CTRL) return [];
  const shift = (modifiers & 8) !== 0;
  const name = { a: 'selectAll', z: shift ? 'redo' : 'undo', y: 'redo' }[key.toLowerCase()];
  return name ? [name] : [];
}
