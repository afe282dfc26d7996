// What follows from a cloud account's record: how long its login lasts, who needs the person first, what agents may do now.

import type { CloudAccess, CloudAccount, CloudAuth, CloudMode, CloudSession } from './cloud.ts';

/** From the calmest to the most urgent. */
const URGENCIES = ['fine', 'soon', 'ended'] as const;
export type CloudUrgency = (typeof URGENCIES)[number];

const HOUR_MS = 3_600_000;

export const isAws = ({ provider }: Pick<CloudAccount, 'provider'>): boolean => provider === 'aws';

/** There is nothing to sign in to, and nothing ends. */
export const usesAccessKey = (account: {
  readonly provider: string;
  readonly aws: { readonly auth: CloudAuth } | null;
}): boolean => isAws(account) && account.aws?.auth === 'accessKey';

/** The AWS account and the role of an SSO account's `project`. */
export function splitRole(project: string | null): { account: string; role: string } | null {
  const at = project?.indexOf('/') ?? -1;
  if (!project || at <= 0 || at === project.length - 1) return null;
  return { account: project.slice(0, at), role: project.slice(at + 1) };
}

export function roleText({ project, aws }: Pick<CloudAccount, 'project' | 'aws'>): string | null {
  const parts = splitRole(project);
  return parts && `${aws?.accountName ?? parts.account} · ${parts.role}`;
}

export function hostOf(address: string | null): string | null {
  try {
    return new URL(address ?? '').host || null;
  } catch {
    return null;
  }
}

/** The provider, and where in it the account belongs. */
export function providerLine(account: CloudAccount): string {
  const { providerTitle, email, aws } = account;
  const place = !isAws(account) ? email?.split('@')[1] : aws?.auth === 'sso' ? hostOf(aws.ssoStartUrl) : aws?.accountId;
  return place ? `${providerTitle} · ${place}` : providerTitle;
}

/** Seconds until the login ends, negative after that; null when nobody knows. */
export function remaining(account: CloudAccount, now = Date.now()): number | null {
  const { loggedInAt, sessionHours } = account;
  if (usesAccessKey(account) || loggedInAt === null || sessionHours === null) return null;
  return (loggedInAt + sessionHours * HOUR_MS - now) / 1000;
}

export const needsLogin = ({ state }: Pick<CloudSession, 'state'>): boolean =>
  state === 'expired' || state === 'loggedOut';

export function urgency(account: CloudAccount, now = Date.now()): CloudUrgency {
  if (needsLogin(account.session)) return 'ended';
  const left = remaining(account, now);
  if (left === null) return 'fine';
  if (left <= 0) return 'ended';
  return left <= account.warnMinutes * 60 ? 'soon' : 'fine';
}

const rank = (level: CloudUrgency): number => URGENCIES.indexOf(level);

export function worstUrgency(accounts: readonly CloudAccount[], now = Date.now()): CloudUrgency {
  return URGENCIES[Math.max(0, ...accounts.map((account) => rank(urgency(account, now))))]!;
}

/** A free time that is over counts as over before the engine says so. */
export const effectiveMode = ({ mode, freeUntil }: CloudAccess, now = Date.now()): CloudMode =>
  mode === 'free' && freeUntil !== null && freeUntil <= now ? 'ask' : mode;

/** Those that need the person come first. */
export function panelOrder(accounts: readonly CloudAccount[], now = Date.now()): CloudAccount[] {
  const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  return accounts.toSorted(
    (one, other) => rank(urgency(other, now)) - rank(urgency(one, now)) || names.compare(one.name, other.name),
  );
}
