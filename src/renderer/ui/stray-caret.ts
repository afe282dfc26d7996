import { listen } from './element.ts';
import { isTextTarget, undoTarget } from './undo-owner.ts';

const hasCaret = (el: Element | null) => isTextTarget(undoTarget(el, { readOnly: false }));

/**
 * A text field that goes leaves its caret behind, somewhere in the page where no text shows. From then on the browser looks
 * for text near it in every frame that changes anything, through the whole page: milliseconds among a hundred cards. So a
 * caret goes with the focus. The field remembers it, and text that is marked stays marked.
 */
export function dropStrayCarets(): void {
  listen(document, 'focusout', ({ target }) => {
    const field = target as HTMLInputElement;
    if (!hasCaret(field)) return;
    // Only then is the focus in its new place, and a field that was taken away out of the page.
    queueMicrotask(() => {
      const { isConnected, selectionStart: start, selectionEnd } = field;
      const marked = isConnected && (start === null || start !== selectionEnd); // fields of numbers do not tell
      if (!marked && !hasCaret(document.activeElement)) getSelection()?.removeAllRanges();
    });
  });
}
