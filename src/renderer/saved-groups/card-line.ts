// One card of a saved group, as the panel and the save sheet show it: what it is, and what opening it brings back.

import { agentIcon, codingAgent } from '../../shared/coding-agents.ts';
import type { Target } from '../../shared/target.ts';
import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { cardTraits } from '../cards/kinds.ts';
import { displayAgentLabel, joined, noteLine } from '../cards/texts.ts';
import { drawn, h } from '../ui/element.ts';
import { icon, cloudIcon, terminalIcon } from '../ui/icons.ts';
import { maestroPill, rolePill } from '../ui/panel.ts';

export type PlaceName = (target: Target) => string;

const SIZE = 15;
const LINE = { stroke: 1.6 };

/**
 * A terminal shows the icon chosen for it, or its agent's when terminalIcon() finds none. Other
 * cards take the symbol of their kind, and the kind's ready glyph when it has no symbol.
 */
export function cardSymbol({ kind, terminal }: Node): string {
  if (terminal) return icon(terminalIcon(terminal.icon) ?? agentIcon(terminal.agent), SIZE, LINE);
  const { glyph, symbol } = cardTraits(kind);
  return symbol ? cloudIcon(symbol, SIZE, LINE) : glyph;
}

/** Its agent takes its conversation up again. */
export const isAgentCard = ({ terminal }: Node): boolean => codingAgent(terminal?.agent) !== null;

/**
 * A terminal either resumes its agent's conversation or starts a new shell. Other kinds may bring
 * their own words through comesBack; without them the card is said to come along as it is.
 */
export function backText(node: Node): string {
  if (node.kind === 'terminal') return isAgentCard(node) ? t('retoma a conversa') : t('shell novo na pasta');
  return cardTraits(node.kind).comesBack?.() ?? t('vai junto');
}

/**
 * The first part that the card has decides: terminal, file tree, browser, then the line of a note.
 * An empty address counts as an answer, because ?? passes over only null and undefined;
 * savedCardLine() then leaves the line out.
 */
function about(node: Node, placeName: PlaceName): string {
  const { terminal, browser, fileTree } = node;
  if (terminal) return joined(displayAgentLabel(terminal.agent), placeName(terminal.target), terminal.directory || '~');
  if (fileTree) return joined(placeName(fileTree.target), fileTree.root);
  return browser?.url ?? noteLine(node);
}

export function savedCardLine(node: Node, placeName: PlaceName): HTMLElement {
  const { id, title, terminal } = node;
  const el = h('div', 'saved-line');
  el.dataset.node = id;
  const head = h('div', 'saved-line-head');
  head.append(h('span', 'cut', title || t('Sem título')));
  // A card shows one pill at most: the maestro's hides the role, even when both are set.
  if (terminal?.maestro) head.append(maestroPill());
  else if (terminal?.role) head.append(rolePill(terminal.role.name, terminal.role.color));
  const text = h('div', 'grow');
  text.append(head);
  const told = about(node, placeName);
  if (told) text.append(h('div', 'saved-line-about cut', told));
  // The extra class sets apart the cards whose agent resumes, by the same test that backText()
  // uses for its words.
  const back = h('span', isAgentCard(node) ? 'saved-line-back agent' : 'saved-line-back', backText(node));
  el.append(drawn('saved-line-ico', cardSymbol(node)), text, back);
  return el;
}

/** From left to right, as the cards stand. */
export const savedCardLines = (nodes: readonly Node[], placeName: PlaceName): HTMLElement[] =>
  nodes.toSorted((one, other) => one.frame.x - other.frame.x).map((node) => savedCardLine(node, placeName));
