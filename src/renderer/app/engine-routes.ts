/*
 * Connects engine events to the parts of the window that keep their state. Each payload passes
 * through a reader first, then goes to its receiver; events that only say that something changed
 * make the receiver load its list again. Failures of those loads go to `report`.
 */
import { parseServerStatus, parseSessions } from '../../shared/machine-records.ts';
import { report } from '../../shared/report.ts';
import { parseConvertDone, parseExternalAgents } from '../../shared/running-sessions.ts';
import { obj, str } from '../../shared/validate.ts';
import type { App } from '../app.ts';
import { terminalsNetworkChanged } from '../canvas/terminal.ts';

/**
 * Passes the payload on unchecked, so its receiver has to validate what it uses, or ignore it.
 */
const asItIs = (payload: unknown) => payload;

/** Who hears which event of the engine. */
export function routeEvents(app: App): void {
  const { accounts, events, canvas, outside, servers, sidebar, workspaces, undo } = app;
  events.on('workspace.patch', asItIs, (patch) => {
    // The id is read first to find the board. A patch for a workspace without an open board is
    // dropped.
    const id = str(obj(patch, 'patch').id, 'patch.id');
    canvas.boards.get(id)?.store.applyPatch(patch);
  });
  events.on('workspace.list.changed', asItIs, () => void workspaces.load().catch(report));
  events.on('undo.changed', asItIs, (state) => void undo.event('undo.changed', state, canvas.boards.values()));
  events.on('server.status', parseServerStatus, (status) => servers.statusEvent(status));
  events.on('servers.changed', asItIs, () => void servers.load().catch(report));
  events.on('sessions.changed', parseSessions, (counts) => {
    // The counts are stored before the signal goes out, so listeners that look at the sidebar find
    // the new ones.
    sidebar.setSessions(counts);
    app.sessionsChanged.emit();
  });
  events.on('agents.accounts.changed', asItIs, (list) => accounts.receive(list));
  events.on('agents.external', parseExternalAgents, (agents) => outside.receive(agents));
  events.on('convert.done', parseConvertDone, (done) => outside.done(done));
  events.on('network.changed', asItIs, terminalsNetworkChanged);
}
