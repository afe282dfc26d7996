// Command lines for the login shell of a server, whichever it is.
import { quoted } from '../quoted.ts';

/** Programs that people install themselves are on the path of their terminals, but seldom on that of a plain command. */
export const WIDER_PATH =
  'PATH="$PATH:/usr/local/bin:/opt/homebrew/bin:/opt/local/bin:$HOME/.local/bin:$HOME/bin"; export PATH';

/** `shell` is the login shell there. */
export function remoteCommand(argv: readonly string[], shell: string): string {
  const words = argv.map((argument) => quoted(argument, shell));
  return `exec sh -c ${quoted(`${WIDER_PATH}; exec "$@"`)} sh ${words.join(' ')}`;
}
