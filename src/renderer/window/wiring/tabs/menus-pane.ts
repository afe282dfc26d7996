// What a card offers in the header of its pane, most used first.

import { canChat, codingAgent, namesByAI } from '../../../../shared/coding-agents.ts';
import { report } from '../../../../shared/report.ts';
import type { Node } from '../../../../shared/workspace.ts';
import { chatFaceToggle, wandTitle } from '../../../action-bar/faces.ts';
import { has } from '../../../base/features.ts';
import { t } from '../../../base/i18n.ts';
import { withKeys } from '../../../base/shortcuts.ts';
import type { Board } from '../../../canvas/board.ts';
import { cardLinks } from '../../../card-actions/link-menu.ts';
import { toggleMaestro, wandOf } from '../../../card-actions/maestro.ts';
import type { CardView } from '../../../cards/card.ts';
import { NoteCard } from '../../../notes/card.ts';
import { PortalCard } from '../../../portals/card.ts';
import { pageActions } from '../../../portals/page-actions.ts';
import type { PaneItem } from '../../../tabs/pane-button.ts';
import { TerminalCard } from '../../../terminals/card.ts';
import { CardIcon, cardIcon } from '../../../ui/icons/card-icons.ts';
import { showMenu, type MenuEntry, type MenuItem } from '../../../ui/menu.ts';
import type { Parts } from '../../parts.ts';
import type { Notes } from '../notes.ts';
import { fileItems } from './menus-file.ts';

/**
 * Picks the list by the card's class. Terminals and notes return early: terminalItems adds the
 * link and rename buttons itself, and a note gets one item whose element is a ready bar, so its
 * icon and title stay empty. Pages and all other cards start with their own buttons, and link and
 * rename follow.
 */
export function paneItems(
  app: Parts<'canvas' | 'cardActions' | 'editors' | 'extras' | 'intents' | 'keys' | 'outside' | 'terminalCommands'>,
  notes: Notes,
  board: Board,
  card: CardView,
): readonly PaneItem[] {
  if (card instanceof TerminalCard) return terminalItems(app, board, card);
  if (card instanceof NoteCard) return [{ key: 'noteBar', icon: '', title: '', element: notes.paneBar(card) }];
  const own = card instanceof PortalCard ? pageItems(card) : fileItems(app, board, card);
  return [...own, ...linkItem(app, board, card.node), renameItem(app, card)];
}

/**
 * Turns the page's menu entries into pane buttons: the entry's label becomes the button's title,
 * and a missing icon becomes an empty string. A page without an address gets only the device
 * button.
 */
function pageItems(card: PortalCard): PaneItem[] {
  const { reload, device } = pageActions(card);
  const item = (key: PaneItem['key'], { icon = '', label, run }: MenuItem): PaneItem => ({
    key,
    icon,
    title: label,
    run,
  });
  return [...(card.address ? [item('reload', reload)] : []), item('device', device)];
}

const renameItem = ({ canvas }: Parts<'canvas'>, card: CardView): PaneItem => ({
  key: 'rename',
  icon: cardIcon(CardIcon.rename),
  title: t('Renomear'),
  run: () => void canvas.rename(card),
});

/**
 * Gives a list of one or none, so that callers can spread it whether or not cables are on. The
 * count takes connections in both directions: with A to B, C to A and B to C, card A counts 2. It
 * is worked out when the items are built, whereas the menu is put together at the press.
 */
function linkItem(app: Parts<'intents'>, board: Board, node: Node): PaneItem[] {
  if (!has('cables')) return [];
  return [
    {
      key: 'link',
      icon: cardIcon(CardIcon.link),
      title: t('Ligar a outro cartão (ou desligar): o agente lê, escreve e roda comandos nos cartões ligados'),
      count: board.store.view.connections.filter(({ from, to }) => from === node.id || to === node.id).length,
      run: (button) => showMenu(linkMenu(app, board, node), { at: button.getBoundingClientRect(), name: 'pane-link' }),
    },
  ];
}

function linkMenu({ intents }: Parts<'intents'>, board: Board, node: Node): MenuEntry[] {
  const { connect, disconnect } = cardLinks(board, node, intents);
  // Keeps the header from standing over nothing when connect is empty. It is disabled, so its run
  // has nothing to do.
  const none = { label: t('Nenhum cartão para ligar'), disabled: true, run: () => {} };
  const unlinkFrom: MenuEntry = {
    label: t('Desligar de'),
    icon: cardIcon(CardIcon.unlink),
    name: 'unlink-from',
    // Hands back the list made when the menu was opened. The entry is left out below when that
    // list is empty, so the submenu has at least one row.
    submenu: () => disconnect,
  };
  return [
    { header: t('Ligar a') },
    ...(connect.length > 0 ? connect : [none]),
    ...(disconnect.length > 0 ? ['separator' as const, unlinkFrom] : []),
  ];
}

