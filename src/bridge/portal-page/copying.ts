// The page's browser has a clipboard of its own. What the person copies in a page goes to the system's, and what they paste
// comes from there.
import { say } from './say.ts';

/**
 * True only while hold() runs its own copy command, so that hear doesn't tell the card of text
 * that hold() itself put there.
 */
let holding = false;

function selectedText(): string {
  const field = document.activeElement;
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) {
    const { selectionStart, selectionEnd, value } = field;
    // selectionStart is null for inputs without a text selection, such as checkboxes, and equal
    // ends are a bare caret; both fall through to the selection of the document.
    if (selectionStart !== null && selectionStart !== selectionEnd && field.type !== 'password') {
      return value.slice(selectionStart, selectionEnd ?? undefined);
    }
  }
  return String(getSelection());
}

export function tellCopies(): void {
  const hear = (event: ClipboardEvent): void => {
    if (holding) return;
    // A page that fills the clipboard itself must cancel the event, so only then does
    // clipboardData count. Otherwise the browser copies the selection, which is read here instead.
    const own = event.defaultPrevented ? event.clipboardData : null;
    const text = own ? own.getData('text/plain') : selectedText();
    const html = own?.getData('text/html') ?? '';
    if (text || html) say({ kind: 'copied', text, html });
  };
  addEventListener('copy', hear);
  addEventListener('cut', hear);
  const clipboard = globalThis.Clipboard?.prototype;
  if (!clipboard) return; // only pages of safe addresses have it
  const { writeText, write } = clipboard;
  clipboard.writeText = async function (text) {
    // The browser's own write comes first: if it is refused, the await throws to the page and
    // nothing is told.
    await writeText.call(this, text);
    say({ kind: 'copied', text: String(text), html: '' });
  };
  clipboard.write = async function (items) {
    await write.call(this, items);
    const [item] = items;
    const read = async (type: string) => (item?.types.includes(type) ? (await item.getType(type)).text() : '');
    const [text, html] = [await read('text/plain'), await read('text/html')];
    if (text || html) say({ kind: 'copied', text, html });
  };
}

export function hold(text: string): void {
  const fill = (event: ClipboardEvent): void => {
    event.stopImmediatePropagation();
    event.preventDefault();
    event.clipboardData?.setData('text/plain', text);
  };
  holding = true;
  addEventListener('copy', fill, true);
  try {
    // The command fires its copy event before it returns, so the listener and the flag are needed
    // for this one call only.
    document.execCommand('copy');
  } finally {
    removeEventListener('copy', fill, true);
    holding = false;
  }
}
