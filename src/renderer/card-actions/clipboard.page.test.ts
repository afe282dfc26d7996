import { afterEach, expect, test } from 'vitest';
import type { Canvas } from '../canvas/canvas.ts';
import { allNotes, type NoteCard } from '../notes/card.ts';
import { Clipboard } from './clipboard.ts';

// Who gives the text to copy, and who takes the pasted one, by what has the keyboard.

interface Scene {
  /** What has the keyboard; none: the canvas. */
  focused?: string;
  /** The terminal's emulator has the keyboard, or the card is only the active one. */
  terminal?: 'keyboard' | 'active';
}

/** The person comes to the workspace that they were on the way to. */
let arrive: (() => void) | undefined;

function clipboardIn({ focused, terminal }: Scene) {
  document.body.innerHTML = `<div id="viewport" tabindex="-1"></div>${focused ?? ''}`;
  const el = document.body.lastElementChild as HTMLInputElement;
  el.focus();
  if (el.type === 'text' || el.type === 'password') el.setSelectionRange(1, 3);
  const clipboard = { text: 'NOVO', copied: '', takenBy: '' };
  const card = {
    id: 'one',
    showsChat: false,
    keyboardInside: terminal === 'keyboard',
    copySelection: () => 'do terminal',
  };
  const chosen = { activeId: terminal ? 'one' : null, selection: new Set(['one', 'two']) };
  const board = { chosen, terminals: [card] };
  const viewport = document.getElementById('viewport');
  const there = { viewport, current: board, cardOf: () => null, whenThere: (run: () => void) => (arrive = run) };
  const canvas = there as unknown as Canvas;
  const writeClipboard = (text: string) => void (clipboard.copied = text);
  Object.assign(window, { kestNative: { writeClipboard, readClipboard: async () => clipboard.text } });
  const copies = {
    copy: async (_: unknown, ids: readonly string[]) => ((clipboard.copied = `cartões ${ids.join(' ')}`), true),
    paste: async () => false,
  };
  return {
    routes: new Clipboard(canvas, copies, {
      intoTerminal: async () => void (clipboard.takenBy = 'terminal'),
      files: async () => void (clipboard.takenBy = 'canvas'),
    }),
    clipboard,
    el,
  };
}

afterEach(() => {
  document.body.replaceChildren();
  arrive = undefined;
});

const copies: [what: string, scene: Scene, copied: string][] = [
  ["a field's selection", { focused: '<input type="text" value="abcd">' }, 'bc'],
  ['a field before a terminal', { focused: '<input type="text" value="abcd">', terminal: 'active' }, 'bc'],
  ['nothing of a password', { focused: '<input type="password" value="abcd">' }, ''],
  ['nothing of a field without a text selection', { focused: '<input type="checkbox">' }, ''],
  ["the terminal's selection", { terminal: 'keyboard' }, 'do terminal'],
  ['the selected cards, with the keyboard on the canvas', {}, 'cartões one two'],
  ['no cards from a button', { focused: '<button>x</button>' }, ''],
];

for (const [what, scene, copied] of copies) {
  test(`copying takes ${what}`, async () => {
    const { routes, clipboard } = clipboardIn(scene);
    await routes.copy();
    expect(clipboard.copied).toBe(copied);
  });
}

const pastes: [what: string, scene: Scene, value: string | undefined, takenBy: string][] = [
  ["replaces a field's selection", { focused: '<input type="text" value="abcd">' }, 'aNOVOd', ''],
  ['leaves a read-only field alone', { focused: '<input type="text" value="abcd" readonly>' }, 'abcd', ''],
  ['leaves a number alone', { focused: '<input type="number" value="7">' }, '7', ''],
  ['reaches the terminal with the keyboard', { terminal: 'keyboard' }, undefined, 'terminal'],
  ['puts files on the canvas, whatever card is active there', { terminal: 'active' }, undefined, 'canvas'],
  ['reaches the active terminal from a button', { focused: '<button>x</button>', terminal: 'active' }, '', 'terminal'],
  ['puts files on the canvas from a button too', { focused: '<button>x</button>' }, '', 'canvas'],
];

for (const [what, scene, value, takenBy] of pastes) {
  test(`pasting ${what}`, async () => {
    const { routes, clipboard, el } = clipboardIn(scene);
    let heard = 0;
    el.addEventListener('input', () => heard++);
    const before = el.value;
    await routes.paste();
    expect(el.value).toBe(value);
    expect(heard).toBe(el.value === before ? 0 : 1);
    expect(clipboard.takenBy).toBe(takenBy);
  });
}

test('a picture pasted into a note becomes a card, and a text stays the note’s', async () => {
  const note = { hasFocus: true, editable: true } as NoteCard;
  allNotes.add(note);
  try {
    const { clipboard, el } = clipboardIn({ focused: '<textarea></textarea>' });
    const paste = (fill: (data: DataTransfer) => void) => {
      const clipboardData = new DataTransfer();
      fill(clipboardData);
      return el.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    };
    expect([paste((data) => data.setData('text/plain', 'oi')), clipboard.takenBy]).toEqual([true, '']);
    expect(paste((data) => data.items.add(new File(['x'], 'a.png', { type: 'image/png' })))).toBe(false);
    expect(clipboard.takenBy).toBe('canvas');
  } finally {
    allNotes.delete(note);
  }
});

test('cards pasted on the way to another workspace wait for it; a text goes with what is typed', async () => {
  const { clipboard, el } = clipboardIn({ focused: '<textarea class="typed-ahead"></textarea>' });
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    if (text) clipboardData.setData('text/plain', text);
    return el.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  };
  expect(paste('ls')).toBe(true);
  expect(arrive).toBeUndefined();
  expect(paste('')).toBe(false);
  expect(clipboard.takenBy).toBe('');
  el.remove();
  arrive!();
  await expect.poll(() => clipboard.takenBy).toBe('canvas');
});
