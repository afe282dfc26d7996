// Brings an account's API key to the agent that starts: through a named pipe that only the person can open, read once and
// then gone. So the key stands in no file, no command line and no log, also on a server.
import { EngineError } from '../method.ts';
import type { Machine } from '../terminals/machine.ts';

/** The variable in which the agent finds it. */
export const KEY_VARIABLE = 'KESTRUN_AGENT_KEY';

/**
 * The first process in the background waits for the reader, without a command of this program's waiting with it. If nobody
 * comes, the second one reads in its place.
 */
const GIVE = `
umask 077
folder=$(mktemp -d "\${TMPDIR:-/tmp}/kestrun-XXXXXX") && mkfifo "$folder/key" || exit 1
IFS= read -r key
(printf '%s\\n' "$key" >"$folder/key") >/dev/null 2>&1 &
(sleep 60; test -p "$folder/key" && cat "$folder/key"; rm -rf "$folder") >/dev/null 2>&1 &
printf %s "$folder/key"
`;

const TAKE = `
IFS= read -r ${KEY_VARIABLE} <"$1"
rm -rf "\${1%/*}"
export ${KEY_VARIABLE}
shift
exec "$@"
`;

/** Answers the command line that takes the key and then becomes the one given. */
export async function withKey(machine: Machine, key: string, command: readonly string[]): Promise<string[]> {
  const { code, stdout } = await machine.run(['sh', '-c', GIVE], Buffer.from(`${key}\n`));
  if (code !== 0) throw new EngineError('failed', 'Não deu para entregar a chave da conta ao agente.');
  return ['sh', '-c', TAKE, 'sh', stdout, ...command];
}
