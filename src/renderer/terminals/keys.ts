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
  /** Copies what is selected, in the history or else in the terminal, and clears the selection. */
  copyAndClear(): boolean;
}

/** On Windows Ctrl+C copies while something is selected; elsewhere it always belongs to the program. */
const isCopyKey = (event: KeyboardEvent) =>
  event.code === 'KeyC' && event.ctrlKey && !event.shiftKey && !event.altKey && !event.metaKey;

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
  return !(copies && host.copyAndClear());
}
