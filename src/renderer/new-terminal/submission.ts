// What the sheet gives when the person is done with it.

import type { ConversationOwner } from '../../shared/conversations.ts';
import { choiceInfo } from '../agents/choices.ts';
import { t } from '../base/i18n.ts';
import type { NewTerminalRequest } from './create.ts';
import { next } from './model.ts';
import {
  blocked,
  namingBlocked,
  offersAccounts,
  offersChat,
  offersMaestro,
  offersNaming,
  openOwner,
  resumable,
  rows,
  type SheetState,
} from './state.ts';

export type Submission =
  /** Something about the chosen conversation must be settled first. */
  | { readonly kind: 'blocked' }
  /** The conversation is open there already. */
  | { readonly kind: 'goTo'; readonly owner: ConversationOwner }
  | { readonly kind: 'create'; readonly request: NewTerminalRequest };

/** What was typed last counts, also when nobody has read it yet. */
export function submit(state: SheetState): { state: SheetState; submission: Submission } {
  const read = next(state, { kind: 'elapsed', timer: 'command' });
  const settled = read.due.session === undefined ? read : next(read, { kind: 'elapsed', timer: 'session' });
  return { state: settled, submission: submissionOf(settled) };
}

/** A plain shell with the same machine, folder and name, whatever else is chosen. */
export function shellRequest(state: SheetState): NewTerminalRequest {
  return requestOf(next(state, { kind: 'agent', agent: 'shell' }));
}

function submissionOf(state: SheetState): Submission {
  if (blocked(state)) return { kind: 'blocked' };
  const owner = openOwner(state);
  return owner ? { kind: 'goTo', owner } : { kind: 'create', request: requestOf(state) };
}

function requestOf(state: SheetState): NewTerminalRequest {
  const typed = state.command.trim();
  const changed = typed !== choiceInfo(state.agent).program;
  const agent = state.agent === 'shell' || changed ? null : state.agent;
  const name = agent ? choiceInfo(agent).label : t('Terminal');
  const chat = agent !== null && state.chat && offersChat(state);
  const maestro = agent !== null && state.maestro && offersMaestro(state);
  const autoName = agent !== null && state.autoName && offersNaming(state) && !namingBlocked(state);
  return {
    target: state.target,
    agent,
    title: state.title.trim() || name,
    directory: state.directory.trim() || null,
    ...(maestro && { maestro }),
    ...(autoName && { autoName }),
    ...(chat && { chat }),
    ...(agent && offersAccounts(state) && { account: state.account }),
    ...(state.offer.options && {
      count: state.count,
      ...(changed && typed && { command: typed }),
      ...(state.icon && { icon: state.icon }),
      ...(state.color && { color: state.color }),
      ...conversationOf(state, chat),
    }),
  };
}

function conversationOf(state: SheetState, chat: boolean): Pick<NewTerminalRequest, 'conversation' | 'continueLast'> {
  const { conversation } = state;
  if (!resumable(state) || conversation.kind === 'new') return {};
  if (conversation.kind === 'saved') return { conversation: conversation.id };
  // A chat shows what was said before, so it needs to know which conversation that is.
  const newest = chat ? rows(state)[0]?.id : undefined;
  return newest === undefined ? { continueLast: true } : { conversation: newest };
}
