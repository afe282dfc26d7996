// Ends a tmux session with all that runs in its terminals, also what ignores the loss of its terminal. What has left the
// terminal for a session of its own stays: such programs (a shared server of an agent, another tmux) serve others too.
import { told } from '../method.ts';
import type { Machine } from '../terminals/machine.ts';
import { socketOf, type TmuxServers } from '../terminals/tmux-servers.ts';
import { OPEN_TERMINAL, SELECT, type RunningSession } from './running.ts';

/** A process is known by its number and its start, since numbers are given again. */
const END = `${SELECT}
session=$1
shift
there=$(tmux "$@" list-panes -s -t "$session" -F '${OPEN_TERMINAL}' | select_in)
started() { ps "$@" -o pid= -o lstart= 2>/dev/null | sed 's/^ *//; s/  */ /g'; }
before=$(test -n "$there" && started $there)
tmux "$@" kill-session -t "$session" || exit 1
test -n "$before" || exit 0
for turn in 1 2 3 4 5 6 7 8 9 10; do
  left=$(started -A | grep -Fx -e "$before") || exit 0
  sleep 0.2
done
kill -KILL $(printf '%s\\n' "$left" | cut -d ' ' -f 1)
exit 0
`;

export async function endSession(machine: Machine, servers: TmuxServers, session: RunningSession): Promise<void> {
  const { code, stderr } = await machine.run(['sh', '-c', END, 'sh', session.id, ...socketOf(servers, session.server)]);
  if (code !== 0) throw told('failed', 'O tmux não encerrou a sessão: %@', stderr.trim());
}
