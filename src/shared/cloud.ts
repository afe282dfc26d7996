// Cloud accounts as the engine tells of them. Dates are milliseconds since 1970. An account is signed in apart from the
// computer's own tools, and agents use it only when their card is joined to one of the account's cards.

import { oneOf, type Parser } from './record.ts';
import { bool, date, list, num, obj, optStr, str } from './validate.ts';

export const MODES = ['ask', 'read', 'free'] as const;
export const STATES = ['unknown', 'checking', 'valid', 'expired', 'loggedOut', 'loggingIn', 'unreachable'] as const;
export const OUTCOMES = ['ran', 'refused', 'unanswered', 'notRun', 'stopped'] as const;
export const RISKS = ['read', 'write', 'guarded', 'credential'] as const;
export const AUTHS = ['sso', 'login', 'accessKey'] as const;

/** What the agents of an account may do without asking. */
export type CloudMode = (typeof MODES)[number];
export type CloudSessionState = (typeof STATES)[number];
export type CloudOutcome = (typeof OUTCOMES)[number];
export type CloudRisk = (typeof RISKS)[number];
export type CloudAuth = (typeof AUTHS)[number];

/** Of a new card, in canvas units. */
export const CLOUD_CARD_SIZE = { w: 340, h: 360 };

export interface CloudAccess {
  readonly mode: CloudMode;
  readonly freeUntil: number | null;
  readonly freeUntilQuit: boolean;
  /** Deleting and changing permissions ask even while the account is free. */
  readonly askDestructive: boolean;
}

export interface CloudSession {
  readonly state: CloudSessionState;
  readonly since: number | null;
  readonly checkedAt: number | null;
  /** Why a key was refused, say. */
  readonly message: string | null;
}

/** A command that an agent asked for. */
export interface CloudLogEntry {
  readonly date: number;
  readonly asker: string;
  readonly command: string;
  readonly outcome: CloudOutcome;
  readonly code: number | null;
  readonly mark: string;
  readonly askedPerson: boolean;
}

export interface CloudAws {
  readonly auth: CloudAuth;
  readonly ssoStartUrl: string | null;
  readonly ssoRegion: string | null;
  readonly accountName: string | null;
  readonly accountId: string | null;
  readonly accessKeyId: string | null;
  /** The secret itself never leaves the engine. */
  readonly hasSecret: boolean;
}

/** A project of Google Cloud, or an AWS account with a role: `id` is ACCOUNT/ROLE then. */
export interface CloudProject {
  readonly id: string;
  readonly name: string;
  readonly group: string | null;
}

export interface CloudAccount {
  readonly id: string;
  readonly provider: string;
  readonly providerTitle: string;
  readonly name: string;
  readonly group: string | null;
  /** Who is signed in; for AWS it may be an ARN. */
  readonly email: string | null;
  readonly project: string | null;
  readonly region: string | null;
  readonly access: CloudAccess;
  readonly loggedInAt: number | null;
  readonly sessionHours: number | null;
  /** The engine found out how long a login lasts. */
  readonly sessionLearned: boolean;
  readonly applicationDefault: boolean;
  readonly warnMinutes: number;
  readonly session: CloudSession;
  /** null: not listed yet. */
  readonly projects: readonly CloudProject[] | null;
  /** The oldest first. */
  readonly log: readonly CloudLogEntry[];
  /** In how many workspaces it has a card. */
  readonly workspaces: number;
  readonly aws: CloudAws | null;
}

export interface CloudState {
  readonly supported: boolean;
  readonly installed: boolean | null;
  /** The account whose login waits for the browser. */
  readonly loggingIn: string | null;
  readonly accounts: readonly CloudAccount[];
  readonly groups: readonly string[];
  /** null: nobody has looked yet. */
  readonly tools: { readonly gcloud: boolean | null; readonly aws: boolean | null };
  readonly awsSSO: boolean;
  readonly awsLogin: boolean;
  readonly awsVersion: string | null;
}

/** What an agent wants to run, for the person to decide. */
export interface CloudApproval {
  readonly account: string;
  readonly name: string;
  readonly email: string;
  readonly project: string | null;
  readonly command: string;
  readonly risk: CloudRisk;
  readonly mode: CloudMode;
  readonly offersFree: boolean;
  readonly provider: string;
  readonly accountName: string | null;
  readonly region: string | null;
}

