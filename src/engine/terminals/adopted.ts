// A session that ran before its card: the card only looks at it. One of the person's own tmux goes on without the card.
import type { AdoptedSession } from '../workspaces/index.ts';
import type { Place } from './places.ts';
import type { Keeper } from './session.ts';
import { Tmux } from './tmux.ts';
import { socketOf } from './tmux-servers.ts';

/** null when it has ended: the card is then like any other. */
export async function adoptedKeeper({ machine, tmux }: Place, adopted: AdoptedSession): Promise<Keeper | null> {
  if (!tmux) return null;
  const { server, name, created } = adopted;
  const socket = socketOf(tmux, server);
  const format = '#{session_id} #{session_created} #{session_name}';
  const { stdout } = await machine.run(['tmux', '-u', ...socket, 'list-sessions', '-F', format]);
  const found = stdout.split('\n').find((line) => line.slice(line.indexOf(' ') + 1) === `${created} ${name}`);
  if (!found) return null;
  const id = found.slice(0, found.indexOf(' '));
  const sessions = new Tmux(machine, socket, { shared: true });
  return {
    async view(_, start, size, viewer) {
      // the wheel and selecting lines in the card need it
      await machine.run(['tmux', ...socket, 'set-option', '-t', id, 'mouse', 'on']);
      return sessions.view(id, start, size, viewer);
    },
    history: (_, lines) => sessions.history(id, lines),
    directory: () => sessions.directory(id),
    clear: () => sessions.clear(id),
    end: () => (server === 'ours' ? sessions.end(id) : Promise.resolve()),
    runs: () => sessions.runs(id),
    screen: () => sessions.screen(id),
    attachLine: () => sessions.attachLine(id),
    count: () => sessions.count(),
  };
}
