// What each thing that happens does to the New terminal sheet. Time and the engine's answers come in as events like the
// person's own doings, so every order in which they can meet is a line in the table of tests.
//
//   typed command ──600 ms──► read as an agent's command line ─┐
//   typed session ──450 ms──► read as an id ──► looked for ────┴─► the conversation that the card takes up
//   agent, machine, account, folder changed ──350 ms──► the folder's conversations are listed again

import { type AgentAccount, PRINCIPAL } from '../../shared/agent-accounts.ts';
import { parseAgentLine, pastedConversation } from '../../shared/agent-command.ts';
import type { ConversationLocation, SavedConversation } from '../../shared/conversations.ts';
import type { Target } from '../../shared/target.ts';
import { accountKey, type Choice, choiceInfo } from '../agents/choices.ts';
import {
  accountsOffered,
  type Lookup,
  type Offer,
  place,
  resuming,
  rows,
  type SheetState,
  type Timer,
} from './state.ts';

export const DELAYS: Readonly<Record<Timer, number>> = { command: 600, session: 450, list: 350 };

export type SheetEvent =
  | { kind: 'agent'; agent: Choice }
  | { kind: 'title' | 'command' | 'directory' | 'session'; text: string }
  /** `remembered`: the folder last used there. */
  | { kind: 'machine'; target: Target; remembered: string | null }
  | { kind: 'account'; account: string }
  | { kind: 'count'; count: number }
  | { kind: 'chat' | 'autoName' | 'maestro'; on: boolean }
  | { kind: 'icon' | 'color'; name: string }
  /** A row of the list; null stands for a new conversation. */
  | { kind: 'conversation'; id: string | null }
  /** The folder that holds the conversation that was found elsewhere. */
  | { kind: 'useFolder' }
  /** The folder was looked for in vain. */
  | { kind: 'missingFolder' }
  | { kind: 'reload' }
  | { kind: 'elapsed'; timer: Timer }
  | { kind: 'listed'; request: number; rows: readonly SavedConversation[] }
  | { kind: 'located'; request: number; id: string; location: ConversationLocation }
  | { kind: 'accounts'; accounts: readonly AgentAccount[] };

const NOWHERE: Lookup = { kind: 'none' };

export interface SheetStart {
  readonly offer: Offer;
  readonly accounts: readonly AgentAccount[];
  readonly target: Target;
  readonly agent?: Choice | undefined;
  readonly remembered: string | null;
  readonly chat: boolean;
}

export function open({ offer, accounts, target, agent, remembered, chat }: SheetStart): SheetState {
  const wanted = agent && offer.choices.includes(agent) ? agent : 'claude';
  const first = offer.choices.includes(wanted) ? wanted : 'shell';
  const blank: SheetState = {
    offer,
    accounts,
    agent: first,
    title: '',
    ownTitle: '',
    command: '',
    target,
    account: PRINCIPAL,
    accountKey: '',
    directory: '',
    missingFolder: false,
    session: '',
    count: 1,
    chat,
    autoName: true,
    maestro: false,
    icon: null,
    color: null,
    conversation: { kind: 'new' },
    recognised: null,
    located: NOWHERE,
    saved: { place: '', rows: [] },
    due: {},
    started: 0,
    savedRequest: 0,
    locateRequest: 0,
    loading: null,
  };
  return moveTo(pick(blank, first), target, remembered);
}

/** What the sheet was waiting for when it closed is asked again. */
export const openAgain = (filled: SheetState, accounts: readonly AgentAccount[]): SheetState =>
  listSoon(accountsChanged(filled, accounts));

export function next(state: SheetState, event: SheetEvent): SheetState {
  const after = react(state, event);
  // A conversation goes on in one card.
  return resuming(after) && after.count !== 1 ? { ...after, count: 1 } : after;
}

function react(state: SheetState, event: SheetEvent): SheetState {
  switch (event.kind) {
    case 'agent':
      return pick(state, event.agent);
    case 'title':
      return { ...state, title: event.text, autoName: false };
    case 'command':
      return start({ ...state, command: event.text }, 'command');
    case 'session':
      return start({ ...state, session: event.text }, 'session');
    case 'directory':
      return listSoon(leaveSaved({ ...state, directory: event.text, missingFolder: false }));
    case 'missingFolder':
      return { ...state, missingFolder: true };
    case 'machine':
      return moveTo(state, event.target, event.remembered);
    case 'account':
      return listSoon(leaveSaved({ ...state, account: event.account }));
    case 'accounts':
      return accountsChanged(state, event.accounts);
    case 'count':
      return { ...state, count: event.count };
    case 'chat':
    case 'autoName':
    case 'maestro':
      return { ...state, [event.kind]: event.on };
    case 'icon':
    case 'color':
      return { ...state, [event.kind]: event.name };
    case 'conversation':
      return choose(state, event.id);
    case 'useFolder':
      return state.located.kind === 'elsewhere'
        ? list({ ...state, directory: state.located.folder, missingFolder: false, located: NOWHERE })
        : state;
    case 'reload':
      return list(state);
    case 'elapsed':
      return { command: readCommand, session: readSession, list }[event.timer](state);
    case 'listed':
      return event.request === state.savedRequest ? listed(state, event.rows) : state;
    case 'located':
      return located(state, event);
  }
}

// ---- timers

function start(state: SheetState, timer: Timer): SheetState {
  const started = state.started + 1;
  return { ...state, started, due: { ...state.due, [timer]: started } };
}

