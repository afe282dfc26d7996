import { claim } from '../ui/element.ts';
import { undoKey } from '../ui/undo-owner.ts';

const MODIFIERS = new Set(['Shift', 'Control', 'Alt', 'Meta']);
const LOCKS = new Set([...MODIFIERS, 'CapsLock', 'AltGraph']);

export interface KeyHost {
  readonly card: {
    readonly undoByTab: boolean;
    setUndoByTab(on: boolean): void;
    readonly voiceKeyFilter: ((event: Event) => boolean) | null;
  };
  readonly windows: boolean;
  readonly history: { readonly shown: boolean; readonly selection: string; forget(): void; close(): void };
  /** To the program, as a key. */
  press(text: string): void;
  /** Copies what is selected, in the history or else in the terminal, and clears the selection. */
  copyAndClear(): boolean;
}

/** On Windows Ctrl+C copies while something is selected; elsewhere it always belongs to the program. */
const isCopyKey = (event: KeyboardEvent) =>
  event.code === 'KeyC' && event.ctrlKey && !event.shiftKey && !event.altKey && !event.metaKey;

/**
 * What Ctrl or Alt with a sign sends. The emulator goes by where the sign is on an American keyboard: on a Brazilian one
 * Ctrl+] ended the program, as Ctrl+\ does, and Ctrl+[ was no Escape. Letters it knows.
 */
function chordWithSign({ key, code, keyCode, ctrlKey, altKey, metaKey }: KeyboardEvent): string | undefined {
  if (metaKey || ctrlKey === altKey || [...key].length !== 1 || (keyCode >= 65 && keyCode <= 90)) return undefined;
  if (code.startsWith('Numpad')) return undefined; // on Windows Alt with its digits gives a letter
  if (altKey) return `\x1b${key}`;
  if (key === '/') return '\x1f';
  return '@[\\]^_'.includes(key) ? String.fromCharCode(key.charCodeAt(0) & 0x1f) : undefined;
}

/** Whether the emulator may handle a key event. */
export function terminalKey(event: KeyboardEvent, host: KeyHost): boolean {
  if (event.type !== 'keydown') return true;
  const { card, history } = host;
  if (card.voiceKeyFilter?.(event)) {
    event.preventDefault();
    return false;
  }
  const isUndo = undoKey(event) !== undefined;
  if (isUndo && card.undoByTab) return false; // the canvas takes it
  if (!isUndo && card.undoByTab && !LOCKS.has(event.key)) card.setUndoByTab(false);
  history.forget();
  const copies = host.windows && isCopyKey(event);
  if (history.shown && !MODIFIERS.has(event.key)) {
    if (copies && history.selection !== '') return !host.copyAndClear();
    history.close();
    if (event.key === 'Escape') {
      event.preventDefault();
      return false;
    }
  }
  const chord = chordWithSign(event);
  if (chord !== undefined) {
    claim(event);
    host.press(chord);
    return false;
  }
  return !(copies && host.copyAndClear());
}
