/*
 * Gives the server palette its data and carries out its choices. Open boards supply live
 * workspaces, and `load` reads the others into a map that `data` falls back on. So `load` has to
 * finish before workspaces without a board can be found.
 */
import { report } from '../../shared/report.ts';
import { LOCAL, type Target } from '../../shared/target.ts';
import type { Workspace } from '../../shared/workspace.ts';
import { api } from '../api.ts';
import type { App } from '../app.ts';
import { cardHooks } from '../canvas/card-hooks.ts';
import { choiceInfo } from '../newterminal/choices.ts';
import { rememberedChat } from '../newterminal/sheet.ts';
import type { ServerPaletteHost } from '../server-palette.ts';
import type { PaletteMachine } from '../server-palette/sections.ts';
import { serverName, serversInGroups } from '../servers.ts';
import { WorkspaceStore } from '../store.ts';
import { closeMenu } from '../ui/menu.ts';

/** The server palette in its window. */
export function serverPaletteHost(app: App): ServerPaletteHost {
  const { canvas, servers, workspaces } = app;
  const machineName = (target: Target) => cardHooks.placeName(target);
  /** Workspaces that the window has not opened, as they were when the palette last opened. */
  const unopened = new Map<string, Workspace>();

  // This computer comes first and always counts as connected; the servers follow in the order of
  // their groups.
  const machines = (): PaletteMachine[] => [
    { target: LOCAL, name: machineName(LOCAL), state: 'connected', group: null },
    ...serversInGroups(servers).map(({ server, group }) => ({
      target: { kind: 'host' as const, alias: server.alias },
      name: serverName(server),
      state: servers.stateOf(server),
      group,
    })),
  ];

  const read = async (id: string) => {
    try {
      // Only the view is kept, as a snapshot that later patches do not reach.
      unopened.set(id, (await WorkspaceStore.open(api, id)).view);
    } catch (error) {
      report(error); // its terminals are not found, all else is
    }
  };

  return {
    data: () => ({
      machines: machines(),
      workspaces: workspaces.items.flatMap(({ id }) => canvas.boards.get(id)?.store.view ?? unopened.get(id) ?? []),
      machineName,
    }),
    destination: () => canvas.current?.store.view.name ?? '',
    async load() {
      // Cleared first, so that closed or deleted workspaces from an earlier opening do not linger.
      // The reads then run side by side, and one that fails does not stop the rest.
      unopened.clear();
      await Promise.all(workspaces.items.filter(({ id }) => !canvas.boards.has(id)).map(({ id }) => read(id)));
    },
    launch(target, program) {
      // A shell is a terminal without an agent, so it gets null and no chat. For an agent, `chat`
      // is added only when the remembered choice is on.
      const agent = program === 'shell' ? null : program;
      const chat = agent !== null && rememberedChat();
      app.terminals.create({ target, agent, title: choiceInfo(program).label, autoName: true, ...(chat && { chat }) });
    },
    goTo: (workspace, card) => app.goTo(workspace, card),
    closeOthers() {
      closeMenu();
      app.palette.close();
      app.sidebar.closePanels();
    },
    restoreKeyboard() {
      const board = canvas.current;
      // Without an active card the viewport takes the focus, so keys still reach the canvas.
      const card = board?.cards.get(board.activeId ?? '');
      if (card) canvas.focusCard(card);
      else canvas.viewport.focus({ preventScroll: true });
    },
  };
}
