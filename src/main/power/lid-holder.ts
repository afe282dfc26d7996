import type { LidStatus, LidTest } from '../../shared/keep-awake.ts';

/** Keeps a closed lid from putting the computer to sleep, and gives the person's own setting back. */
export interface LidHolder {
  /** Holds or lets go, as the state asks. */
  apply(awake: boolean, lidClosed: boolean): Promise<void>;
  status(): LidStatus;
  /** Mends what an earlier run with a sudden end left behind. Runs before the first `apply`. */
  recoverOnLaunch(): Promise<void>;
  /** Holds nothing new, lets what runs finish, and gives everything back. */
  shutdown(): Promise<void>;
  /** The same at once, while the process ends. */
  stopForQuit(): void;
  test?(lid: boolean): Promise<LidTest>;
}
