import { DEFAULTS, type Settings } from '../../shared/settings.ts';
import { Signal } from '../../shared/signal.ts';
import { reasonText } from '../base/engine-text.ts';
import { native } from '../base/native.ts';
import type { Toast } from '../ui/toasts.ts';

export interface SettingsStep {
  before: Settings;
  now: Settings;
}

/** The person's settings as the window last heard of them. The main process owns and stores them. */
export class Preferences {
  current: Settings = DEFAULTS;
  /** Comes twice for a change made here: with the answer, and with the news to all windows. */
  readonly changed = new Signal<SettingsStep>();
  private readonly toast: Toast;

  constructor(toast: Toast) {
    this.toast = toast;
  }

  apply(now: Settings): void {
    const before = this.current;
    this.current = now;
    this.changed.emit({ before, now });
  }

  async update(patch: unknown): Promise<void> {
    try {
      this.apply(await native().setSettings(patch));
    } catch (error) {
      this.toast(reasonText(error), 'error');
    }
  }
}
