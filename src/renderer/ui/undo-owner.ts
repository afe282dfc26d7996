// Whose Ctrl+Z it is: the canvas's, that of the content which has the keyboard, or nobody's.

export interface UndoFacts {
  tag: string;
  inputType?: string;
  readOnly: boolean;
  contentEditable: boolean;
  /** Inside a code editor. */
  inEditor: boolean;
  /** Inside a terminal's screen. */
  inTerminal: boolean;
  modalOpen?: boolean;
  defaultPrevented?: boolean;
  /** The card got the keyboard through its tab, and nothing has been typed or clicked in it since. */
  keyboardByTab?: boolean;
  /** Neither the page's body nor inside the canvas. */
  outsideCanvas?: boolean;
}

export type UndoOwner = 'none' | 'canvas' | 'content';

const NOT_TEXT = new Set([
  'button',
  'checkbox',
  'radio',
  'range',
  'color',
  'file',
  'submit',
  'reset',
  'image',
  'hidden',
]);

export const MODAL_SELECTOR = [
  '.sheet-backdrop',
  '.kest-menu',
  '.palette:not([hidden])',
  '.attn-panel',
  '.settings-backdrop',
  '.group-more:not([hidden])',
].join(',');

/** False for undo, true for redo; the keys are places on the keyboard, whatever its layout. */
export function undoKey(event: Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'code'>) {
  if (!(event.ctrlKey || event.metaKey) || event.altKey) return undefined;
  if (event.code === 'KeyZ') return event.shiftKey;
  return event.code === 'KeyY' && !event.shiftKey ? true : undefined;
}

export function undoTarget(element: Element | null, extras: Partial<UndoFacts> = {}): UndoFacts {
  const field = element as Partial<HTMLInputElement> | null;
  return {
    tag: element?.tagName.toUpperCase() ?? '',
    ...(element?.tagName.toUpperCase() === 'INPUT' && { inputType: field?.type }),
    readOnly: Boolean(field?.readOnly) || Boolean(field?.disabled),
    contentEditable: Boolean(field?.isContentEditable),
    inEditor: Boolean(element?.closest('.cm-editor')),
    inTerminal: Boolean(element?.closest('.xterm')),
    ...extras,
  };
}

export function isTextTarget(facts: UndoFacts): boolean {
  if (facts.inTerminal || facts.contentEditable || facts.inEditor) return true;
  switch (facts.tag) {
    case 'TEXTAREA':
      return !facts.readOnly;
    case 'INPUT':
      return !facts.readOnly && !NOT_TEXT.has((facts.inputType ?? 'text').toLowerCase());
    case 'IFRAME':
    case 'WEBVIEW':
      return true; // the page owns its keys
    default:
      return false;
  }
}

export function undoOwner(facts: UndoFacts): UndoOwner {
  if (facts.defaultPrevented || facts.modalOpen) return 'none';
  if (facts.keyboardByTab) return 'canvas';
  if (isTextTarget(facts)) return 'content';
  return facts.outsideCanvas ? 'none' : 'canvas';
}

export const modalOpen = (): boolean => document.querySelector(MODAL_SELECTOR) !== null;
