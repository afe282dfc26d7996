// What the engine tells of the first setup of a computer: its tools, the accounts of the coding agents, and the terminal in
// which something is being installed or signed in to.
import { CODING_AGENTS, TRAITS, type CodingAgent } from './coding-agents.ts';
import { parseTarget, type Target } from './target.ts';
import { isRecord, ProtocolError, type Fields } from './validate.ts';

export const TOOLS = ['tmux', ...CODING_AGENTS] as const;
export type SetupToolName = (typeof TOOLS)[number];

const TOOL_STATES = ['checking', 'missing', 'installing', 'installed', 'failed'] as const;
export type ToolState = (typeof TOOL_STATES)[number];

const ACCOUNT_STATES = ['checking', 'notInstalled', 'signedOut', 'signingIn', 'signedIn'] as const;
export type AccountState = (typeof ACCOUNT_STATES)[number];

const PURPOSES = ['install', 'signIn'] as const;

export interface SetupTool {
  readonly tool: SetupToolName;
  readonly state: ToolState;
  readonly version: string | null;
  /** How a failed installer ended; null: it ended well, and the command is still not found. */
  readonly code: number | null;
  /** The engine can install it here. */
  readonly installable: boolean;
}

export interface SetupAccount {
  readonly agent: CodingAgent;
  readonly state: AccountState;
  readonly email: string | null;
  readonly plan: string | null;
}

/** The terminal that runs now, or the last one. */
export interface SetupRun {
  readonly purpose: (typeof PURPOSES)[number];
  readonly tool: SetupToolName | null;
  readonly agent: CodingAgent | null;
  readonly channel: number | null;
  readonly running: boolean;
  readonly exitCode: number | null;
}

export interface SetupStatus {
  /** It was finished once on this computer. */
  readonly completed: boolean;
  readonly platform: string;
  readonly machine: string;
  readonly system: string;
  /** How to greet the person. */
  readonly person: string;
  readonly packageManager: string | null;
  readonly tools: readonly SetupTool[];
  readonly accounts: readonly SetupAccount[];
  readonly run: SetupRun | null;
}

/** What the person asked to install or to sign in to. */
export type RunWish =
  | { readonly purpose: 'install'; readonly tool: SetupToolName }
  | { readonly purpose: 'signIn'; readonly agent: CodingAgent };

export interface AgentInstalled {
  readonly workspace: string;
  /** The card in which it was installed. */
  readonly node: string;
  readonly agent: CodingAgent;
  readonly target: Target;
}

function record(value: unknown, path: string): Fields {
  if (isRecord(value)) return value;
  throw new ProtocolError(`${path}: não é um objeto`);
}

function text(value: unknown, path: string): string {
  if (typeof value === 'string') return value;
  throw new ProtocolError(`${path}: não é texto`);
}

function number(value: unknown, path: string): number {
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new ProtocolError(`${path}: não é número`);
}

function flag(value: unknown, path: string, fallback: boolean): boolean {
  if (value == null) return fallback;
  if (typeof value === 'boolean') return value;
  throw new ProtocolError(`${path}: não é verdadeiro/falso`);
}

const orNull = <T>(value: unknown, path: string, parse: (value: unknown, path: string) => T): T | null =>
  value == null ? null : parse(value, path);

function entries<T>(value: unknown, path: string, parse: (item: unknown, path: string) => T | null): T[] {
  if (value == null) return [];
  if (!Array.isArray(value)) throw new ProtocolError(`${path}: não é uma lista`);
  return value.flatMap((item, index) => parse(item, `${path}[${index}]`) ?? []);
}

const known = <T extends string>(words: readonly T[], value: string): T | null =>
  words.find((word) => word === value) ?? null;

function choice<T extends string>(words: readonly T[], value: unknown, path: string): T {
  const given = text(value, path);
  const found = known(words, given);
  if (found === null) throw new ProtocolError(`${path}: desconhecido: ${given}`);
  return found;
}

/** A newer engine may name more than this window knows. */
const openChoice = <T extends string>(words: readonly T[], value: unknown, path: string): T | null =>
  known(words, text(value, path));

function parseTool(value: unknown, path: string): SetupTool | null {
  const { tool: name, state, version, code, installable } = record(value, path);
  const tool = openChoice(TOOLS, name, `${path}.tool`);
  return (
    tool && {
      tool,
      state: choice(TOOL_STATES, state, `${path}.state`),
      version: orNull(version, `${path}.version`, text),
      code: orNull(code, `${path}.code`, number),
      installable: flag(installable, `${path}.installable`, true),
    }
  );
}

function parseAccount(value: unknown, path: string): SetupAccount | null {
  const { agent: name, state, email, plan } = record(value, path);
  const agent = openChoice(CODING_AGENTS, name, `${path}.agent`);
  return (
    agent && {
      agent,
      state: choice(ACCOUNT_STATES, state, `${path}.state`),
      email: orNull(email, `${path}.email`, text),
      plan: orNull(plan, `${path}.plan`, text),
    }
  );
}

function parseRun(value: unknown, path: string): SetupRun {
  const { purpose, tool, agent, channel, running, exitCode } = record(value, path);
  return {
    purpose: choice(PURPOSES, purpose, `${path}.purpose`),
    tool: orNull(tool, `${path}.tool`, (name, at) => openChoice(TOOLS, name, at)),
    agent: orNull(agent, `${path}.agent`, (name, at) => openChoice(CODING_AGENTS, name, at)),
    channel: orNull(channel, `${path}.channel`, number),
    running: flag(running, `${path}.running`, false),
    exitCode: orNull(exitCode, `${path}.exitCode`, number),
  };
}

export function parseSetupStatus(value: unknown, path = 'setup'): SetupStatus {
  const given = record(value, path);
  const named = (name: string, fallback: string) => orNull(given[name], `${path}.${name}`, text) ?? fallback;
  return {
    completed: flag(given.completed, `${path}.completed`, false),
    platform: named('platform', 'linux'),
    machine: named('machine', ''),
    system: named('system', ''),
    person: named('person', ''),
    packageManager: orNull(given.packageManager, `${path}.packageManager`, text),
    tools: entries(given.tools, `${path}.tools`, parseTool),
    accounts: entries(given.accounts, `${path}.accounts`, parseAccount),
    run: orNull(given.run, `${path}.run`, parseRun),
  };
}

export function parseAgentInstalled(value: unknown, path = 'agents.installed'): AgentInstalled {
  const { workspace, node, agent, target } = record(value, path);
  return {
    workspace: text(workspace, `${path}.workspace`),
    node: text(node, `${path}.node`),
    agent: choice(CODING_AGENTS, agent, `${path}.agent`),
    target: parseTarget(target, `${path}.target`),
  };
}

export const toolName = (tool: SetupToolName): string => (tool === 'tmux' ? tool : TRAITS[tool].label);

const PLANS = new Map([
  ['max', 'Claude Max'],
  ['pro', 'Claude Pro'],
  ['team', 'Claude Team'],
  ['enterprise', 'Claude Enterprise'],
]);

export const planName = (plan: string): string => PLANS.get(plan) ?? plan;

export const accountLine = ({ email, plan }: Pick<SetupAccount, 'email' | 'plan'>): string =>
  [email, plan && planName(plan)].filter(Boolean).join(' · ');

export type SetupStep = 'welcome' | 'tools' | 'accounts' | 'voice' | 'done';
export type RailStep = 'install' | Exclude<SetupStep, 'welcome'>;

export const railSteps = (voice: boolean): RailStep[] => [
  'install',
  'tools',
  'accounts',
  ...(voice ? (['voice'] as const) : []),
  'done',
];
