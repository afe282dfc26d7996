/*
 * Builds the palette's list anew on each call, so it fits the features, groups and workspaces of
 * that moment. A fixed table is filtered first, by what the engine has announced and by which key
 * actions can be handled now. Undo commands go in front of it, groups and workspaces behind. The
 * finished list then passes through the tabs, if the late parts are loaded, and they may answer
 * with another one.
 */
import type { KeyAction } from '../../shared/keymap.ts';
import { report } from '../../shared/report.ts';
import { docsURL } from '../../shared/site.ts';
import { has } from '../base/features.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { leaderKey } from '../base/shortcuts.ts';
import type { CardTool } from '../canvas/gestures/card-tools.ts';
import { alignmentTitle } from '../canvas/reading/organizer.ts';
import { ALIGNMENTS } from '../geometry/tile-arrange.ts';
import type { PaletteCommand } from '../ui/palette.ts';
import type { Parts, WindowParts } from './parts.ts';
import { saveSelectedGroup } from './wiring/save-selected-group.ts';

/**
 * An entry of the fixed table, before it is filtered and turned into a palette command. `keys` is
 * only text to show: changing it here binds nothing. The kind of `run` matters for the filter, as
 * a key action is offered only while `keys` handles it, whereas a function is held back by its
 * `feature` alone.
 */
interface Command {
  id: string;
  label: string;
  /** The shortcut as shown. `leader` stands for the leader chord. */
  keys?: string;
  /** The key action of the shortcut, or what the command does when it has none. */
  run: KeyAction | (() => void);
  /** The engine must have announced it. */
  feature?: string;
}

/**
 * Groups and workspaces are shown with their position as a digit, 1 to 9. A tenth would need a
 * shortcut of two digits, so the rest are left out.
 */
const MOST = 9;
const toCard = (direction: string) => `${t('Ir para o Cartão')} › ${direction}`;

/** None in a build that knows no documentation. */
function documentation(): Command[] {
  // Worked out at each listing, because it depends on the language in use. The `!` in `run` holds
  // because the command is handed out only when there is an address.
  const address = docsURL(currentLanguage());
  const run = () => void native().openExternal(address!).catch(report);
  return address ? [{ id: 'docs', label: t('Documentação do Kestrun'), run }] : [];
}

/**
 * Lists everything the window could offer, without asking whether it is possible now: `commands`
 * does that through `feature` and `run`. The entries keep this order in the palette's list. The
 * type names just the parts used here, so a new entry that needs another part has to add it there.
 */
