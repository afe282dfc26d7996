/*
 * Joins one update watcher to two places that show its state: a toast, and the settings page about
 * updates. Each state that the watcher reports goes to the toast first; then the settings are
 * drawn again if they stand on that page. Before a restart, mayStop is asked with the chats at
 * work at that moment.
 */
import type { KestUpdate, UpdateState } from '../../../shared/updates.ts';
import { settingsParts } from '../../settings/parts.ts';
import { updatesPage } from '../../settings/updates-page.ts';
import { byId } from '../../ui/element.ts';
import { UpdateToast } from '../../updates/toast.ts';
import { UpdateWatch } from '../../updates/watch.ts';
import type { Parts } from '../parts.ts';
import { mayStop } from '../restart.ts';

type App = Parts<'attention' | 'engine' | 'extras' | 'info' | 'settings'>;

/** What the updater tells, at the foot of the window and on a page of the settings. */
export class Updates {
  readonly watch: UpdateWatch;
  private readonly app: App;

  constructor(app: App) {
    this.app = app;
    // The toast is made before the watcher; this works because its callback reads `this.watch`
    // when it runs, not now.
    const toast = new UpdateToast(byId('app'), () => this.watch.install());
    const changed = (state: UpdateState) => {
      toast.show(state);
      this.changed();
    };
    const { kestUpdate } = window as unknown as { kestUpdate: KestUpdate };
    this.watch = new UpdateWatch(kestUpdate, changed, () => mayStop(app.attention.state.chatsAtWork));
  }

  /** Something that the page shows. */
  changed(): void {
    const { settings } = this.app;
    if (settings.currentPage === 'updates') settings.refresh();
  }

  readonly page = (): HTMLElement[] => {
    const { engine, extras, info } = this.app;
    const { status } = engine;
    // The page can be drawn once the extras are there: `now` is read without a check.
    const { announcements } = extras.now!;
    const { latest } = announcements;
    return updatesPage(
      {
        ...info,
        isDevelopmentCopy: new URLSearchParams(location.search).get('variant') === 'dev',
        engine: status.state === 'ready' ? status.engine : undefined,
        watch: this.watch,
        announcement: announcements.enabled
          ? { summary: latest && announcements.summary(latest), show: () => announcements.showLatest() }
          : undefined,
      },
      settingsParts,
    );
  };
}
