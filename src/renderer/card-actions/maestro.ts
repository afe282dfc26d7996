// What the person makes of an agent: the Maestro of a team, or one with a role in it.

import type { IntentOf } from '../../shared/intents.ts';
import { canBeMaestro } from '../../shared/maestro.ts';
import type { Node } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import type { Intents } from '../canvas/intents.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import { maestroIcon } from '../ui/icons/maestro-icons.ts';
import type { MenuItem } from '../ui/menu.ts';
import { askText } from '../ui/sheet.ts';

/** null for a card that cannot lead a team. */
export const wandOf = (node: Node): { on: boolean } | null =>
  has('maestro') && canBeMaestro(node) ? { on: node.terminal!.maestro === true } : null;

/**
 * Asks `wandOf` anew at the click rather than when the menu was built, and sends the opposite of
 * what it says. Where it gives null, nothing is sent.
 */
export function toggleMaestro(intents: Intents, board: Board, node: Node): void {
  const wand = wandOf(node);
  if (wand) intents.send(board, { kind: 'setMaestro', node: node.id, maestro: !wand.on });
}

/** Once it has come true. */
export function maestroNotice(board: Board, { node, maestro }: IntentOf<'setMaestro'>): string {
  // The card may have left the board before the intent came true; the notice then shows an empty
  // name between its quotes.
  const title = board.cards.get(node)?.node.title ?? '';
  return maestro
    ? t('Maestro ligado em "%@": ele decide quando dividir o trabalho em agentes.', title)
    : t('Maestro desligado em "%@".', title);
}

/**
 * An empty list stands for a card that cannot lead, so the result can be spread into a menu as it
 * is.
 */
export function maestroItem(intents: Intents, board: Board, node: Node): MenuItem[] {
  const wand = wandOf(node);
  const run = () => toggleMaestro(intents, board, node);
  return wand ? [{ label: 'Maestro', icon: cardIcon(CardIcon.maestro), name: 'maestro', checked: wand.on, run }] : [];
}

export function roleItem(intents: Intents, board: Board, node: Node): MenuItem[] {
  if (!has('maestro')) return [];
  // No terminal, no role and an empty name all end as '', which picks the label without a name and
  // is what `askRole` later compares with.
  const role = node.terminal?.role?.name ?? '';
  const label = role ? t('Papel: %@…', role) : t('Papel…');
  return [{ label, icon: cardIcon(CardIcon.role), name: 'role', run: () => void askRole(intents, board, node, role) }];
}

async function askRole(intents: Intents, board: Board, node: Node, role: string): Promise<void> {
  const name = await askText({
    icon: maestroIcon('idCard', 19),
    title: t('Papel de "%@"', node.title),
    message: t('Aparece no badge do terminal e o agente é avisado. Vazio tira o papel.'),
    placeholder: t('ex.: Revisor'),
    value: role,
    name: 'role',
  });
  // Undefined leaves the role alone, and so does an unchanged name. Emptying "Revisor" gives '',
  // which differs from the old name and is sent as null; a field that was empty and stays so sends
  // nothing.
  if (name !== undefined && name !== role) {
    intents.send(board, { kind: 'setRole', node: node.id, role: name || null });
  }
}
