/**
 * Pressed alone these write nothing, and a dictation goes on. The right Alt key, which may call the voice, is an AltGraph on many
 * keyboards; on Windows a key without a meaning comes along with it.
 */
export const SILENT_KEYS: ReadonlySet<string> = new Set([
  'Shift',
  'Control',
  'Alt',
  'AltGraph',
  'Meta',
  'CapsLock',
  'Unidentified',
]);
