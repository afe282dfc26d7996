// Keeps the computer awake while agents work. It looks every few seconds and at every change, and decides anew each time
// from what it knows then, so it does not matter in which order the news come.
import type { AttentionItem } from '../../shared/attention.ts';
import {
  type AwakeStop,
  type KeepAwakeStatus,
  type LidStatus,
  type StopNotice,
  stopNotice,
} from '../../shared/keep-awake.ts';
import type { KeepAwakeSettings } from '../../shared/settings.ts';
import type { Log } from '../desktop.ts';
import { Recent } from '../recent.ts';
import type { Translate } from '../translate.ts';
import type { HeatReading } from './heat.ts';
import type { LidHolder } from './lid-holder.ts';
import { AwakePolicy } from './policy.ts';
import type { PowerSource } from './power-source.ts';

const TICK = 5000;
const MINUTE = 60_000;
/** How long a quit waits for the lid's setting to be given back. */
const QUIT_LIMIT = 6000;

const NO_LID: LidStatus = { supported: false, holding: false, error: null };

/** Everything is asked anew at each use. */
export interface KeepAwakeOptions {
  settings(): KeepAwakeSettings;
  keepRunning(): boolean;
  /** Keeps the system from suspending by itself. The screen may still go dark. */
  blocker: {
    /** Tells whether the system agreed. */
    start(): Promise<boolean>;
    stop(): void;
  };
  lid: LidHolder | null;
  power: PowerSource;
  notify(notice: StopNotice): Promise<unknown>;
  /** A tray shows the program's icon. */
  tray(): boolean;
  t: Translate;
  log: Log;
  now?(): number;
}

export class KeepAwakeMain {
  onStatus: (status: KeepAwakeStatus) => void = () => {};
  readonly notices = new Recent<StopNotice>();
  /** The desktop has been asked to stay awake. */
  blocking = false;
  private agreed = false;
  private readonly options: KeepAwakeOptions;
  private readonly policy: AwakePolicy;
  private readonly now: () => number;
  private cards: ReadonlySet<string> = new Set();
  private asking: ReadonlySet<string> = new Set();
  private readonly holders = new Set<string>();
  private heat: HeatReading = { heat: 'nominal', available: true };
  private timer: NodeJS.Timeout | undefined;
  private sent = '';
  private ended = false;

  constructor(options: KeepAwakeOptions) {
    this.options = options;
    this.policy = new AwakePolicy(options.settings());
    this.now = options.now ?? Date.now;
  }

  /** What comes before is remembered, and acted upon now. */
  start(): void {
    if (this.timer || this.ended) return;
    const { lid, log } = this.options;
    this.timer = setInterval(() => this.update(), TICK);
    const recovered = lid?.recoverOnLaunch().catch((error: unknown) => log('[acordado] recuperar:', error));
    void recovered?.then(() => this.update());
    this.update();
  }

  /** The cards that work, in all workspaces. */
  setWork(cards: readonly string[]): void {
    this.cards = new Set(cards);
    this.update();
  }

  setAttention(items: readonly Pick<AttentionItem, 'kind' | 'node'>[]): void {
    this.asking = new Set(items.filter(({ kind }) => kind === 'asking').map(({ node }) => node));
    this.update();
  }

  /** Nobody knows what works now. The time after the last work goes on. */
  clearWork(): void {
    this.cards = this.asking = new Set();
    this.update();
  }

  /** Something else counts as work until it is released. */
  hold(name: string): void {
    this.holders.add(name);
    this.update();
  }

  release(name: string): void {
    this.holders.delete(name);
    this.update();
  }

  update(): void {
    if (this.ended || !this.timer) return;
    const { settings, power, lid } = this.options;
    const { policy } = this;
    policy.settings = settings();
    const { mode, lidClosed, batteryMinimum, thermalGuard } = policy.settings;
    const state = power.power();
    this.heat = power.heat();
    const { awake, justStopped } = policy.step({
      now: this.now(),
      working: this.working,
      asking: this.asking.size,
      holders: this.holders.size,
      power: state,
      heat: this.heat.heat,
    });
    if (justStopped) this.tellStop(justStopped);
    this.block(awake);
    void lid?.apply(awake, lidClosed).then(() => this.tell());
    if (mode !== 'off') {
      power.refresh?.({ battery: state?.onBattery === true && batteryMinimum > 0, heat: thermalGuard });
    }
    this.tell();
  }

  status(): KeepAwakeStatus {
    const { keepRunning, lid, tray } = this.options;
    const { settings, awake, stopped } = this.policy;
    const lidStatus = lid?.status() ?? NO_LID;
    const now = this.now();
    const end = this.policy.graceUntil(now);
    return {
      settings,
      awake,
      working: this.working,
      asking: this.asking.size,
      holders: this.holders.size,
      graceMinutes: end === null ? null : Math.ceil((end - now) / MINUTE),
      stopped,
      refused: awake && !this.agreed && lidStatus.error !== null,
      lid: lidStatus,
      heatAvailable: this.heat.available,
      keepRunning: keepRunning(),
      tray: tray(),
    };
  }

  /** Gives everything back, and takes nothing again: what is told later, such as the engine's end, changes nothing. */
  async shutdown(limit = QUIT_LIMIT): Promise<void> {
    this.end();
    const { lid } = this.options;
    if (!lid) return;
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<void>((resolve) => (timer = setTimeout(resolve, limit)));
    try {
      await Promise.race([lid.shutdown(), late]);
    } finally {
      clearTimeout(timer);
      lid.stopForQuit();
    }
  }

  /** At once, while the process ends. */
  stopForQuit(): void {
    this.end();
    this.options.lid?.stopForQuit();
  }

  /** For inspection: as if the last work had been so much earlier. */
  age(milliseconds: number): void {
    if (this.policy.lastActive !== null) this.policy.lastActive -= milliseconds;
    this.update();
  }

  private get working(): number {
    return [...this.cards].filter((card) => !this.asking.has(card)).length;
  }

  private end(): void {
    this.ended = true;
    clearInterval(this.timer);
    this.block(false);
  }

  private block(awake: boolean): void {
    if (awake === this.blocking) return;
    this.blocking = awake;
    this.agreed = false;
    if (!awake) return this.options.blocker.stop();
    void this.options.blocker.start().then((agreed) => {
      this.agreed = agreed && this.blocking;
      this.tell();
    });
  }

  private tellStop(stop: AwakeStop): void {
    const { notify, t, log } = this.options;
    const notice = stopNotice(stop, this.policy.settings, t);
    this.notices.add(notice);
    notify(notice).catch((error: unknown) => log('[acordado] aviso:', error));
  }

  private tell(): void {
    if (this.ended) return;
    const status = this.status();
    const text = JSON.stringify(status);
    if (text === this.sent) return;
    this.sent = text;
    this.onStatus(status);
  }
}
