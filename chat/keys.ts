/** Texts write shortcuts with the glyphs of another system: these, and the key right after them. */
const CHORD = /([⌘⌥⇧⌃]+)(\S?)/gu;

const THIN_SPACE = '\u2009';

/** A text with its shortcuts as this system has them. */
export function withKeys(text: string): string {
  return text.replace(CHORD, (_, glyphs: string, key: string) => {
    const tokens = [/[⌘⌃]/.test(glyphs) && 'Ctrl', glyphs.includes('⌥') && 'Alt', glyphs.includes('⇧') && '⇧'];
    return [...tokens, key === '↩' ? '↵' : key]
      .filter((token) => token)
      .reduce<string>((shown, token) => {
        const touch = /[A-Za-z\d]$/.test(shown) && /^[A-Za-z\d]/.test(String(token));
        return shown + (touch ? THIN_SPACE : '') + String(token);
      }, '');
  });
}
