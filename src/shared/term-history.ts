// A session's captured history carries colours over line breaks, and a read-only emulator would carry backgrounds on
// into the rest of the line. The feed closes every line and opens the next with the colours that are in force there.

const ESC = '\x1b';
const RESET = `${ESC}[0m`;
const HIDE_CURSOR = `${ESC}[?25l`;

/** Control sequences with plain parameters; those that end in "m" set colours and styles. */
const SGR = /\x1b\[([\d;:]*)([A-Za-z])/g;

/** Old sequences that newer ones have overruled pile up in a long capture: the newest are enough. */
const MOST_COLORS = 32;

/** The colour sequences in force after a line, given those before it. */
export function colorsAfter(line: string, before: readonly string[]): string[] {
  let active = [...before];
  for (const [, parameters = '', final] of line.matchAll(SGR)) {
    if (final !== 'm') continue;
    const sequence = `${ESC}[${parameters}m`;
    if (parameters === '' || parameters === '0') active = [];
    else if (parameters.startsWith('0;')) active = [sequence];
    else active.push(sequence);
    if (active.length > MOST_COLORS) active.shift();
  }
  return active;
}

export function historyFeed(text: string): string {
  const lines = text.split('\n');
  if (lines.at(-1) === '') lines.pop();
  let colors: string[] = [];
  const parts = lines.map((line, index) => {
    const opening = index === 0 ? '' : `${RESET}\r\n${colors.join('')}`;
    colors = colorsAfter(line, colors);
    return opening + line;
  });
  return HIDE_CURSOR + parts.join('') + RESET;
}
