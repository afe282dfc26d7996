// The conversations that a coding agent keeps for a folder, as the engine lists them.

import { fieldsOf } from './validate.ts';

export interface ConversationOwner {
  readonly title: string;
  readonly workspace: string;
  readonly node: string;
}

export interface SavedConversation {
  readonly id: string;
  /** Empty for an untitled one. */
  readonly title: string;
  /** ISO time of the last change. */
  readonly updated: string;
  /** The card in which it is open now. */
  readonly owner?: ConversationOwner;
}

export interface ConversationLocation {
  /** The machine could be searched. */
  readonly reached: boolean;
  /** Where the conversation lies; left out when it was not found. */
  readonly folder?: string;
  /** That folder is the one asked about. */
  readonly inFolder: boolean;
}

const allTexts = (...values: unknown[]) => values.every((value) => typeof value === 'string');

function readOwner(value: unknown): { owner?: ConversationOwner } {
  const { title, workspace, node } = fieldsOf(value);
  return allTexts(title, workspace, node) ? { owner: { title, workspace, node } as ConversationOwner } : {};
}

/** Rows that cannot be shown are left out; anything else than a list is none. */
export function parseConversations(answer: unknown): SavedConversation[] {
  const { conversations } = fieldsOf(answer);
  if (!Array.isArray(conversations)) return [];
  return conversations.map(fieldsOf).flatMap(({ id, title, updated, owner }) => {
    if (typeof id !== 'string' || typeof title !== 'string') return [];
    return [{ id, title, updated: typeof updated === 'string' ? updated : '', ...readOwner(owner) }];
  });
}

export function parseLocation(answer: unknown): ConversationLocation {
  const { reached, folder, inFolder } = fieldsOf(answer);
  return {
    reached: reached === true,
    ...(typeof folder === 'string' && folder && { folder }),
    inFolder: inFolder === true,
  };
}
