/*
 * Keeps the latest keep-awake status and gives the settings page a host to read it through.
 * Statuses arrive by a subscription and by one question asked at the start; both end in `take`,
 * which stores the value before it refreshes the page.
 */
import type { KeepAwakeStatus } from '../../../shared/keep-awake.ts';
import { report } from '../../../shared/report.ts';
import { native } from '../../base/native.ts';
import { energyPage } from '../../settings/energy-page.ts';
import type { LockTest } from '../../settings/lid-rows.ts';
import type { SettingsParts } from '../../settings/parts.ts';
import type { Parts } from '../parts.ts';

/** What the main process last told of keeping the computer awake, and the page of the settings that shows it. */
export class Energy {
  /**
   * Null until the first status arrives, and the page may be built before that.
   */
  status: KeepAwakeStatus | null = null;
  private readonly app: Parts<'preferences' | 'settings'>;

  constructor(app: Parts<'preferences' | 'settings'>) {
    this.app = app;
    native().onAwake((status) => this.take(status));
    this.ask().catch(report);
  }

  /**
   * An arrow property keeps `this` when the page function is handed over on its own.
   */
  readonly page = (parts: SettingsParts, test: LockTest): HTMLElement[] => {
    const { preferences, settings } = this.app;
    const host = {
      settings: () => preferences.current,
      update: (patch: unknown) => preferences.update(patch),
      status: () => this.status,
      platform: document.body.dataset.platform ?? 'linux',
      test: () => native().testAwake(),
      refresh: () => settings.refresh(),
    };
    return energyPage(host, parts, test);
  };

  private async ask(): Promise<void> {
    this.take(await native().awakeStatus());
  }

  private take(status: KeepAwakeStatus): void {
    this.status = status;
    // Other pages do not show the status, so they are not rebuilt.
    if (this.app.settings.currentPage === 'energy') this.app.settings.refresh();
  }
}
