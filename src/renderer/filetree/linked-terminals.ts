import { agentTraits, codingAgent } from '../../shared/coding-agents.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import type { TreeAgent } from './host.ts';

/** The terminals that cables link to the card, in the order of the cables. */
function linkedTerminals({ connections, nodes }: Workspace, id: string): Node[] {
  const others = connections.flatMap(({ from, to }) => (from === id ? to : to === id ? from : []));
  return others.flatMap((other) => nodes.find((node) => node.id === other && node.terminal) ?? []);
}

/** The machine that a tree is held to. */
export const lockedTarget = (view: Workspace, id: string): Target | null =>
  linkedTerminals(view, id)[0]?.terminal?.target ?? null;

/** Whom the tree can send something: the terminals linked to it, else every coding agent on its machine. */
export function agentsOf(view: Workspace, id: string): TreeAgent[] {
  const tree = view.nodes.find((node) => node.id === id)?.fileTree;
  if (!tree) return [];
  const linked = linkedTerminals(view, id);
  const near = ({ terminal }: Node) =>
    terminal !== undefined && sameTarget(terminal.target, tree.target) && codingAgent(terminal.agent) !== null;
  return (linked.length > 0 ? linked : view.nodes.filter(near)).map(({ id: terminal, title, terminal: spec }) => {
    const agent = codingAgent(spec?.agent);
    return { id: terminal, title, kind: agent ? agentTraits(agent).label : 'Terminal', linked: linked.length > 0 };
  });
}
