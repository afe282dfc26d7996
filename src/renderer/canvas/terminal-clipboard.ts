// What may pass between the terminal and the clipboard.

/** Pasted text may hold no control characters but tab and line ends: an escape sequence could end the paste early and
 *  have the rest run as typed commands. */
export function pasteSafe(text: string): string {
  return text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/g, ' ');
}

/** The text that a program puts on the clipboard with OSC 52. It can write it, but never ask for it. */
export function clipboardWrite(data: string): string | undefined {
  const payload = data.slice(data.indexOf(';') + 1);
  if (payload === '' || payload === '?') return undefined;
  try {
    const bytes = Uint8Array.from(atob(payload), (character) => character.charCodeAt(0));
    return new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);
  } catch {
    return undefined;
  }
}
