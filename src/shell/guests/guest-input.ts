// The person's mouse and keyboard, and an agent's, as a page takes them for real.
import type { PortalInput } from '../../shared/portal-bridge.ts';
import type { Session } from '../pipe.ts';

const BUTTONS = ['left', 'middle', 'right', 'back', 'forward'] as const;
const CTRL = 2;
const META = 4;

/** Keys that write something other than their name. */
const WRITES: Readonly<Record<string, string>> = { Enter: '\r', Tab: '\t' };

const TYPES = { press: 'mousePressed', release: 'mouseReleased', move: 'mouseMoved' } as const;

export async function dispatchInput(session: Session, input: PortalInput): Promise<void> {
  switch (input.kind) {
    case 'press':
    case 'release':
    case 'move': {
      const { x, y, buttons, clicks: clickCount, mods: modifiers } = input;
      const button = BUTTONS[input.button] ?? 'none';
      await session.send('Input.dispatchMouseEvent', {
        type: TYPES[input.kind],
        ...{ x, y, buttons, clickCount, modifiers, button },
      });
      return;
    }
    case 'wheel': {
      const { x, y, dx: deltaX, dy: deltaY, mods: modifiers } = input;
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
