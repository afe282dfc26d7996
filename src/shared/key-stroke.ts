// A key by its name, such as `a`, `Enter` or `F4`, as the browser takes one for the person's own.

export interface KeyStroke {
  /**
   * A single character comes back in lower case unless Shift is among the modifiers; then it stays
   * as given.
   */
  key: string;
  code: string;
  keyCode: number;
  /** Alt 1, Ctrl 2, Meta 4, Shift 8. */
  mods: number;
}

const MODS: Readonly<Record<string, number>> = { alt: 1, control: 2, ctrl: 2, meta: 4, shift: 8 };
const CODES: Readonly<Record<string, number>> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
};

/** Where they lie on the keyboard. */
const SIGNS: Readonly<Record<string, readonly [code: string, keyCode: number]>> = {
  ' ': ['Space', 32],
  ';': ['Semicolon', 186],
  '=': ['Equal', 187],
  ',': ['Comma', 188],
  '-': ['Minus', 189],
  '.': ['Period', 190],
  '/': ['Slash', 191],
  '`': ['Backquote', 192],
  '[': ['BracketLeft', 219],
  '\\': ['Backslash', 220],
  ']': ['BracketRight', 221],
  "'": ['Quote', 222],
};

export function keyStroke(name: string, modifiers: readonly string[]): KeyStroke {
  // Names are joined by bits, so `ctrl` and `control` together still give 2. An unknown modifier
  // adds nothing.
  const mods = modifiers.reduce((sum, part) => sum | (MODS[part.toLowerCase()] ?? 0), 0);
  // Names from CODES match in any case, so `enter` becomes `Enter`. Other names stay as written,
  // so `F4` needs its capital F.
  const key =
    Object.keys(CODES).find((known) => known.toLowerCase() === name.toLowerCase()) ?? (name === 'Space' ? ' ' : name);
  const [code, keyCode] = SIGNS[key] ?? placeOf(key);
  return { key: key.length === 1 && !(mods & 8) ? key.toLowerCase() : key, code, keyCode, mods };
}

function placeOf(key: string): readonly [code: string, keyCode: number] {
  if (key.length === 1) {
    // `a` gives `KeyA` and 65, `7` gives `Digit7` and 55.
    const kind = /\d/.test(key) ? 'Digit' : /[a-z]/i.test(key) ? 'Key' : '';
    return [kind + key.toUpperCase(), key.toUpperCase().charCodeAt(0)];
  }
  // `F4` gives 111 + 4 = 115. A name that fits neither way turns into NaN, which the next line
  // makes an error.
  const keyCode = CODES[key] ?? 111 + Number(/^F(\d+)$/.exec(key)?.[1]);
  if (Number.isNaN(keyCode)) throw new Error(`there is no key "${key}"`);
  return [key, keyCode];
}
