// Whether the computer stays awake: from what works now and what the machine tells of itself. Each answer lasts until
// the next step, and nothing here outlives the process.
import type { AwakeStop } from '../../shared/keep-awake.ts';
import type { KeepAwakeSettings } from '../../shared/settings.ts';
import type { HeatLevel } from './heat.ts';

/** Null percent: the machine does not tell the charge. */
export interface PowerState {
  onBattery: boolean;
  percent: number | null;
}

export interface AwakeInput {
  now: number;
  /** Cards that work and do not wait for the person. */
  working: number;
  asking: number;
  holders: number;
  /** Absent on a computer without a battery. */
  power: PowerState | undefined;
  heat: HeatLevel;
}

export interface AwakeStep {
  awake: boolean;
  stopped: AwakeStop | null;
  /** A protection has just ended a state that was awake. */
  justStopped: AwakeStop | null;
  /** Something counts as work now. */
  active: boolean;
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
/** How long the computer stays awake after the last work. */
const GRACE = 10 * MINUTE;
const SERIOUS_HEAT_LIMIT = 5 * MINUTE;

export class AwakePolicy {
  settings: KeepAwakeSettings;
  awake = false;
  stopped: AwakeStop | null = null;
  lastActive: number | null = null;
  private wantedSince: number | null = null;
  private seriousSince: number | null = null;

  constructor(settings: KeepAwakeSettings) {
    this.settings = settings;
  }

  graceUntil(now: number): number | null {
    const end = this.lastActive === null ? 0 : this.lastActive + GRACE;
    return end > now ? end : null;
  }

  step(input: AwakeInput): AwakeStep {
    const { now, working, asking, holders } = input;
    const active = working + asking + holders > 0;
    if (active) this.lastActive = now;
    const wanted = this.wants(now);
    this.wantedSince = wanted ? (this.wantedSince ?? now) : null;
    const stopped = wanted ? this.protection(input) : null;
    const justStopped = this.awake && !this.stopped ? stopped : null;
    this.stopped = stopped;
    this.awake = wanted && !stopped;
    return { awake: this.awake, stopped, justStopped, active };
  }

  private wants(now: number): boolean {
    const { mode } = this.settings;
    return mode === 'always' || (mode === 'working' && this.graceUntil(now) !== null);
  }

  private protection({ now, power, heat }: AwakeInput): AwakeStop | null {
    const { thermalGuard, acOnly, batteryMinimum, limitHours } = this.settings;
    // the clock runs without the guard too, so that turning it on acts at once
    const hot = heat === 'serious' || heat === 'critical';
    this.seriousSince = hot ? (this.seriousSince ?? now) : null;
    const hotFor = this.seriousSince === null ? 0 : now - this.seriousSince;
    if (thermalGuard && (heat === 'critical' || hotFor >= SERIOUS_HEAT_LIMIT)) return { kind: 'thermal' };
    if (power?.onBattery) {
      const { percent } = power;
      if (acOnly) return { kind: 'unplugged' };
      if (batteryMinimum > 0 && percent !== null && percent <= batteryMinimum) return { kind: 'lowBattery', percent };
    }
    const wantedFor = now - (this.wantedSince ?? now);
    return limitHours > 0 && wantedFor >= limitHours * HOUR ? { kind: 'deadline' } : null;
  }
}
