import type { CloudProject } from '../../shared/cloud.ts';
import type { Result } from '../run-program.ts';
import type { StoredCloud } from './storage.ts';

/** How a session was found. */
export interface Look {
  readonly state: 'valid' | 'expired' | 'loggedOut' | 'unreachable';
  /** Who is signed in, when that was told. */
  readonly email?: string | null;
  readonly message?: string | null;
  /** The AWS account that answered. */
  readonly accountId?: string;
}

/** One provider's tool. What it keeps of an account lies in a folder of its own, apart from the person's own set-up. */
export interface CloudProvider {
  readonly tool: 'gcloud' | 'aws';
  /** The tool finds the account's login, project and region there. */
  environment(account: StoredCloud): Promise<Readonly<Record<string, string>>>;
  /** Opens the browser, and answers when the person has finished there. */
  login(account: StoredCloud, signal: AbortSignal): Promise<Result>;
  look(account: StoredCloud): Promise<Look>;
  projects(account: StoredCloud): Promise<CloudProject[]>;
  /** Signed in, the account still belongs to no place in which a command could run. */
  isOpen(account: StoredCloud): boolean;
}

export function jsonOf(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
