// Brings an account's API key to the agent that starts: through a named pipe that only the person can open, read once and
// then gone. So the key stands in no file, no command line and no log, also on a server.
import { report } from '../../shared/report.ts';
import { EngineError } from '../method.ts';
import type { Machine } from '../terminals/machine.ts';

/** The variable in which the agent finds it. */
export const KEY_VARIABLE = 'KESTRUN_AGENT_KEY';

const MAKE = 'umask 077; d=$(mktemp -d "${TMPDIR:-/tmp}/kestrun-XXXXXX") && mkfifo "$d/key" && printf %s "$d/key"';

/** Writing waits for the reader. If none comes, the second line reads in its place, so that nothing waits for ever. */
const GIVE = `
(sleep 60; test -p "$1" && cat "$1" && rm -f "$1" && rmdir "\${1%/*}") >/dev/null 2>&1 &
exec cat >"$1"
`;

const TAKE = `
IFS= read -r ${KEY_VARIABLE} <"$1"
rm -f "$1"
rmdir "\${1%/*}"
export ${KEY_VARIABLE}
shift
exec "$@"
`;

/** Answers the command line that takes the key and then becomes the one given. */
export async function withKey(machine: Machine, key: string, command: readonly string[]): Promise<string[]> {
  const { code, stdout } = await machine.run(['sh', '-c', MAKE]);
  if (code !== 0) throw new EngineError('failed', 'Não deu para entregar a chave da conta ao agente.');
  machine.run(['sh', '-c', GIVE, 'sh', stdout], Buffer.from(`${key}\n`)).catch(report);
  return ['sh', '-c', TAKE, 'sh', stdout, ...command];
}
