import { parseServerStatus, parseSessions } from '../../shared/machine-records.ts';
import { report } from '../../shared/report.ts';
import { obj, str } from '../../shared/validate.ts';
import type { App } from '../app.ts';
import { terminalsNetworkChanged } from '../canvas/terminal.ts';

const asItIs = (payload: unknown) => payload;

/** Who hears which event of the engine. */
export function routeEvents({ events, canvas, servers, sidebar, workspaces, undo }: App): void {
  events.on('workspace.patch', asItIs, (patch) => {
    const id = str(obj(patch, 'patch').id, 'patch.id');
    canvas.boards.get(id)?.store.applyPatch(patch);
  });
  events.on('workspace.list.changed', asItIs, () => void workspaces.load().catch(report));
  events.on('undo.changed', asItIs, (state) => void undo.event('undo.changed', state, canvas.boards.values()));
  events.on('server.status', parseServerStatus, (status) => servers.statusEvent(status));
  events.on('servers.changed', asItIs, () => void servers.load().catch(report));
  events.on('sessions.changed', parseSessions, (counts) => sidebar.setSessions(counts));
  events.on('network.changed', asItIs, terminalsNetworkChanged);
}