function stop(state: SheetState, timer: Timer): SheetState {
  const { [timer]: running, ...due } = state.due;
  return running === undefined ? state : { ...state, due };
}

// ---- what runs, and where

function pick(state: SheetState, agent: Choice): SheetState {
  const { label, program } = choiceInfo(agent);
  const named = state.title !== '' && state.title !== state.ownTitle;
  const ownTitle = state.offer.options ? label : '';
  const fresh = agent === state.agent ? state : leaveConversation(state);
  const picked = { ...fresh, agent, ownTitle, command: program, recognised: null };
  return listSoon(withAccount(stop(named ? picked : { ...picked, title: ownTitle }, 'command')));
}

function moveTo(state: SheetState, target: Target, remembered: string | null): SheetState {
  const directory = remembered ?? (state.offer.options ? '~' : '');
  return listSoon(withAccount(leaveSaved({ ...state, target, directory, missingFolder: false })));
}

/** Another agent or machine starts on its own default account, never on the one used before. */
function withAccount(state: SheetState): SheetState {
  const key = accountKey(state.agent, state.target);
  const offered = accountsOffered(state);
  const wanted = key === state.accountKey ? state.account : offered.find(({ isDefault }) => isDefault)?.id;
  const account = offered.some(({ id }) => id === wanted) ? wanted! : PRINCIPAL;
  return { ...state, account, accountKey: offered.length > 0 ? key : '' }; // the accounts may come only now
}

function accountsChanged(state: SheetState, accounts: readonly AgentAccount[]): SheetState {
  const after = withAccount({ ...state, accounts });
  return after.account === state.account ? after : listSoon(leaveSaved(after));
}

// ---- which conversation

/** Whatever was being found out about a typed id no longer counts. */
const forget = (state: SheetState): SheetState =>
  stop({ ...state, located: NOWHERE, locateRequest: state.locateRequest + 1 }, 'session');

function choose(state: SheetState, id: string | null): SheetState {
  const row = id === null ? undefined : rows(state).find((saved) => saved.id === id);
  const name = row?.title ? cardName(row.title) : choiceInfo(state.agent).label;
  const ownTitle = state.offer.options ? name : '';
  return forget({
    ...state,
    title: state.title === state.ownTitle ? ownTitle : state.title,
    ownTitle,
    session: id ?? '',
    conversation: id === null ? { kind: 'new' } : { kind: 'saved', id },
    recognised: null,
  });
}

const leaveConversation = (state: SheetState) => choose(state, null);

/** A saved conversation belongs to its place; "the last one" is there in every place. */
const leaveSaved = (state: SheetState) => (state.conversation.kind === 'saved' ? choose(state, null) : state);

const NAME_LENGTH = 40;

/** The title that a card takes from its conversation. */
const cardName = (title: string): string =>
  title.length > NAME_LENGTH ? `${title.slice(0, NAME_LENGTH - 1)}…` : title;

function readCommand(state: SheetState): SheetState {
  const read = stop(state, 'command');
  const line = state.offer.options ? parseAgentLine(state.command) : undefined;
  if (!line || !state.offer.choices.includes(line.agent)) return read;
  const { program } = choiceInfo(line.agent);
  const same = line.agent === state.agent;
  if (same && state.command.trim() === program) return read;
  const picked = same ? { ...read, command: program } : pick(read, line.agent);
  switch (line.start.kind) {
    case 'new':
      return picked;
    case 'last':
      return { ...choose(picked, null), conversation: { kind: 'last' }, recognised: line };
    case 'conversation':
      return { ...choose(picked, line.start.id), recognised: line };
  }
}

function readSession(state: SheetState): SheetState {
  const text = state.session.trim();
  if (text === '') return leaveSaved(forget(state));
  const id = pastedConversation(text);
  if (id === undefined) return { ...forget(state), located: { kind: 'invalid' } };
  const chosen = choose(state, id);
  const known = rows(state).some((row) => row.id === id);
  return known || !state.offer.locate ? chosen : { ...chosen, located: { kind: 'searching' } };
}

function located(state: SheetState, { request, id, location }: SheetEvent & { kind: 'located' }): SheetState {
  const awaited = state.located.kind === 'searching' && request === state.locateRequest;
  if (!awaited || state.session.trim() !== id) return state; // the list may have held it meanwhile
  const { reached, folder, inFolder } = location;
  if (!reached || folder === undefined) return { ...state, located: { kind: 'missing' } };
  return { ...state, located: inFolder ? { kind: 'here' } : { kind: 'elsewhere', folder } };
}

// ---- the list

function listSoon(state: SheetState): SheetState {
  if (!state.offer.options) return state;
  if (state.agent === 'shell') return stop({ ...state, loading: null, saved: { place: '', rows: [] } }, 'list');
  return start(state, 'list');
}

const list = (state: SheetState): SheetState =>
  stop({ ...state, savedRequest: state.savedRequest + 1, loading: place(state) }, 'list');

function listed(state: SheetState, answer: readonly SavedConversation[]): SheetState {
  if (state.loading === null) return state;
  const after = { ...state, loading: null, saved: { place: state.loading, rows: answer } };
  const { conversation } = state;
  const found = conversation.kind === 'saved' && rows(after).some(({ id }) => id === conversation.id);
  return found ? { ...after, located: NOWHERE } : after;
}
