// The menu of a card, for it alone or for the whole selection. Which entries there are depends on the cards, on what the
// engine can do, and on what this window shows; their order is fixed.

import { codingAgent, namesByAI } from '../../../shared/coding-agents.ts';
import { folderShownBy, isCard } from '../../../shared/folders.ts';
import { report } from '../../../shared/report.ts';
import type { Point } from '../../../shared/workspace.ts';
import { TEXT_EDITOR_ICON } from '../../action-bar/faces.ts';
import { FileCard } from '../../attachments/card.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import type { Board } from '../../canvas/board.ts';
import { policyEntries } from '../../card-actions/agent-policy.ts';
import { hasFolder } from '../../card-actions/code-editors.ts';
import { linkEntries } from '../../card-actions/link-menu.ts';
import { maestroItem, roleItem } from '../../card-actions/maestro.ts';
import type { CardView } from '../../cards/card.ts';
import { NoteCard } from '../../notes/card.ts';
import { TerminalCard } from '../../terminals/card.ts';
import { boardIcon } from '../../ui/icons.ts';
import { CardIcon, cardIcon } from '../../ui/icons/card-icons.ts';
import { showMenu, withIcon, type MenuEntry, type MenuItem, type Submenu } from '../../ui/menu.ts';
import { revealLabel } from '../../ui/reveal.ts';
import type { Parts, WindowParts } from '../parts.ts';
import { accountEntries } from './account-menu.ts';
import { treeBeside } from './new-tree.ts';
import { sendFileEntries } from './send-file.ts';

/**
 * What run returns is dropped, so an entry may start something asynchronous. The extra fields are
 * spread last and win over the ones set here.
 */
const item = (icon: keyof typeof CardIcon, label: string, run: () => unknown, more?: Partial<MenuItem>): MenuItem => ({
  label,
  icon: cardIcon(CardIcon[icon]),
  run: () => void run(),
  ...more,
});

/**
 * The entries come from a function, so a caller can leave the work of making them to the menu. The
 * name tells submenus apart: the tests find an open one by it.
 */
const submenu = (icon: keyof typeof CardIcon, label: string, name: string, entries: Submenu['submenu']): Submenu => ({
  label,
  icon: cardIcon(CardIcon[icon]),
  name,
  submenu: entries,
});

/** The list of code editors may come late: when the person has gone on to other cards, the menu does not show. */
export async function cardMenu(app: WindowParts, card: CardView, at: Point, tab = false): Promise<void> {
  const { canvas } = app;
  const board = canvas.current;
  if (!board) return;
  // The menu is for the whole selection only when the clicked card belongs to it. With a and b
  // selected, a click on a gives [a, b], while a click on c gives [c].
  const ids =
    board.chosen.selection.size > 1 && board.chosen.selection.has(card.id) ? [...board.chosen.selection] : [card.id];
  const shared = await cardItems(app, board, card, ids);
  const { selection } = board.chosen;
  // Equal size and every id present together mean the same set. For ids [a], a selection of {a, b}
  // fails on size and {b} fails on the id. So a lone card has to be selected by now, or its menu
  // does not show.
  const stillChosen = selection.size === ids.length && ids.every((id) => selection.has(id));
  if (canvas.current !== board || !stillChosen) return;
  const remove = ids.length === 1 ? t('Excluir…') : t('Excluir %lld terminais…', ids.length);
  // "Focar" is for the clicked card even when several are selected. Deletion outside a tab works
  // on the selection, not on ids; the check above has just made sure that the two are the same.
  const entries: MenuEntry[] = [
    item('focusOn', t('Focar'), () => canvas.moves.focusOn(card)),
    ...(ids.length === 1
      ? viewEntries(app, board, card)
      : [item('standard', t('Modo padrão'), () => canvas.standard.formatSelection())]),
    'separator',
    ...organizerEntries(app, ids),
    ...shared,
    item('delete', remove, tab ? () => canvas.closeCard(card) : app.deleteSelection, { danger: true }),
  ];
  showMenu(entries, { at, name: 'card' });
}

