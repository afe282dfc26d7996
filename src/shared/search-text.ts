const ASCII = /^[\0-\x7f]*$/;

/** A text as searches compare it: neither accents nor case matter. */
export function searchText(text: string): string {
  const lower = text.toLocaleLowerCase();
  return ASCII.test(lower) ? lower : lower.normalize('NFD').replace(/\p{M}/gu, '');
}
