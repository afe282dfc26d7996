import type { KeepAwakeStatus, LidTest } from '../../shared/keep-awake.ts';
import type { Settings } from '../../shared/settings.ts';

export interface EnergyPageHost {
  settings(): Settings;
  /** Ends once the window shows the stored answer. */
  update(patch: unknown): Promise<void>;
  /** Null before the main process has told anything. */
  status(): KeepAwakeStatus | null;
  readonly platform: string;
  /** Null where there is nothing to test. */
  test(): Promise<LidTest | null>;
  refresh(): void;
}
