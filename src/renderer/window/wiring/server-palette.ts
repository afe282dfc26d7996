/*
 * Builds the object through which the server palette reads the window and acts on it. data() puts
 * a snapshot together from what is already in memory, so it leaves out workspaces and closed cards
 * that have not been read. load() does the fetching, and launch(), goTo() and closeOthers() hand
 * the palette's wishes on to the terminals, the window and its panels.
 */
import { LOCAL, type Target } from '../../../shared/target.ts';
import { choiceInfo } from '../../agents/choices.ts';
import { bellRows } from '../../attention/rows.ts';
import { api } from '../../base/api.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { serverName, serversInGroups } from '../../machines/book.ts';
import { rememberedChat } from '../../new-terminal/sheet.ts';
import type { PaletteMachine } from '../../server-palette/sections.ts';
import type { ServerPaletteHost } from '../../server-palette/server-palette.ts';
import { closeMenu } from '../../ui/menu.ts';
import type { WindowParts } from '../parts.ts';
import { closeSidePanels } from '../side-panels.ts';

/** The server palette in its window. */
export function serverPaletteHost(app: WindowParts): ServerPaletteHost {
  const { attention, canvas, history, servers, workspaces } = app;
  // Ids of the open workspaces first, then of the archived ones, since closed cards can belong to
  // either.
  const withHistory = (): string[] => [...workspaces.items, ...history.archived].map(({ id }) => id);
  const machineName = (target: Target) => cardHooks.placeName(target);

  const machines = (): PaletteMachine[] => [
    { target: LOCAL, name: machineName(LOCAL), state: 'connected', group: null },
    ...serversInGroups(servers).map(({ server, group }) => ({
      target: { kind: 'host' as const, alias: server.alias },
      name: serverName(server),
      state: servers.stateOf(server),
      group,
    })),
  ];

  return {
    data: () => ({
      machines: machines(),
      workspaces: workspaces.items.flatMap(({ id, name }) => {
        // Without a directory view the workspace is dropped: flatMap flattens the empty array
        // away.
        const view = attention.directory.view(id);
        return view ? { ...view, name } : []; // a new name reaches only the list
      }),
      closed: withHistory().flatMap((id) => history.list(id)?.cards ?? []),
      busy: bellRows(attention.state, (card) => attention.directory.find(card), canvas.current?.id ?? null),
      now: Date.now(),
      machineName,
    }),
    // Until the extras are there, the plain workspace name stands in for the one the tabs would
    // give. With no workspace shown it is an empty string.
    destination() {
      const name = workspaces.name(canvas.current?.id ?? '') ?? '';
      return app.extras.now?.tabs.destination(name) ?? name;
    },
    async load() {
      // Only card lists not held yet are refreshed, while the directories of the open workspaces
      // are read at every load.
      const unread = withHistory().filter((id) => !history.list(id));
      await Promise.all([
        attention.directory.read(workspaces.items.map(({ id }) => id)),
        ...unread.map((id) => history.refresh(id)),
      ]);
    },
    launch(target, program, directory) {
      // 'shell' means a terminal without an agent. Its chat is then false, so the spread below
      // adds no chat key at all; an empty directory is left out the same way.
      const agent = program === 'shell' ? null : program;
      const chat = agent !== null && rememberedChat();
      app.terminals.create({
        target,
        agent,
        title: choiceInfo(program).label,
        autoName: true,
        ...(directory && { directory }),
        ...(chat && { chat }),
      });
    },
    folders: { request: api.request, machineName },
    goTo: (workspace, card) => app.goTo(workspace, card),
    closeOthers() {
      closeMenu();
      app.extras.now?.tabs.closePanels();
      app.palette.close();
      closeSidePanels(app);
    },
  };
}
