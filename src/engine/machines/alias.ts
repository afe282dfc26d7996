// Aliases name servers in cards, on the command line of ssh, and as folders: letters, digits and little else.

const SAFE = /^[A-Za-z0-9][A-Za-z0-9._-]{0,62}$/;
const LONGEST = 40;

export const isAlias = (text: string): boolean => SAFE.test(text);

function wordOf(text: string): string {
  const plain = text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
  const word = plain.replace(/[^a-z0-9]+/g, '-').replace(/^-/, '');
  return word.slice(0, LONGEST).replace(/-$/, '');
}

/** An alias made of the first text that gives one. File systems may not tell capitals apart, so neither does this. */
export function freeAlias(texts: readonly string[], taken: readonly string[]): string {
  const word = texts.map(wordOf).find((text) => text !== '') ?? 'servidor';
  const used = new Set(taken.map((alias) => alias.toLowerCase()));
  let alias = word;
  for (let number = 2; used.has(alias); number++) alias = `${word}-${number}`;
  return alias;
}