function viewEntries({ canvas, folders }: Parts<'canvas' | 'folders'>, board: Board, card: CardView): MenuEntry[] {
  // A text, for one, gets none of these entries, only the "Focar" that cardMenu puts before them.
  if (!isCard(card.node)) return [];
  const { focus, standard } = canvas;
  // A card that is away from the canvas can only be put back; the other views are not offered
  // until then.
  if (board.away.isAway(card.id)) return [item('putBack', t('Devolver ao canvas'), () => focus.putBackCard(card))];
  const entries: MenuEntry[] = [
    item('focus', t('Modo foco'), () => focus.lift(card)),
    item('standard', t('Modo padrão'), () => {
      standard.clickSelection = null;
      standard.toggle(card.id);
    }),
  ];
  // Null covers both an engine without folders and a card that no folder shows, and leaves out the
  // two folder entries.
  const folder = has('folders') ? folderShownBy(board.store.view, card.id) : null;
  if (folder === null) return entries;
  return [
    ...entries,
    item('takeOutOfFolder', t('Tirar da pasta'), () => folders.takeOut(board, card.id)),
    item('spread', t('Espalhar'), () => folders.spread(board, folder)),
  ];
}

function organizerEntries({ organizer }: Parts<'organizer'>, ids: readonly string[]): MenuEntry[] {
  // The keys are translated labels, so they must stay the same texts that the organizer gives its
  // entries; otherwise an entry finds no icon here.
  const icons = {
    [t('Organizar para leitura')]: cardIcon(CardIcon.arrangeForReading),
    [t('Organizar')]: cardIcon(CardIcon.arrange),
    [t('Alinhar')]: cardIcon(CardIcon.align),
  };
  return organizer.menuEntries(ids).map((entry) => withIcon(entry, icons));
}

/** What a card's menu holds wherever the card shows. */
export async function cardItems(
  app: WindowParts,
  board: Board,
  card: CardView,
  ids: readonly string[],
): Promise<MenuEntry[]> {
  const { canvas, cardActions, editors, intents, moves } = app;
  const one = ids.length === 1;
  // Set only when the menu is for one card. Entries that make sense for several use the list below
  // instead.
  const terminal = one && card instanceof TerminalCard ? card : null;
  // An id that is no longer on the board gives undefined, which the filter drops together with the
  // cards that are not terminals.
  const terminals = ids.map((id) => board.cards.get(id)).filter((other) => other instanceof TerminalCard);
  // The only wait in this function, made before anything is added. Null means that there is no
  // submenu at all; an empty list still makes one.
  const editorEntries = one && hasFolder(card) && has('editors') ? await editors.menuEntries(card) : null;
  const entries: MenuEntry[] = [];
  if (one) entries.push(item('rename', t('Renomear…'), () => canvas.rename(card)));
  if (terminal) entries.push(...terminalItems(app, board, terminal));
  if (editorEntries) entries.push(submenu('editor', t('Abrir no editor'), 'editors', () => editorEntries));
  if (terminal) entries.push(...maestroItem(app.intents, board, card.node), ...pinItem(app, board, terminal));
  // Texts and other cards in the selection are passed over: for shell, claude and text, two cards
  // reconnect.
  if (terminals.length > 0) {
    entries.push(item('reconnect', t('Reconectar'), () => terminals.forEach((other) => other.reconnect())));
  }
  // Kept apart from the terminal entries above so that "Reconectar", which a selection of several
  // cards also has, keeps its place between them.
  if (terminal) {
    entries.push(...resumeItem(app, terminal), ...accountItem(app, board, terminal));
    entries.push(...identityItems(app, board, terminal));
  }
  if (one && card instanceof FileCard && has('files')) {
    const to = submenu('send', t('Enviar para'), 'send-file', () => sendFileEntries(app, board, card));
    // Without a terminal on the board there is nowhere to send the file, so the entry stays
    // visible but disabled.
    entries.push({ ...to, disabled: board.terminals.length === 0 });
  }
  // One file among the cards is enough to offer this, and then all the ids are copied, not just
  // the files.
  if (has('copyNodes') && ids.some((id) => board.cards.get(id) instanceof FileCard)) {
    const title = t(
      'O arquivo vai para a área de transferência: cole numa pasta, num chat ou num e-mail (no canvas, Ctrl+V cola o cartão)',
    );
    const more = { name: 'copy-file', hint: 'Ctrl C', title };
    entries.push(item('copyFile', t('Copiar'), () => app.copies.copy(board, ids), more));
  }
  if (one && card instanceof FileCard && card.canEdit) entries.push(fileViewItem(app, board, card));
  if (one && cardActions.canReveal(card)) {
    entries.push(item('reveal', revealLabel(), () => cardActions.reveal(card), { name: 'reveal' }));
  }
  if (one && card instanceof NoteCard) {
    // Until the extras are there the submenu is empty; in the same way, the portal entries below
    // are left out.
    entries.push(submenu('format', t('Formatar'), 'note-format', () => app.extras.now?.notes.menu(card) ?? []));
  }
  if (one) entries.push(...(app.extras.now?.portals.menuItems(card) ?? []));
  if (one && has('cables')) entries.push(...linkEntries(board, card.node, intents));
  // Added even if neither entry below follows. In cardMenu the delete entry comes next, so the
  // divider still has something after it, as in the test's menu of the pinned Maestro.
  entries.push('separator');
  if (has('move')) {
    const label = one ? t('Mover para workspace') : t('Mover %lld cartões para workspace', ids.length);
    entries.push(submenu('moveToWorkspace', label, 'move', () => moves.entries(board, ids)));
  }
  const blurrable = cardActions.blurrable(board, ids);
  if (blurrable.length > 0) {
    // Asked only about the cards that can be blurred, so a text in the selection has no say in
    // whether the entry blurs or unblurs.
    const blurred = cardActions.allBlurred(board, blurrable);
    const label = blurred ? t('Remover desfoque') : t('Desfocar');
    entries.push(item(blurred ? 'unblur' : 'blur', label, () => cardActions.toggleBlur(board, ids)));
  }
  return entries;
}

