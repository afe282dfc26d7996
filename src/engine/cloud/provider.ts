import type { CloudProject } from '../../shared/cloud.ts';
import type { Result } from '../run-program.ts';
import type { StoredCloud } from './storage.ts';

/** How a session was found. */
export interface Look {
  readonly state: 'valid' | 'expired' | 'loggedOut' | 'unreachable';
  /** Who is signed in, when that was told. */
  readonly email?: string | null;
  readonly message?: string | null;
  /** What else the provider told of the account. */
  readonly more?: Partial<StoredCloud>;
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
}

const AWAY = /could not connect|connection|network|resolve|timed? ?out|unreachable|failed to establish/i;

export const isAway = ({ stderr }: Result): boolean => AWAY.test(stderr);

/** The last thing that a failing tool said, without its own name. */
export function complaint({ stderr, stdout }: Result): string {
  const lines = (stderr.trim() || stdout.trim()).split('\n').filter((line) => line.trim() !== '');
  const told = lines.find((line) => /error/i.test(line)) ?? lines.at(-1) ?? '';
  return told.replace(/^(ERROR: )?(\([\w.-]+\) )?/, '').trim();
}

export function jsonOf(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