function terminalItems(
  app: Parts<'canvas' | 'cardActions' | 'editors' | 'extras' | 'intents' | 'keys' | 'outside' | 'terminalCommands'>,
  board: Board,
  card: TerminalCard,
): PaneItem[] {
  const { editors, keys, terminalCommands } = app;
  const agent = card.node.terminal?.agent;
  const items = [...faceItem(app, board, card), ...linkItem(app, board, card.node)];
  // Both a missing agent and the agent named shell leave this button out.
  if (agent && agent !== 'shell') {
    items.push({
      key: 'shell',
      icon: cardIcon(CardIcon.shellBeside),
      title: t('Shell ao lado'),
      // The press does not wait for the command; a rejected promise ends in report instead of
      // going unhandled. Duplicating, the editor menu, converting and naming by AI follow the same
      // pattern.
      run: () => void terminalCommands.shellBeside(card.id).catch(report),
    });
  }
  // The feature alone is not enough: keys must also say that it handles the action, as the button
  // does its work through keys.run.
  if (has('files') && keys.handles('fileTree')) {
    items.push({
      key: 'tree',
      icon: cardIcon(CardIcon.fileTree),
      title: withKeys(t('Árvore de arquivos da pasta do terminal, ligada a ele (⇧⌘E)')),
      run: () => keys.run({ kind: 'fileTree' }), // the press made this card the active one
    });
  }
  items.push({
    key: 'duplicate',
    icon: cardIcon(CardIcon.duplicate),
    title: withKeys(t('Duplicar (⌘D): outro terminal no mesmo servidor e pasta, com o mesmo programa')),
    run: () => void terminalCommands.duplicate(card.id).catch(report),
  });
  // Without a wand there is no button. Where there is one, its on state sets both the title and
  // the active mark, as read when the items are built.
  const wand = wandOf(card.node);
  if (wand) {
    items.push({
      key: 'maestro',
      icon: cardIcon(CardIcon.maestro),
      title: wandTitle(wand.on),
      active: wand.on,
      run: () => toggleMaestro(app.intents, board, card.node),
    });
  }
  if (has('editors')) {
    items.push({
      key: 'editor',
      icon: cardIcon(CardIcon.editor),
      title: t('Abrir a pasta do terminal no VS Code ou no Cursor (num servidor, pelo Remote-SSH)'),
      // The rectangle is read at the press, so the menu opens where the button is then, even if
      // the pane has moved since the items were built.
      run: (button) => void editors.menu(card, button.getBoundingClientRect()).catch(report),
    });
  }
  items.push(
    {
      key: 'reconnect',
      icon: cardIcon(CardIcon.reconnect),
      title: t('Reconectar'),
      run: () => card.reconnect(),
    },
    renameItem(app, card),
    ...nameItem(app, card),
  );
  return items;
}

/** The switch between an agent's chat and its terminal, or the way to have both. */
function faceItem({ extras, outside }: Parts<'extras' | 'outside'>, board: Board, card: TerminalCard): PaneItem[] {
  const agent = codingAgent(card.node.terminal?.agent);
  // An agent that can chat gets the toggle only while the chat feature is on. With it off, the
  // card falls through to the conversion check below, so at most one item with the key face comes
  // out.
  if (agent && canChat(agent) && has('chat')) {
    // Read once while the items are built. Icon and title name the face that a press leads to: a
    // card that shows its chat gets the terminal icon.
    const shows = card.showsChat;
    const pick = (on: boolean) => extras.use(({ chat }) => chat.setMode(board, card, on));
    return [
      {
        key: 'face',
        icon: cardIcon(shows ? CardIcon.terminal : CardIcon.chat),
        title: shows ? t('Ver como terminal') : t('Ver como chat'),
        element: chatFaceToggle(shows, pick),
      },
    ];
  }
  if (!has('convert') || !outside.canConvert(card.id)) return [];
  return [
    {
      key: 'face',
      icon: cardIcon(CardIcon.convert),
      title: t('Converter…'),
      run: () => void outside.confirm(card.workspaceId, card.id, card.node.title).catch(report),
    },
  ];
}

function nameItem({ cardActions }: Parts<'cardActions'>, card: TerminalCard): PaneItem[] {
  const { terminal } = card.node;
  // Needs the feature, a terminal on the node and a yes from namesByAI; if one of them fails, the
  // empty list adds nothing to the header.
  if (!has('chatNaming') || !terminal || !namesByAI(terminal)) return [];
  return [
    {
      key: 'nameByAI',
      icon: cardIcon(CardIcon.nameByAI),
      title: t('Renomear com IA: um nome curto pelo que você escreveu'),
      active: card.naming,
      run: () => void cardActions.nameByAI(card).catch(report),
    },
  ];
}
