// Nobody tells how long a login lasts. It is learned when one ends, and forgotten when a later one goes on for longer.

import type { CloudSession, CloudSessionState } from '../../shared/cloud.ts';
import { needsLogin, usesAccessKey } from '../../shared/cloud-rules.ts';
import type { StoredCloud } from './storage.ts';

const HOUR_MS = 3_600_000;
/** Nothing is learned from an end that was missed by more. */
const TOLERANCE_MS = 30 * 60_000;

type Length = Pick<StoredCloud, 'sessionHours' | 'sessionLearned'>;
type Account = Length & Pick<StoredCloud, 'provider' | 'aws' | 'loggedInAt'>;

/** What changes when the account is found in that state now; null: nothing. `before`: its session until then. */
export function lengthBy(
  account: Account,
  state: CloudSessionState,
  before: Pick<CloudSession, 'state' | 'checkedAt'> | undefined,
  now: number,
): Length | null {
  const { loggedInAt, sessionHours, sessionLearned } = account;
  const isChosen = sessionHours !== null && !sessionLearned;
  if (isChosen || loggedInAt === null || usesAccessKey(account)) return null;
  const hours = (now - loggedInAt) / HOUR_MS;
  if (state === 'valid') {
    return sessionHours !== null && hours > sessionHours ? { sessionHours: null, sessionLearned: false } : null;
  }
  const hasJustEnded =
    needsLogin({ state }) && before?.state === 'valid' && now - (before.checkedAt ?? 0) <= TOLERANCE_MS;
  return hasJustEnded ? { sessionHours: Math.max(1, Math.round(hours)), sessionLearned: true } : null;
}
