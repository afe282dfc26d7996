// Accounts of coding agents: each is a configuration folder of its own on one machine, with its login and conversations.
// The main account is the agent's standard folder. It is no record; requests name it with the word `PRINCIPAL`.

import { LOCAL, type Target } from './target.ts';
import { fieldsOf, isRecord } from './validate.ts';

export const PRINCIPAL = 'principal';

export type AccountAgent = 'claude' | 'codex';
export type AccountKind = 'subscription' | 'vertex' | 'apiKey' | 'unknown';

export interface VertexProject {
  readonly project: string;
  readonly region: string;
  /** null or empty: the machine's own Google login */
  readonly credentialPath: string | null;
}

export interface AgentAccount {
  readonly id: string;
  readonly agent: AccountAgent;
  readonly target: Target;
  readonly name: string;
  readonly kind: AccountKind;
  readonly origin: 'created' | 'imported';
  readonly folder: string;
  readonly vertex?: VertexProject;
  /** New cards of this agent on this machine open in it. */
  readonly isDefault: boolean;
  /** The vault holds its API key. The key itself never reaches a page. */
  readonly hasKey: boolean;
  /** How many cards use it now. */
  readonly cards: number;
}

/** A folder that a search found. It goes back to the engine as it came, with fields that no page knows. */
export interface AccountCandidate {
  readonly agent: string;
  readonly kind: string;
  readonly name: string;
  readonly folder: string;
  readonly project?: string;
  readonly region?: string;
  readonly credentialPath?: string;
  /** It already is an account. */
  readonly known: boolean;
}

/** What a new account can be, in the order offered. */
export const ACCOUNT_KINDS: Readonly<Record<AccountAgent, readonly AccountKind[]>> = {
  claude: ['subscription', 'vertex', 'apiKey'],
  codex: ['subscription', 'apiKey'],
};

/** Whether an agent has accounts. */
export function accountAgent(raw: unknown): AccountAgent | null {
  return raw === 'claude' || raw === 'codex' ? raw : null;
}

const text = (value: unknown) => (typeof value === 'string' ? value : '');

function readTarget(value: unknown): Target {
  const target = fieldsOf(value);
  const alias = target.kind === 'host' && typeof target.alias === 'string' ? target.alias : fieldsOf(target.host).alias;
  return typeof alias === 'string' ? { kind: 'host', alias } : LOCAL;
}

function readAccount(value: unknown): AgentAccount[] {
  const account = fieldsOf(value);
  const agent = accountAgent(account.agent);
  if (typeof account.id !== 'string' || !agent) return [];
  const { vertex } = account;
  const kind = (['subscription', 'vertex', 'apiKey'] as const).find((known) => known === account.kind);
  return [
    {
      id: account.id,
      agent,
      target: readTarget(account.target),
      name: text(account.name),
      kind: kind ?? 'unknown',
      origin: account.origin === 'imported' ? 'imported' : 'created',
      folder: text(account.folder),
      ...(isRecord(vertex) && {
        vertex: {
          project: text(vertex.project),
          region: text(vertex.region),
          credentialPath: typeof vertex.credentialPath === 'string' ? vertex.credentialPath : null,
        },
      }),
      isDefault: account.isDefault === true,
      hasKey: account.hasKey === true,
      cards: typeof account.cards === 'number' ? account.cards : 0,
    },
  ];
}

/** One malformed account must not hide the others, so it is left out. */
export function parseAccounts(payload: unknown): AgentAccount[] {
  const { accounts } = fieldsOf(payload);
  return Array.isArray(accounts) ? accounts.flatMap(readAccount) : [];
}
