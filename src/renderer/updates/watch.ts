import type { KestUpdate, UpdateState } from '../../shared/updates.ts';

/** What the updater last told, and the person's wishes to it. */
export class UpdateWatch {
  state: UpdateState | null = null;
  /** When it last asked for a newer version, in milliseconds. */
  lastCheck: number | null = null;
  private readonly bridge: KestUpdate;
  private readonly changed: (state: UpdateState) => void;
  private readonly mayRestart: () => Promise<boolean>;

  constructor(bridge: KestUpdate, changed: (state: UpdateState) => void, mayRestart: () => Promise<boolean>) {
    this.bridge = bridge;
    this.changed = changed;
    this.mayRestart = mayRestart;
    bridge.onState((state) => this.take(state));
    this.follow(bridge.state());
  }

  check(): void {
    this.follow(this.bridge.check());
  }

  /** What comes of it is told as a state. */
  install(): void {
    this.mayRestart()
      .then((may) => may && this.bridge.install())
      .catch(() => {});
  }

  /** The next state that is told corrects a lost answer. */
  private follow(answer: Promise<UpdateState>): void {
    answer.then((state) => this.take(state)).catch(() => {});
  }

  private take(state: UpdateState): void {
    if (state.state === 'idle') this.lastCheck = state.checkedAt ?? this.lastCheck;
    else if (state.state === 'downloading' || state.state === 'error') this.lastCheck = Date.now();
    this.state = state;
    this.changed(state);
  }
}
