import type { WindowParts } from '../window/parts.ts';

/** The machines, and the column that lists them. */
export function sidebarReaders({ servers, sidebar }: WindowParts) {
  return {
    servers: () => servers.servers.map((server) => ({ ...server, state: servers.stateOf(server) })),
    sessions: () => [...sidebar.sessions],
    sidebarHidden: () => sidebar.sidebar.hidden,
  };
}
