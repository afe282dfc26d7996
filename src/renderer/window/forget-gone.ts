// What the window remembers for the next start is of no use once its card or workspace is gone for good, and would fill the
// storage. Closed cards, archived workspaces and what a step back may bring are not gone.

import { parseOpened, parseWorkspaceList } from '../../shared/answers.ts';
import { parseArchivedWorkspaces, parseHistoryList } from '../../shared/history.ts';
import { EngineError } from '../../shared/protocol.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { has } from '../base/features.ts';
import { forget, rememberedKeys } from '../base/remember.ts';

/** Before the id of a workspace or a card: texts, drafts of chats, drawings. */
const KEPT = /^(unsent|draft|drawing)\./;

/** Without every answer nothing is known to be gone. */
export async function forgetGone(api: EngineApi): Promise<void> {
  const kept = rememberedKeys().filter((key) => KEPT.test(key));
  if (kept.length === 0 || !has('history')) return;
  const ask = async <T>(method: string, params: object, read: (answer: unknown) => T): Promise<T> => {
    const reply = await api.request(method, params);
    if ('err' in reply) throw new EngineError(reply.err.code, reply.err.msg);
    return read(reply.ok);
  };
  const archived = await ask('workspace.archived', {}, parseArchivedWorkspaces);
  const listed = await ask('workspace.list', {}, parseWorkspaceList);
  const there = new Set<string>();
  for (const { id } of [...archived, ...listed]) {
    const { undo, workspace } = await ask('workspace.open', { id }, parseOpened);
    const closed = await ask('history.list', { workspace: id, connect: false }, parseHistoryList);
    if (undo?.undo || undo?.redo) return;
    for (const one of [workspace, ...workspace.nodes, ...closed.cards.map(({ node }) => node)]) there.add(one.id);
  }
  for (const key of kept) if (!there.has(key.replace(KEPT, ''))) forget(key);
}
