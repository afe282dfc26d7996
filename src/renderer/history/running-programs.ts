import { codingAgent } from '../../shared/coding-agents.ts';
import { parseSessionList } from '../../shared/running-sessions.ts';
import { machineKey, type Target } from '../../shared/target.ts';
import type { Node } from '../../shared/workspace.ts';
import { logged } from '../base/logged.ts';
import type { HistoryHost } from './host.ts';

/** Whoever closes a card does not wait longer for a server. This computer answers, however busy it is. */
const PATIENCE_MS = 800;

/** On a busy computer tmux still stands where the shell is about to begin. Nobody loses anything with one of their own. */
const SHELL = /^-?(sh|bash|zsh|fish|dash|ksh|mksh|csh|tcsh|nu|elvish|xonsh|pwsh|tmux)$/;

/**
 * Terminals in which a program has the keyboard, however quiet it is: an editor may hold a text that was never saved. The
 * app's own agents do not count, since they go on in their conversations.
 */
export async function runningPrograms(host: HistoryHost, nodes: readonly Node[]): Promise<ReadonlySet<string>> {
  const plain = nodes.flatMap(({ terminal }) => (terminal && !codingAgent(terminal.agent) ? terminal.target : []));
  const targets = new Map(plain.filter((target) => host.online(target)).map((target) => [machineKey(target), target]));
  const late = new Promise<string[]>((resolve) => setTimeout(() => resolve([]), PATIENCE_MS));
  const programsOn = async (target: Target): Promise<string[]> => {
    const reply = await host.api.request('sessions.list', { target });
    const list = 'err' in reply ? null : logged('sessions.list', () => parseSessionList(reply.ok));
    const busy = list?.sessions.filter(({ command }) => command !== null && !SHELL.test(command)) ?? [];
    return busy.flatMap(({ cards }) => cards.map(({ node }) => node));
  };
  const lists = [...targets.values()].map((target) => {
    return target.kind === 'local' ? programsOn(target) : Promise.race([programsOn(target), late]);
  });
  const running = new Set((await Promise.all(lists)).flat());
  return new Set(nodes.flatMap(({ id, terminal }) => (running.has(id) && !codingAgent(terminal?.agent) ? id : [])));
}
