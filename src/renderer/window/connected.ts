import { report } from '../../shared/report.ts';
import { askAhead } from '../base/ahead.ts';
import { has } from '../base/features.ts';
import { openingQueue } from '../cards/opening.ts';
import { afterPaint } from '../ui/after-paint.ts';
import { storedView } from '../workspaces/last-view.ts';
import { tellLoss } from './data-lost.ts';
import { goOn } from './go-on.ts';
import type { LateParts, WindowParts } from './parts.ts';
import { firstStart } from './wiring/first-start.ts';

/**
 * The first picture stands alone for so long: a key that waited for it is answered, and what the terminals will show is on its
 * way. Only then comes what takes the page's time.
 */
const FIRST_KEY_MS = 30;

/** It may be another engine than before, with other features. */
async function extrasConnected(extras: LateParts, told: Promise<void>): Promise<void> {
  const { announcements, approvals, cloud, drawings, portals, savedGroups, setup } = extras;
  cloud.aws = has('cloudAws');
  cloud.setEnabled(has('cloud'));
  savedGroups.setEnabled(has('savedGroups'));
  setup.setEnabled(has('setup'));
  drawings.engineChanged();
  void portals.rehost().catch(report);
  void portals.profiles.load().catch(report);
  void portals.loadWhatsAppJobs().catch(report);
  await Promise.all([savedGroups.load(), cloud.load(), approvals.load()]);
  await told;
  await setup.connected();
  announcements.enabled = has('announcements');
  await announcements.connected();
}

/** Asks, before the window is built, what `connected` needs to show the first workspace. */
export function askFirst(): void {
  const { workspace: id } = storedView();
  askAhead([
    ['server.list', {}],
    ['workspace.list', {}],
    ...(id === null ? [] : [['workspace.open', { id }] as const]),
  ]);
}

/** What the window loads when the engine has become ready, in this order. */
export async function connected(app: WindowParts, again: boolean): Promise<void> {
  const { canvas, engine, lastView, servers, switching, workspaces } = app;
  if (again) servers.status.clear(); // it tells them with the list; a new engine has none of the old connections
  void servers.load().catch(report);
  await workspaces.load();
  const told = tellLoss().catch(report);
  const boards = [...canvas.boards.values()];
  // It may be another engine, with a count of revisions of its own.
  if (again) await Promise.all(boards.map((board) => board.store.reload(true)));
  app.extras.now?.trees.engineChanged();
  app.extras.now?.fileCards.engineChanged();
  // The engine may have gone again meanwhile.
  for (const board of boards) board.setEngineReady(engine.ready);
  const shown = switching.currentId ?? lastView.workspace;
  const next = shown !== null && workspaces.has(shown) ? shown : workspaces.items[0]?.id;
  if (!again) openingQueue.hold();
  if (next !== undefined)
    await switching.open(next).catch(report); // what was held back must come all the same
  else if (!again) void told.then(() => firstStart(app)).catch(report);
  app.viewReport.schedule(); // before anything that may take long: no alert comes for a card that is being looked at
  if (!again) {
    goOn(app);
    await new Promise<void>(afterPaint);
    await new Promise((done) => setTimeout(done, FIRST_KEY_MS));
  }
  void canvas.complete().catch(report);
  app.extras
    .load()
    .then((extras) => {
      if (document.activeElement === document.body) canvas.resume(); // the card in use may have its content only now
      return extrasConnected(extras, told);
    })
    .catch(report);
  void app.history.connected().catch(report);
  app.attention.listed();
  void app.attention.load().catch(report);
  void app.accounts.load().catch(report); // soon: an agent that is opened without them runs in the main account
  void app.outside.connected().catch(report);
  await app.engineSettings.push(); // starts the person's shell, which may take seconds
}
