// Settles the conflicts that a merge has left in a text, all for one side. Everything around them stays: what git could merge,
// and what somebody has settled by hand.

const MARKER = /^(?:([<|>])\1{6}(?= |\r?$)|={7}(?=\r?$))/;

/** Which markers may come behind the last one; outside of conflicts the other signs are text. */
const NEXT = { '': '<', '<': '|=', '|': '=', '=': '>' };

/**
 * undefined: the text has no conflicts. null: nobody can tell where the sides begin, since a marker was changed, or a line of
 * the text looks like one.
 */
export function keptSide(text: string, side: 'ours' | 'theirs'): string | null | undefined {
  const wanted = side === 'ours' ? '<' : '=';
  const kept: string[] = [];
  let part: keyof typeof NEXT = '';
  let count = 0;
  for (const line of text.split('\n')) {
    const sign = MARKER.exec(line)?.[0][0] as '<' | '|' | '=' | '>' | undefined;
    if (sign === undefined || (part === '' && (sign === '=' || sign === '|'))) {
      if (part === '' || part === wanted) kept.push(line);
    } else if (!NEXT[part].includes(sign)) return null;
    else if (sign === '>') part = '';
    else {
      if (sign === '<') count++;
      part = sign;
    }
  }
  if (part !== '') return null;
  return count > 0 ? kept.join('\n') : undefined;
}