function fixed(
  app: Parts<
    'canvas' | 'cardActions' | 'extras' | 'organizer' | 'preferences' | 'settings' | 'sidebar' | 'toasts' | 'tools'
  >,
): Command[] {
  const { canvas, cardActions, organizer, tools } = app;
  // One command for each alignment the geometry knows, so a new one appears here by itself. They
  // have neither a feature nor a key action, and therefore pass the filter at any time.
  const alignments = ALIGNMENTS.map((alignment) => ({
    id: `align-${alignment}`,
    label: `${t('Alinhar')} › ${alignmentTitle(alignment)}`,
    run: () => organizer.align(alignment),
  }));
  /** The card is then clicked or drawn into being, or takes a free place. */
  const placed = (tool: CardTool) => () => {
    // Runs when the command is picked. `placed('draw')` in the table only prepares this function,
    // so listing the commands does not change the tool.
    tools.choose(tool);
    app.toasts.show(t('Clique no lugar do cartão ou desenhe o tamanho; ↩ escolhe um lugar livre.'));
  };
  return [
    { id: 'newTerminal', label: t('Novo terminal…'), keys: 'Ctrl⇧T', run: { kind: 'newTerminal' } },
    { id: 'newNote', label: t('Nova nota'), keys: 'leader D', run: { kind: 'newNote' } },
    {
      id: 'newTree',
      label: t('Nova árvore de arquivos'),
      keys: 'F',
      run: placed('fileTree'),
      feature: 'files',
    },
    {
      id: 'treeForTerminal',
      label: t('Árvore de Arquivos da Pasta'),
      keys: 'Ctrl⇧E',
      run: { kind: 'fileTree' },
      feature: 'files',
    },
    { id: 'shellBeside', label: t('Shell ao Lado'), keys: 'leader S', run: { kind: 'shellBeside' } },
    { id: 'find', label: t('Buscar'), keys: 'Ctrl⇧F', run: { kind: 'find' } },
    { id: 'clearTerminal', label: t('Limpar'), keys: 'leader K', run: { kind: 'clearTerminal' } },
    {
      id: 'serverPalette',
      label: t('Abrir em um servidor…'),
      keys: 'Ctrl⇧K',
      run: { kind: 'serverPalette' },
      feature: 'tabs',
    },
    { id: 'fontBigger', label: t('Fonte maior'), keys: 'leader =', run: { kind: 'terminalFont', delta: 1 } },
    { id: 'fontSmaller', label: t('Fonte menor'), keys: 'leader -', run: { kind: 'terminalFont', delta: -1 } },
    {
      id: 'organize',
      label: t('Organizar (de novo: para leitura)'),
      keys: 'leader T',
      run: { kind: 'organize' },
    },
    { id: 'organizeReading', label: t('Organizar para Leitura'), keys: 'leader R', run: { kind: 'organizeReading' } },
    ...alignments,
    { id: 'nextNode', label: t('Próximo elemento'), keys: 'Ctrl⇥', run: { kind: 'adjacentNode', step: 1 } },
    { id: 'prevNode', label: t('Elemento anterior'), keys: 'Ctrl⇧⇥', run: { kind: 'adjacentNode', step: -1 } },
    { id: 'walkNext', label: t('Seguir a conexão'), keys: 'leader .', run: { kind: 'walkConnection', step: 1 } },
    { id: 'walkBack', label: t('Voltar pela conexão'), keys: 'leader ,', run: { kind: 'walkConnection', step: -1 } },
    { id: 'focusSelected', label: t('Focar no elemento'), keys: 'leader E', run: { kind: 'focusSelected' } },
    { id: 'zoomSelection', label: t('Zoom para Seleção'), keys: 'leader Z', run: { kind: 'zoomSelection' } },
    {
      id: 'cardLeft',
      label: toCard(t('À Esquerda')),
      keys: 'leader ←',
      run: { kind: 'goToCard', direction: 'left' },
    },
    {
      id: 'cardRight',
      label: toCard(t('À Direita')),
      keys: 'leader →',
      run: { kind: 'goToCard', direction: 'right' },
    },
    { id: 'cardUp', label: toCard(t('Acima')), keys: 'leader ↑', run: { kind: 'goToCard', direction: 'up' } },
    { id: 'cardDown', label: toCard(t('Abaixo')), keys: 'leader ↓', run: { kind: 'goToCard', direction: 'down' } },
    { id: 'newPortal', label: t('Novo portal'), keys: 'P', run: placed('portal'), feature: 'portals' },
    { id: 'newDraw', label: t('Novo Draw'), keys: 'X', run: placed('draw'), feature: 'draw' },
    { id: 'newWorkspace', label: t('Novo workspace…'), keys: 'Ctrl⇧N', run: { kind: 'newWorkspace' } },
    { id: 'delete', label: t('Apagar o selecionado'), keys: 'Ctrl⇧W', run: { kind: 'deleteSelected' } },
    { id: 'duplicate', label: t('Duplicar Terminal'), keys: 'Ctrl⇧D', run: { kind: 'duplicate' } },
    {
      id: 'sidebar',
      label: t('Mostrar ou esconder a barra lateral'),
      keys: 'Ctrl⇧S',
      run: { kind: 'toggleSidebar' },
    },
    { id: 'fit', label: t('Ver tudo'), keys: 'Ctrl\u20090', run: { kind: 'zoomFit' } },
    { id: 'zoomIn', label: t('Aproximar'), keys: 'Ctrl=', run: { kind: 'zoomIn' } },
    { id: 'zoomOut', label: t('Afastar'), keys: 'Ctrl-', run: { kind: 'zoomOut' } },
    { id: 'actual', label: t('Tamanho real'), keys: 'leader 0', run: { kind: 'zoomActual' } },
    { id: 'next', label: t('Próximo workspace'), keys: 'Ctrl⇧PgDn', run: { kind: 'nextWorkspace' } },
    { id: 'group', label: t('Agrupar'), keys: 'Ctrl⇧G', run: { kind: 'group' }, feature: 'groups' },
    { id: 'ungroup', label: t('Desagrupar'), keys: 'leader G', run: { kind: 'ungroup' }, feature: 'groups' },
    {
      id: 'folder',
      label: `${t('Juntar em pasta')} / ${t('Espalhar')}`,
      keys: 'leader P',
      run: { kind: 'folderToggle' },
      feature: 'folders',
    },
    {
      id: 'blur',
      label: t('Desfocar / Remover desfoque'),
      // The board is looked up when the command runs, not when it is listed, so it acts on the one
      // open by then. With no board open it does nothing.
      run: () => canvas.current && cardActions.toggleBlur(canvas.current, canvas.current.chosen.selection),
      feature: 'blur',
    },
    { id: 'connect', label: t('Iniciar conexão'), keys: 'Ctrl⇧L', run: { kind: 'connect' }, feature: 'cables' },
    { id: 'newServer', label: t('Novo servidor…'), run: () => app.sidebar.editServer(null), feature: 'servers' },
    {
      id: 'setup',
      label: t('Configurar este computador…'),
      // The setup belongs to the parts that load late, so it is reached through `extras.use` and
      // not held here.
      run: () => app.extras.use(({ setup }) => setup.open()),
      feature: 'setup',
    },
    { id: 'attention', label: t('Agora'), keys: 'Ctrl⇧O', run: { kind: 'overview' }, feature: 'attention' },
    {
      id: 'nextAttention',
      label: t('Próximo que Precisa de Você'),
      keys: 'leader J',
      run: { kind: 'nextAttention' },
      feature: 'attention',
    },
    { id: 'prev', label: t('Workspace anterior'), keys: 'Ctrl⇧PgUp', run: { kind: 'prevWorkspace' } },
    { id: 'settings', label: t('Ajustes'), keys: 'Ctrl,', run: { kind: 'settings' } },
    {
      id: 'checkUpdates',
      label: t('Procurar Atualizações…'),
      // The page is opened before the check is asked for, so the person is already looking at the
      // place for updates.
      run: () => {
        app.settings.open('updates');
        app.extras.use(({ updates }) => updates.watch.check());
      },
    },
    ...documentation(),
    { id: 'focusMode', label: t('Modo foco'), keys: 'Ctrl⇧↵', run: { kind: 'focusMode' } },
    { id: 'standardMode', label: t('Modo padrão'), keys: 'leader ↵', run: { kind: 'standardMode' } },
    {
      id: 'chatToggle',
      label: t('Alternar Chat e Terminal'),
      keys: 'Ctrl⇧J',
      run: { kind: 'chatToggle' },
      feature: 'chat',
    },
    {
      id: 'allSessions',
      label: t('Todas as sessões'),
      keys: 'Ctrl⇧H',
      run: { kind: 'allSessions' },
      feature: 'history',
    },
    {
      id: 'history',
      label: t('Histórico deste workspace'),
      keys: 'Ctrl⇧Y',
      run: { kind: 'history' },
      feature: 'history',
    },
    {
      id: 'savedGroups',
      label: t('Grupos Salvos do Workspace'),
      keys: 'leader Y',
      run: { kind: 'savedGroups' },
      feature: 'savedGroups',
    },
    { id: 'saveGroup', label: t('Salvar grupo…'), run: () => saveSelectedGroup(app), feature: 'savedGroups' },
    { id: 'cloud', label: t('Contas na nuvem'), keys: 'leader U', run: { kind: 'cloud' }, feature: 'cloud' },
    {
      id: 'newCloudAccount',
      label: t('Nova conta'),
      // `null` stands where an existing account would be given, as with `editServer(null)` for a
      // new server.
      run: () => app.extras.use(({ cloud }) => cloud.edit(null)),
      feature: 'cloud',
    },
    {
      id: 'theme',
      label: `${t('Aparência')}: ${t('Claro')} / ${t('Escuro')}`,
      // Reads the theme the page shows at that moment, not the stored preference. Light turns to
      // dark; anything else, a missing value included, turns to light.
      run: () =>
        app.preferences.update({ appearance: document.documentElement.dataset.theme === 'light' ? 'dark' : 'light' }),
    },
  ];
}