function terminalItems(
  app: Parts<'canvas' | 'cardActions' | 'extras' | 'outside' | 'terminalCommands'>,
  board: Board,
  card: TerminalCard,
): MenuEntry[] {
  const { cardActions, outside, terminalCommands } = app;
  const spec = card.node.terminal;
  const entries: MenuEntry[] = [];
  // A Maestro is left out by namesByAI, even with the feature on.
  if (has('chatNaming') && spec && namesByAI(spec)) {
    const title = t('O agente das tarefas (Ajustes › Agentes) dá um nome curto ao cartão pelo que você escreveu nele.');
    // Disabled while a name is already on its way, so it is not asked for twice.
    const more = { name: 'name-ai', disabled: card.naming, title };
    entries.push(item('nameByAI', t('Renomear com IA'), () => cardActions.nameByAI(card), more));
  }
  if (has('chat') && card.canChat) {
    // Read when the menu is built, so the entry does what its label says even if the card has
    // switched since.
    const shows = card.showsChat;
    const run = () => app.extras.use(({ chat }) => chat.setMode(board, card, !shows));
    const label = shows ? t('Ver como terminal') : t('Ver como chat');
    entries.push(item(shows ? 'terminal' : 'chat', label, run, { hint: 'Ctrl⇧J' }));
  } else if (has('convert') && outside.canConvert(card.id)) {
    entries.push(item('convert', t('Converter…'), () => outside.confirm(card.workspaceId, card.id, card.node.title)));
  }
  // Conversion is offered only to a card that was not given the chat switch above, so a menu never
  // holds both.
  entries.push(item('duplicate', t('Duplicar'), () => terminalCommands.duplicate(card.id), { hint: 'Ctrl⇧D' }));
  if (has('files')) {
    entries.push(item('fileTree', t('Árvore de Arquivos da Pasta'), () => treeBeside(app, card), { hint: 'Ctrl⇧E' }));
  }
  // Only the agent 'shell' itself leaves this out. A null agent gets it, as does a card without a
  // terminal spec: the test's card "top" has agent null and shows the entry.
  if (spec?.agent !== 'shell') {
    entries.push(item('shellBeside', t('Shell ao lado'), () => terminalCommands.shellBeside(card.id)));
  }
  return entries;
}

