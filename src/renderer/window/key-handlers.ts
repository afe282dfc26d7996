/*
 * Maps kinds of key action to calls on the window's parts. `KeyActions` looks the handler up by
 * the action's kind and calls it with the whole action, from which some handlers take a number, a
 * step or a direction. By then it has dealt with sheets, menus and the tabs, so the handlers do
 * not check for them again. Handlers return nothing: where a call gives a promise, its failure
 * goes to `report`.
 */
import { report } from '../../shared/report.ts';
import { commands } from './commands.ts';
import type { KeyHandlers } from './key-actions.ts';
import type { WindowParts } from './parts.ts';
import { newNote } from './wiring/new-note.ts';
import { treeForTerminal } from './wiring/new-tree.ts';
import { newWorkspace, stepWorkspace } from './wiring/workspaces.ts';

/** What each shortcut does in the window. */
export function keyHandlers(app: WindowParts): KeyHandlers {
  // Taken out once, when the table is built. What changes later, such as `canvas.current`, is read
  // inside the handlers.
  const { canvas, clipboard, grouping, navigator, organizer, switching, terminalCommands, workspaces } = app;
  return {
    // cards
    newTerminal: () => app.terminals.open(),
    newNote: () => newNote(app),
    deleteSelected: () => app.deleteSelection(),
    duplicate: () => void terminalCommands.duplicate().catch(report),
    shellBeside: () => void terminalCommands.shellBeside().catch(report),
    fileTree: () => treeForTerminal(app),
    find: () => terminalCommands.find(),
    // The chat is a late part, so the key goes through `extras.use`, like the cloud and the saved
    // groups below.
    chatToggle: () => app.extras.use(({ chat }) => chat.toggle()),
    clearTerminal: () => terminalCommands.clear(),
    terminalFont: ({ delta }) => void terminalCommands.changeFont(delta).catch(report),
    group: () => grouping.group(),
    ungroup: () => grouping.ungroup(),
    folderToggle: () => app.folders.toggle(),
    connect: () => canvas.startLinking(),
    focusMode: () => app.modes.focus(),
    standardMode: () => app.modes.standard(),
    organize: () => organizer.organizeSelection(),
    organizeReading: () => organizer.forReading(),

    // going somewhere
    adjacentNode: ({ step }) => navigator.adjacent(step),
    walkConnection: ({ step }) => navigator.walk(step),
    goToCard: ({ direction }) => navigator.goTo(direction),
    focusSelected: () => navigator.focusSelected(),
    zoomSelection: () => navigator.zoomSelection(),
    focusTerminal: ({ index }) => {
      // Without a board, or without a terminal at that place, the key does nothing.
      const card = canvas.current?.terminalAt(index);
      if (card) canvas.moves.focusOn(card);
    },
    goToGroup: ({ index }) => {
      // The action counts from 1 and the list from 0: index 1 takes `groups[0]`. An index past the
      // end gives undefined and is ignored.
      const group = app.groups.groups[index - 1];
      if (group) app.groups.click(group.id, true);
    },
    workspace: ({ index }) => {
      // Counted from 1 as for groups: index 3 takes `items[2]`.
      const workspace = workspaces.items[index - 1];
      if (workspace) switching.request(workspace.id);
    },
    // Both directions share one function; the sign says which way.
    nextWorkspace: () => stepWorkspace(app, 1),
    prevWorkspace: () => stepWorkspace(app, -1),
    nextAttention: () => app.attention.next(),
    newWorkspace: () => newWorkspace(app),

    // the view
    toggleSidebar: () => app.sidebar.toggle(),
    // The same step as the zoom buttons in the page, so change both together.
    zoomIn: () => canvas.view.zoomStep(0.1),
    zoomOut: () => canvas.view.zoomStep(-0.1),
    zoomFit: () => canvas.moves.zoomToFit(),
    zoomActual: () => canvas.view.zoomTo(1),
    // The commands are built anew on each press, so the palette gets them as they stand now.
    palette: () => app.palette.toggle(commands(app)),
    serverPalette: () => app.serverPalette.toggle(),
    settings: () => app.settings.open(),
    history: () => app.history.togglePanel(),
    cloud: () => app.extras.use(({ cloud }) => cloud.togglePanel()),
    savedGroups: () => app.extras.use(({ savedGroups }) => savedGroups.togglePanel()),
    overview: () => app.attention.bell.toggle(),
    allSessions: () => app.history.toggleSessions(),

    // text
    copy: ({ insert }) => void clipboard.copy(insert).catch(report),
    paste: () => void clipboard.paste().catch(report),
    selectAll: () => clipboard.selectAll(),
  };
}
