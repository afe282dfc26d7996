/** A file's name made of free text. No name leads out of its folder, or hides there. */
export const readableName = (text: string): string =>
  text
    .replace(/[\s/\\:\u0000-\u001f]+/g, ' ')
    .replace(/^[\s.#]+/, '')
    .trim()
    .slice(0, 60) || 'Kestrun';