/** A text file shows as the card of a file, or in its editor. */
function fileViewItem(app: Parts<'extras'>, board: Board, card: FileCard): MenuItem {
  // A file whose editor field is missing counts as shown as a card.
  const edits = card.file.editor === true;
  return {
    label: edits ? t('Ver como arquivo') : t('Abrir no editor de texto'),
    icon: edits ? boardIcon('doc', 16, { stroke: 1.6 }) : TEXT_EDITOR_ICON,
    name: 'file-view',
    // The promise is dropped inside the callback, so its failure is caught there and does not
    // reach extras.use.
    run: () => app.extras.use(({ fileCards }) => void fileCards.setView(board, card, !edits).catch(report)),
  };
}

function pinItem({ canvas, intents }: Parts<'canvas' | 'intents'>, board: Board, { node }: TerminalCard): MenuEntry[] {
  // A pin belongs to a group, so a card without one has nothing to be pinned to. The entry is also
  // left out in tabs mode.
  if (!node.group || !has('groupPin') || canvas.tabsMode) return [];
  const pinned = node.pinned === true;
  const title = t(
    'Um clique no grupo na barra de grupos abre este cartão depois dos alertas, antes do que está rodando e do Maestro. Um por grupo.',
  );
  const label = pinned ? t('Desafixar do grupo') : t('Fixar no grupo');
  // Sends the opposite of what the card was when the menu was built, in keeping with the label.
  const run = () => intents.send(board, { kind: 'setPinned', node: node.id, pinned: !pinned });
  // The name is the same for pinning and unpinning, so the entry can be found in either state.
  return [item(pinned ? 'unpin' : 'pin', label, run, { name: 'pin', title })];
}

function resumeItem({ cardActions }: Parts<'cardActions'>, card: TerminalCard): MenuEntry[] {
  if (!has('resumeCommand')) return [];
  // Only the explanation depends on the chat; the entry runs the same command for both.
  const title = card.showsChat
    ? t(
        'Para o chat deste cartão e abre a mesma conversa na tela do agente, num terminal do servidor (SSH, Termius…). De volta ao Kestrun, feche essa tela antes de usar o chat.',
      )
    : t('Abre a sessão deste cartão num terminal do servidor (SSH, Termius…), também de dentro de outro tmux.');
  const run = () => cardActions.copyResumeCommand(card);
  return [item('copyFile', t('Copiar comando para retomar'), run, { name: 'resume-command', title })];
}

function accountItem(app: Parts<'accounts' | 'intents'>, board: Board, card: TerminalCard): MenuEntry[] {
  // Made at once and not when the submenu opens, because an empty list has to hide the entry. A
  // plain shell gets none.
  const accounts = accountEntries(app, board, card);
  const title = t('Em que conta do agente este cartão roda (o login e a cobrança).');
  return accounts.length > 0 ? [{ ...submenu('role', t('Conta'), 'account', () => accounts), title }] : [];
}

/** What identifies the card's session, for use elsewhere, and what agents may do in it. */
function identityItems(
  app: Parts<'cardActions' | 'intents' | 'outside' | 'servers'>,
  board: Board,
  card: TerminalCard,
): MenuEntry[] {
  const { cardActions, outside } = app;
  // This looks at the card's own settings only. An agent that someone started by hand in a shell
  // is known through outside.agent instead.
  const agent = codingAgent(card.node.terminal?.agent) !== null;
  // The list from roleItem is added to below, so it has to be a new one for each call.
  const entries: MenuEntry[] = roleItem(app.intents, board, card.node);
  // Either kind of agent has a session to copy, whereas the diagnostic further down needs the
  // agent to be the card's own.
  if (has('alertDiagnostic') && (agent || outside.agent(card.id) !== null)) {
    entries.push(item('sessionID', t('Copiar ID da sessão'), () => cardActions.copySessionID(card.id)));
  }
  if (has('terminal.cwd')) {
    const title = t('A pasta em que o terminal está agora, com o caminho inteiro (na máquina do cartão)');
    entries.push(item('folderPath', t('Copiar caminho da pasta'), () => cardActions.copyFolderPath(card), { title }));
  }
  if (has('alertDiagnostic') && agent) {
    const run = () => cardActions.copyAlertDiagnostic(card.id);
    entries.push(item('diagnostic', t('Copiar diagnóstico dos alertas'), run));
  }
  entries.push(...policyEntries(board, card.node, app));
  // The divider comes along only with something to divide, so a card with none of these entries
  // leaves no gap in the menu.
  return entries.length > 0 ? ['separator', ...entries] : [];
}
