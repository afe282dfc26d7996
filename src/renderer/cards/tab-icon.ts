import { agentIcon, codingAgent } from '../../shared/coding-agents.ts';
import type { Node } from '../../shared/workspace.ts';
import { icon, terminalIcon } from '../ui/icons.ts';
import { cardHooks } from './card-hooks.ts';
import { cardTraits } from './kinds.ts';

/** The agent that a terminal's tab shows: the one it was made for, else one that the person started in it. */
export function shownAgent(node: Node): string | null {
  const own = node.terminal?.agent ?? null;
  return codingAgent(own) ?? cardHooks.runningAgent?.(node.id) ?? own;
}

export function tabIcon(node: Node): string {
  if (node.kind === 'terminal' || node.terminal) {
    return icon(terminalIcon(node.terminal?.icon) ?? agentIcon(shownAgent(node)), 17.5, { stroke: 1.6 });
  }
  const { glyph, tabIcon: own = glyph } = cardTraits(node.kind);
  return own;
}
