import type { HeatReading } from './heat.ts';
import type { PowerState } from './policy.ts';

/** What matters now: the battery's charge, the temperature. */
export interface PowerNeed {
  battery: boolean;
  heat: boolean;
}

export interface PowerSource {
  /** Absent on a computer without a battery. */
  power(): PowerState | undefined;
  heat(): HeatReading;
  /** Reads the machine again where `power` and `heat` cannot do it by themselves. */
  refresh?(need: PowerNeed): void;
}