/** The commands of this moment: what the engine and the window can do now, the groups, and the workspaces. */
export function commands(app: WindowParts): PaletteCommand[] {
  // `keys` is used twice: to ask whether an action can be handled now, and later to run it.
  const { keys, undo, groups, switching, workspaces } = app;
  const leader = leaderKey();
  // Both conditions must hold. `group` needs the `groups` feature and a handler for its action;
  // `checkUpdates` names no feature and runs a function, so it stays in.
  const offered = fixed(app).filter(
    ({ feature, run }) => (!feature || has(feature)) && (typeof run === 'function' || keys.handles(run.kind)),
  );
  // The ids of groups and workspaces get a prefix, which keeps them apart from each other and from
  // the fixed ones. The word `leader` in a shortcut is replaced by the real chord, and a command
  // without a shortcut gets an empty text. The third group shows Alt+3, the third workspace the
  // leader chord and 3.
  const all = [
    ...undo.commands(),
    ...offered.map(({ id, label, keys: shown = '', run }) => ({
      id,
      label,
      keys: shown.replace('leader', leader),
      run: typeof run === 'function' ? run : () => keys.run(run),
    })),
    ...groups.groups.slice(0, MOST).map(({ id, name }, index) => ({
      id: `group-${id}`,
      label: `${t('Grupo')}: ${name}`,
      keys: `Alt+${index + 1}`,
      run: () => groups.click(id, true),
    })),
    ...workspaces.items.slice(0, MOST).map(({ id, name }, index) => ({
      id: `ws-${id}`,
      label: t('Ir ao workspace %@', name),
      keys: `${leader} ${index + 1}`,
      // Only asks for the switch, by id: the position counts for the shortcut shown, not for what
      // is opened.
      run: () => switching.request(id),
    })),
  ];
  // Before the late parts are loaded there are no tabs to ask, and the list goes out as it is.
  return app.extras.now?.tabs.commands(all) ?? all;
}
