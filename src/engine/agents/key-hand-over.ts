// Brings an account's API key to the agent that starts. It stands in no file, no command line and no log, also on a server.
import type { Machine } from '../terminals/machine.ts';
import { withVariables } from '../terminals/private-variables.ts';

/** The variable in which the agent finds it. */
export const KEY_VARIABLE = 'KESTRUN_AGENT_KEY';

/** The command that the agent runs to be told it. */
export const printsKey = ({ isWindows }: Machine): string =>
  isWindows ? `"${process.execPath}" -p process.env.${KEY_VARIABLE}` : `printenv ${KEY_VARIABLE}`;

/** Answers the command line that takes the key and then becomes the one given. */
export const withKey = (machine: Machine, key: string, command: readonly string[]): Promise<readonly string[]> =>
  withVariables(machine, { [KEY_VARIABLE]: key }, command);
