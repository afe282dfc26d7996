// Tells agents that run what the person, or their Maestro, has made of them. Those that start later learn it at their start.
import { codingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import type { TerminalSpec } from '../../shared/workspace.ts';
import { MAESTRO, ofRole } from '../agents/briefing.ts';
import { newsFromApp } from '../chat/from-agent.ts';
import type { Messages } from '../agents/messages.ts';
import type { WorkspaceChange, Workspaces } from '../workspaces/index.ts';

export function tellRoles(
  workspaces: Pick<Workspaces, 'changed' | 'workspaceOf' | 'node'>,
  messages: Pick<Messages, 'doing' | 'inform'>,
): void {
  /** What each agent is being told; the latest counts. */
  const telling = new Map<string, string>();

  const tell = async (card: string, text: string): Promise<void> => {
    if ((await messages.doing(card)) === null) return;
    telling.set(card, text);
    // Handed to `inform` as well, so that a text overtaken while it waits can be dropped.
    const isLatest = (): boolean => telling.get(card) === text;
    await messages.inform(card, newsFromApp(text), isLatest);
    // An older text that comes through late must not delete the newer one's entry.
    if (isLatest()) telling.delete(card);
  };

  workspaces.changed.on(({ before, after }: WorkspaceChange) => {
    // Compared by identity: a change that leaves the list of nodes alone ends here.
    if (before.nodes === after.nodes) return;
    const old = new Map(before.nodes.map((node) => [node.id, node]));
    for (const node of after.nodes) {
      const was = old.get(node.id);
      // A card that is new, or whose object is the same as before, has no news.
      if (!was?.terminal || !node.terminal || was === node || !codingAgent(node.terminal.agent)) continue;
      const text = newsFor(was.terminal, node.terminal);
      if (text) setImmediate(() => void tell(node.id, text).catch(report)); // the change itself is told first
    }
  });
}

/**
 * Compares the wording of a role, not its object: a new object that reads the same gives nothing.
 * Several changes at once make one message, and none gives an empty string, which the caller
 * skips.
 */
function newsFor(before: TerminalSpec, now: TerminalSpec): string {
  const news: string[] = [];
  if (now.maestro && !before.maestro) news.push(MAESTRO);
  if (before.maestro && !now.maestro) news.push('You are no Maestro any longer. Your recruits go on without you.');
  const role = now.role ? ofRole(now.role) : 'You have no role any longer.';
  if (role !== (before.role ? ofRole(before.role) : 'You have no role any longer.')) news.push(role);
  return news.join(' ');
}
