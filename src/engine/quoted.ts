/**
 * One argument as one word for a shell. Inside single quotes shells agree on every character but these three, which stand
 * outside, each behind a backslash. Only the C shell wants a backslash at the end of a line too.
 */
export function quoted(argument: string, shell = ''): string {
  const word = `'${argument.replace(/['\\!]/g, (character) => `'\\${character}'`)}'`;
  return shell.endsWith('csh') ? word.replaceAll('\n', '\\\n') : word;
}

/** For a line that a person reads: quoted only where it must be. */
export const word = (argument: string): string => (/^[\w./=-]+$/.test(argument) ? argument : quoted(argument));
