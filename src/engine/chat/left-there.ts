// The agent behind a chat on a server, noted there while it runs. When the connection is lost it hears of that late, for hours
// perhaps, or works on to the end of its turn. It would write in the conversation beside the next one, or keep it from that
// one: so it ends first.
import { report } from '../../shared/report.ts';
import type { Machine } from '../terminals/machine.ts';

/** A process is known by its number and its start, since numbers are given again. */
const NOTES = `
note=$HOME/.cache/kestrun/chats/$1
started() { echo $(LC_ALL=C ps -o lstart= -p "$1" 2>/dev/null); } # without the blanks that some systems add
`;

const NOTED = `${NOTES}
(umask 077; mkdir -p -- "\${note%/*}" && printf '%s %s\\n' "$$" "$(started "$$")" >"$note") 2>/dev/null
shift
exec "$@"
`;

const END = `${NOTES}
test -f "$note" || exit 0
read -r agent start <"$note"
rm -f -- "$note"
runs() { test -n "$start" && test "$(started "$agent")" = "$start"; }
runs && kill "$agent"
for turn in 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15; do
  runs || exit 0
  sleep 0.2
done
pkill -KILL -P "$agent"
kill -KILL "$agent"
`;

/** The command line of a card's agent, which notes it. */
export const notedThere = (card: string, argv: readonly string[]): string[] => ['sh', '-c', NOTED, 'sh', card, ...argv];

/** Never fails: without it the next agent may have to wait. */
export async function endLeftThere(card: string, machine: Machine): Promise<void> {
  await machine.run(['sh', '-c', END, 'sh', card]).catch(report);
}
