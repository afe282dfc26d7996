import { setTimeout as pause } from 'node:timers/promises';
import { codingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import type { Node, TerminalSpec } from '../../shared/workspace.ts';
import type { TerminalCard } from '../sessions/terminal-cards.ts';
import type { Terminals } from '../terminals/index.ts';

export interface SessionsNowOptions {
  readonly terminals: Pick<Terminals, 'keeperFor' | 'places'>;
  /** Notes in which conversation the card's agent is. */
  remember(card: TerminalCard): Promise<void>;
}

/** A server that does not answer holds nobody up. */
const PATIENCE_MS = 3000;

/** Has agents' conversations noted, and answers in which folders the other terminals are now, by card. */
export async function sessionsNow(
  workspace: string,
  nodes: readonly Node[],
  { terminals, remember }: SessionsNowOptions,
): Promise<ReadonlyMap<string, string>> {
  const folders = new Map<string, string>();
  const look = async (id: string, title: string, terminal: TerminalSpec): Promise<void> => {
    if (!terminals.places.isConnected(terminal.target)) return;
    if (codingAgent(terminal.agent)) return remember({ workspace, id, title, terminal });
    const folder = await (await terminals.keeperFor({ id, terminal })).directory(id);
    const { home } = await terminals.places.of(terminal.target);
    if (folder) folders.set(id, `${folder}/`.startsWith(`${home}/`) ? `~${folder.slice(home.length)}` : folder);
  };
  const looks = nodes.map(({ id, title, terminal }) => terminal && look(id, title, terminal).catch(report));
  await Promise.race([Promise.all(looks), pause(PATIENCE_MS, null, { ref: false })]);
  return folders;
}
