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

const isAgent = ({ terminal }: Node): boolean => codingAgent(terminal?.agent) !== null;

function described({ id, title, terminal }: Node, linked: boolean): TreeAgent {
  const agent = codingAgent(terminal?.agent);
  return { id, title, kind: agent ? agentTraits(agent).label : 'Terminal', linked };
}

/** Every coding agent on the tree's machine. */
function agentsNear(view: Workspace, id: string): TreeAgent[] {
  const tree = view.nodes.find((node) => node.id === id)?.fileTree;
  const near = view.nodes.filter(
    (node) => tree && node.terminal && sameTarget(node.terminal.target, tree.target) && isAgent(node),
  );
  return near.map((node) => described(node, false));
}

/** Whom the tree can send a path: the terminals linked to it, else the agents of its machine. */
export function agentsOf(view: Workspace, id: string): TreeAgent[] {
  const linked = linkedTerminals(view, id).map((node) => described(node, true));
  return linked.length > 0 ? linked : agentsNear(view, id);
}

/**
 * Whom the tree can ask: the agents linked to it. Where only shells are, the agents of its machine come first, since a
 * shell understands a question only while the person has an agent running in it.
 */
export function askableOf(view: Workspace, id: string): TreeAgent[] {
  const linked = linkedTerminals(view, id);
  const agents = linked.filter(isAgent);
  if (agents.length > 0) return agents.map((node) => described(node, true));
  return [...agentsNear(view, id), ...linked.map((node) => described(node, true))];
}
