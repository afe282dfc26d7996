// Command lines for the login shell of a server, whichever it is.

/**
 * One argument as one word. Inside single quotes shells agree on every character but the quote itself and the backslash,
 * so these two stand outside, each behind a backslash.
 */
export function quoted(argument: string): string {
  return `'${argument.replace(/['\\]/g, (character) => `'\\${character}'`)}'`;
}

/** Programs that people install themselves are on the path of their terminals, but seldom on that of a plain command. */
export const WIDER_PATH =
  'PATH="$PATH:/usr/local/bin:/opt/homebrew/bin:/opt/local/bin:$HOME/.local/bin:$HOME/bin"; export PATH';

export function remoteCommand(argv: readonly string[]): string {
  return `exec sh -c ${quoted(`${WIDER_PATH}; exec "$@"`)} sh ${argv.map(quoted).join(' ')}`;
}
