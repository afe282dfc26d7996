// The right-click menu of text in a framed page: the window draws it, since the frame may be small, and carries out what is
// chosen. What the page answers itself has no such menu.
import { tell } from './window-link.ts';

const FIELDS = 'input, textarea, [contenteditable=true]';

function hasSelection(field: Element | null): boolean {
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) {
    return field.selectionStart !== field.selectionEnd;
  }
  return (getSelection()?.toString() ?? '') !== '';
}

export function relayTextMenu(): void {
  document.addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented || !(event.target instanceof Element)) return;
    const field = event.target.closest(FIELDS);
    const selected = hasSelection(field);
    if (!field && !selected) return;
    event.preventDefault();
    tell({ kestTextMenu: { x: event.clientX, y: event.clientY, field: field !== null, selected } });
  });
}
