// The line by which a closed terminal is recognised: the last one on its screen that says something.

const LETTER = /\p{L}/u;
const LEAST_LETTERS = 6;

/** What frames, prompts and status lines are drawn with. */
const CHROME = new Set('│╭╮╰╯─━┃┏┓┗┛═║╔╗╚╝▌▐⏵⏸·•>❯$#% ');
/** Pictures of blocks, such as an agent's sign beside its name. */
const PICTURE = /[\u2580-\u259f]{3}/;

const HINTS = /shift\+tab|esc to interrupt|\? for shortcuts/;
/** Begins the lines that the engine itself writes into a terminal. */
const OURS = '[Kestrun]';

/** How long an agent worked stands below its answer. */
const WORKED = /^([✢✳✶✻✽]|Worked for <?\d)/;
/** Between two of them stands what the person writes to an agent. */
const RULE = /^[─━]{20,}$/;
const INPUT = /^[❯›>]/;

const LONGEST = 180;

function says(line: string): boolean {
  const characters = [...line];
  const letters = characters.filter((character) => LETTER.test(character)).length;
  const chrome = characters.filter((character) => CHROME.has(character)).length;
  return (
    letters >= LEAST_LETTERS &&
    chrome < Math.floor(characters.length / 3) &&
    ![HINTS, PICTURE, WORKED].some((sign) => sign.test(line))
  );
}

/** Without the field in which an agent waits for words, and what stands below it. */
function aboveInput(lines: readonly string[]): readonly string[] {
  const field = lines.findLastIndex((line, at) => RULE.test(line) && INPUT.test(lines[at + 1] ?? ''));
  return field < 0 ? lines : lines.slice(0, field);
}

export function previewLine(lines: readonly string[]): string | null {
  const own = lines.filter((line) => !line.includes(OURS)).map((line) => line.trim());
  const said = aboveInput(own).findLast(says);
  if (said === undefined) return null;
  const characters = [...said.replace(/\s+/g, ' ')];
  return characters.length > LONGEST ? `${characters.slice(0, LONGEST - 1).join('')}…` : characters.join('');
}
