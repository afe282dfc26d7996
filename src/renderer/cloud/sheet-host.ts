import type { CloudAccount, CloudAccountInput, CloudState } from '../../shared/cloud.ts';
import type { Disposer } from '../../shared/disposers.ts';

/** What the account's sheet asks of the window. Whatever fails has been told to the person. */
export interface AccountSheetHost {
  state(): CloudState | null;
  /** The engine knows AWS too. */
  aws(): boolean;
  save(input: CloudAccountInput): Promise<CloudAccount | null>;
  setSecret(id: string, secret: string): Promise<boolean>;
  /** Answers who has signed in. */
  login(id: string): Promise<string | null>;
  cancelLogin(): void;
  /** Asks first. Answers whether the account is gone. */
  remove(account: CloudAccount): Promise<boolean>;
  put(id: string): void;
  /** Runs whenever the state may have changed. */
  watch(changed: () => void): Disposer;
}
