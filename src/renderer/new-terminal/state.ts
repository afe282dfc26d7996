// The state of the New terminal sheet, and what follows from it. All of it is plain data: what the sheet waits for stands
// in it too, as timers that are due and requests that are under way.

import { type AgentAccount, accountAgent, PRINCIPAL } from '../../shared/agent-accounts.ts';
import type { AgentLine } from '../../shared/agent-command.ts';
import type { ConversationOwner, SavedConversation } from '../../shared/conversations.ts';
import { machineKey, sameTarget, type Target } from '../../shared/target.ts';
import { type Choice, choiceInfo, traitsOf } from '../agents/choices.ts';
import { t } from '../base/i18n.ts';

/** What the engine can do; it stays as it was when the sheet opened. */
export interface Offer {
  readonly choices: readonly Choice[];
  /** Everything beyond a name, a machine and a folder. */
  readonly options: boolean;
  /** A conversation can be looked for on the whole machine, and untitled ones are listed. */
  readonly locate: boolean;
  readonly accounts: boolean;
  readonly chat: boolean;
  readonly naming: boolean;
  readonly maestro: boolean;
}

export type Conversation =
  | { readonly kind: 'new' }
  /** The folder's last one. */
  | { readonly kind: 'last' }
  | { readonly kind: 'saved'; readonly id: string };

/** What is known of an id that was typed or pasted. */
export type Lookup =
  | { readonly kind: 'none' }
  | { readonly kind: 'searching' }
  | { readonly kind: 'here' }
  | { readonly kind: 'elsewhere'; readonly folder: string }
  | { readonly kind: 'missing' }
  | { readonly kind: 'invalid' };

export type Timer = 'command' | 'session' | 'list';

export interface SheetState {
  readonly offer: Offer;
  readonly accounts: readonly AgentAccount[];

  readonly agent: Choice;
  readonly title: string;
  /** The title as the sheet itself last wrote it: a title of the person's own is never replaced. */
  readonly ownTitle: string;
  readonly command: string;
  readonly target: Target;
  readonly account: string;
  /** For which agent and machine `account` was chosen. */
  readonly accountKey: string;
  readonly directory: string;
  /** The machine has no such folder; asked again all the same, the terminal opens in the home. */
  readonly missingFolder: boolean;
  readonly session: string;
  readonly count: number;
  readonly chat: boolean;
  readonly autoName: boolean;
  readonly maestro: boolean;
  readonly icon: string | null;
  readonly color: string | null;

  readonly conversation: Conversation;
  /** The pasted command line that the choices were last taken from. */
  readonly recognised: AgentLine | null;
  readonly located: Lookup;
  /** The last list, and the `place` that it was loaded for. */
  readonly saved: { readonly place: string; readonly rows: readonly SavedConversation[] };

  /** Timers that run. Each start has a number of its own. */
  readonly due: Readonly<Partial<Record<Timer, number>>>;
  readonly started: number;
  /** Numbers of the last list request and of the last lookup. Only their answers count. */
  readonly savedRequest: number;
  readonly locateRequest: number;
  /** The place whose list is on its way. */
  readonly loading: string | null;
}

export const label = ({ agent }: SheetState): string => choiceInfo(agent).label;

const plainCommand = ({ agent, command }: SheetState) => command.trim() === choiceInfo(agent).program;

/** A changed command runs as it is and takes up no conversation. */
export const resumable = (state: SheetState): boolean =>
  state.offer.options && (traitsOf(state.agent)?.resumes ?? false) && plainCommand(state);

export const resuming = (state: SheetState): boolean => resumable(state) && state.conversation.kind !== 'new';

export const offersNaming = (state: SheetState): boolean =>
  state.offer.naming && (traitsOf(state.agent)?.namedByAI ?? false) && plainCommand(state);

/** A conversation has its name already, and whoever leads a team is named by the person. */
export const namingBlocked = ({ conversation, maestro }: SheetState): boolean => conversation.kind !== 'new' || maestro;

export const offersChat = ({ offer, agent }: SheetState): boolean => offer.chat && (traitsOf(agent)?.hasChat ?? false);

export const offersMaestro = ({ offer, agent }: SheetState): boolean =>
  offer.maestro && (traitsOf(agent)?.canBeMaestro ?? false);

/** The typed id must be settled first, unless the command takes up nothing anyway. */
export const blocked = (state: SheetState): boolean =>
  resumable(state) && ['searching', 'missing', 'invalid'].includes(state.located.kind);

export const offersAccounts = ({ offer, agent }: SheetState): boolean => offer.accounts && accountAgent(agent) !== null;

/** The accounts to choose from, beside the main one. */
export function accountsOffered(state: SheetState): readonly AgentAccount[] {
  if (!offersAccounts(state)) return [];
  return state.accounts.filter(({ agent, target }) => agent === state.agent && sameTarget(target, state.target));
}

/** What requests about conversations say of the account: nothing for the main one. */
export const accountParams = (state: SheetState): { account?: string } =>
  offersAccounts(state) && state.account !== PRINCIPAL ? { account: state.account } : {};

export const folder = ({ directory }: SheetState): string => directory.trim() || '~';

/** Where conversations are looked for: an agent keeps them for each machine, account and folder. */
export const place = (state: SheetState): string =>
  JSON.stringify([state.agent, machineKey(state.target), accountParams(state).account ?? null, folder(state)]);

/** The listed conversations. A list that was loaded for another place counts as empty: its ids mean nothing here. */
export const rows = (state: SheetState): readonly SavedConversation[] =>
  state.saved.place === place(state) ? state.saved.rows : [];

/** The list is on its way, or will be asked for in a moment. */
export const searching = ({ due, loading }: SheetState): boolean => due.list !== undefined || loading !== null;

/** The card in which the chosen conversation is open now. */
export function openOwner(state: SheetState): ConversationOwner | null {
  const { conversation } = state;
  if (!resumable(state) || conversation.kind === 'new') return null;
  const listed = rows(state);
  const chosen = conversation.kind === 'last' ? listed[0] : listed.find(({ id }) => id === conversation.id);
  return chosen?.owner ?? null;
}

export function createLabel(state: SheetState): string {
  if (openOwner(state)) return t('Ir para o cartão');
  if (resumable(state) && state.conversation.kind === 'saved') return t('Retomar sessão');
  return state.count > 1 ? t('Criar %lld terminais', state.count) : t('Criar terminal');
}