/** What a person types and chooses about an account. */
export interface CloudAccountInput {
  /** Left out for a new account. */
  readonly id?: string;
  readonly name: string;
  readonly group: string | null;
  readonly project: string;
  readonly region: string;
  readonly mode: 'ask' | 'read';
  /** 0: the engine finds out. */
  readonly sessionHours: number;
  readonly warnMinutes: number;
  readonly applicationDefault: boolean;
  readonly provider?: 'gcloud' | 'aws';
  readonly aws?: {
    readonly auth: CloudAuth;
    readonly ssoStartUrl: string;
    readonly ssoRegion: string;
    readonly accessKeyId: string;
  };
}

const orNull =
  <T>(parse: Parser<T>): Parser<T | null> =>
  (value, path) =>
    value == null ? null : parse(value, path);

/** Only an absent field has the default; a null is a fault like any other. */
const unless =
  <T>(absent: T, parse: Parser<T>): Parser<T> =>
  (value, path) =>
    value === undefined ? absent : parse(value, path);

const yes: Parser<boolean> = (value, path) => bool(value, path, true);
const no: Parser<boolean> = (value, path) => bool(value, path);
const knownOr: Parser<boolean | null> = orNull(no);

/** The record that the fields of a table make. */
const record =
  <T>(fields: { readonly [K in keyof T]: Parser<T[K]> }): Parser<T> =>
  (value, path) => {
    const given = obj(value, path);
    const parsed: Partial<T> = {};
    for (const name in fields) parsed[name] = fields[name](given[name], `${path}.${name}`);
    return parsed as T;
  };

const listOf =
  <T>(parse: Parser<T>): Parser<readonly T[]> =>
  (value, path) =>
    list(value, path, parse);

const parseAccess = record<CloudAccess>({
  mode: oneOf(...MODES),
  freeUntil: orNull(date),
  freeUntilQuit: no,
  askDestructive: yes,
});

const parseSession = record<CloudSession>({
  state: oneOf(...STATES),
  since: orNull(date),
  checkedAt: orNull(date),
  message: optStr,
});

const parseLogEntry = record<CloudLogEntry>({
  date,
  asker: str,
  command: str,
  outcome: oneOf(...OUTCOMES),
  code: orNull(num),
  mark: str,
  askedPerson: no,
});

export const parseAWS = record<CloudAws>({
  auth: oneOf(...AUTHS),
  ssoStartUrl: optStr,
  ssoRegion: optStr,
  accountName: optStr,
  accountId: optStr,
  accessKeyId: optStr,
  hasSecret: no,
});

export const parseProject = record<CloudProject>({ id: str, name: str, group: optStr });

export function parseProjects(value: unknown, path = 'cloud.projects'): CloudProject[] {
  return list(obj(value, path).projects, `${path}.projects`, parseProject);
}

const readAccount = record<CloudAccount>({
  id: str,
  provider: unless('gcloud', str),
  providerTitle: unless('Google Cloud', str),
  name: str,
  group: optStr,
  email: optStr,
  project: optStr,
  region: optStr,
  access: parseAccess,
  loggedInAt: orNull(date),
  sessionHours: orNull(num),
  sessionLearned: no,
  applicationDefault: yes,
  warnMinutes: unless(30, num),
  session: parseSession,
  projects: orNull(listOf(parseProject)),
  log: listOf(parseLogEntry),
  workspaces: unless(0, num),
  aws: orNull(parseAWS),
});

export const parseCloudAccount = (value: unknown, path = 'account'): CloudAccount => readAccount(value, path);

const parseTools = record<CloudState['tools']>({ gcloud: knownOr, aws: knownOr });

const readState = record<CloudState>({
  supported: yes,
  installed: knownOr,
  loggingIn: optStr,
  accounts: listOf(readAccount),
  groups: listOf(str),
  tools: (value, path) => (value == null ? { gcloud: null, aws: null } : parseTools(value, path)),
  awsSSO: yes,
  awsLogin: no,
  awsVersion: optStr,
});

export function parseCloudState(value: unknown, path = 'cloud'): CloudState {
  const state = readState(value, path);
  const isOld = obj(value, path).tools == null; // such an engine knows only Google's tool
  return isOld ? { ...state, tools: { gcloud: state.installed, aws: null } } : state;
}

const readApproval = record<CloudApproval>({
  account: str,
  name: str,
  email: unless('', str),
  project: optStr,
  command: str,
  risk: oneOf(...RISKS),
  mode: oneOf(...MODES),
  offersFree: no,
  provider: (value, path) => optStr(value, path) ?? 'gcloud',
  accountName: optStr,
  region: optStr,
});

export const parseCloudApproval = (value: unknown, path = 'cloud'): CloudApproval => readApproval(value, path);
