// What a browser does by itself and a desktop window does not: shortcuts, menus, zoom, and opening a dropped file. The
// page hears of everything first; only what it leaves alone ends here.

/** Chords with Ctrl that edit text. */
const EDITING = /^(Key[ACVXYZ]|Arrow\w+|Home|End|Backspace|Delete|Insert|Enter|Control\w+)$/;
/** Function keys that the browser takes. */
const FUNCTION_KEYS = /^F([135-7]|1[0-2])$/;

/** Only the address of an unpackaged copy's own page says so. */
export const isDeveloperCopy = new URLSearchParams(location.search).get('install') === 'dev';

export function isBrowserShortcut({ code, ctrlKey, shiftKey, altKey, metaKey }: KeyboardEvent): boolean {
  if (ctrlKey && altKey) return false; // this is how some keyboards type characters
  if (ctrlKey && shiftKey && code === 'KeyI') return !isDeveloperCopy;
  if (ctrlKey || metaKey) return !EDITING.test(code);
  if (altKey) return !/^(F4|Tab|Space|Alt\w+)$/.test(code); // these are the desktop's
  return FUNCTION_KEYS.test(code) && !(shiftKey && code === 'F10'); // that one opens menus, as the menu key does
}

/** A text that falls on a field is typed there. Where nobody takes it, it is refused, so that its program keeps it. */
function holdBackDrop(drag: DragEvent): void {
  const { dataTransfer, defaultPrevented, target } = drag;
  if (defaultPrevented || !dataTransfer) return;
  const { types } = dataTransfer;
  const isText = !types.includes('Files') && types.some((type) => type.startsWith('text/'));
  if (isText && target instanceof Element && target.matches(':read-write')) return;
  drag.preventDefault();
  if (isText) dataTransfer.dropEffect = 'none';
}

export function holdBackBrowser(): void {
  const keep = (event: Event): void => event.preventDefault();
  addEventListener('keydown', (key) => {
    if (isBrowserShortcut(key)) key.preventDefault();
  });
  addEventListener('contextmenu', keep);
  addEventListener('dragover', holdBackDrop);
  addEventListener('drop', holdBackDrop);
  addEventListener('wheel', (wheel) => wheel.ctrlKey && wheel.preventDefault(), { passive: false });
  addEventListener('mouseup', (mouse) => mouse.button > 2 && mouse.preventDefault()); // back and forward
}
