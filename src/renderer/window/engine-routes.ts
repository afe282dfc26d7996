/*
 * Connects events of the engine to the parts of the window that react to them. Each subscription
 * names an event, a reader for its payload and a listener for what the reader returns. Some
 * listeners hand the payload straight on, others use the event only as a sign to load a list
 * again. Late parts are reached through `app.extras`, as they may not be there yet when an event
 * comes.
 */
import { parseAttention, parseEffect, parseWork } from '../../shared/attention.ts';
import { parseHistoryChanged } from '../../shared/history.ts';
import { parseServerStatus, parseSessions } from '../../shared/machine-records.ts';
import { report } from '../../shared/report.ts';
import { parseConvertDone, parseExternalAgents } from '../../shared/running-sessions.ts';
import { obj, str, strings } from '../../shared/validate.ts';
import { leftPages } from '../portals/left-pages.ts';
import { terminalsNetworkChanged, terminalsServerChanged, terminalWoken } from '../terminals/all-terminals.ts';
import type { WindowParts } from './parts.ts';

/**
 * For payloads that the listener ignores, checks itself or hands on unread.
 */
const asItIs = (payload: unknown) => payload;
const parseWoken = (payload: unknown) => str(obj(payload, 'woken').node, 'woken.node');

/** Who hears which event of the engine. */
export function routeEvents(app: WindowParts): void {
  const { accounts, attention, events, canvas, outside, servers, sidebar, workspaces, undo } = app;
  events.on('workspace.patch', asItIs, (patch) => {
    // `asItIs` has checked nothing, so the id and the removed cards are read here, while the store
    // gets the whole patch.
    const { id: workspace, removed } = obj(patch, 'patch');
    const id = str(workspace, 'patch.id');
    // A workspace without a board here skips only this step: the directory and the portal pages
    // still hear of the change.
    canvas.boards.get(id)?.store.applyPatch(patch);
    attention.directory.changed(id);
    leftPages.removed(id, strings(removed, 'patch.removed'));
  });
  events.on('workspace.list.changed', asItIs, () => {
    // The two lists load independently: a failure of one is reported and does not hold up the
    // other.
    workspaces.load().catch(report);
    app.history.loadArchived().catch(report);
  });
  events.on('history.changed', parseHistoryChanged, (workspace) => app.history.historyChanged(workspace));
  events.on('history.sessions.changed', asItIs, () => app.history.historySessionsChanged());
  // With `now?.` the state is dropped while the late parts are not loaded.
  events.on('cloud.changed', asItIs, (state) => app.extras.now?.cloud.receive(state));
  events.on('savedGroups.changed', asItIs, () => void app.extras.now?.savedGroups.load().catch(report));
  // `values()` is called anew for each event, because an iterator can be walked only once.
  events.on('undo.changed', asItIs, (state) => void undo.event('undo.changed', state, canvas.boards.values()));
  events.on('server.status', parseServerStatus, (status) => {
    servers.statusEvent(status);
    // Terminals hear only of `idle`; another state stops at the server book.
    if (status.state === 'idle') terminalsServerChanged(status.alias);
  });
  events.on('servers.changed', asItIs, () => void servers.load().catch(report));
  events.on('sessions.changed', parseSessions, (counts) => {
    // The signal carries no counts, so the sidebar gets them before the listeners run.
    sidebar.setSessions(counts);
    app.sessionsChanged.emit();
  });
  events.on('attention.changed', parseAttention, (items) => attention.setItems(items));
  events.on('work.changed', parseWork, (work) => attention.setWork(work));
  events.on('effect', parseEffect, (effect) => attention.effect(effect));
  events.on('agents.accounts.changed', asItIs, (list) => accounts.receive(list));
  events.on('agents.external', parseExternalAgents, (agents) => outside.receive(agents));
  events.on('convert.done', parseConvertDone, (done) => outside.done(done));
  events.on('announcements.changed', asItIs, (state) => app.extras.now?.announcements.changed(state));
  events.on('setup.changed', asItIs, (status) => app.extras.now?.setup.changed(status));
  events.on('agents.installed', asItIs, (agent) => {
    void app.engineSettings.lookAgain();
    app.extras.use(({ installer }) => installer.installed(agent));
  });
  events.on('network.changed', asItIs, terminalsNetworkChanged);
  events.on('terminal.woken', parseWoken, terminalWoken);
}
