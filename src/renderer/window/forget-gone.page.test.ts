/*
 * Checks which remembered keys `forgetGone` drops and which it must leave. `answer` plays the
 * engine with one open and one archived workspace, and the table varies whether an undo step is
 * left and whether one request fails. Only with full answers and no step to undo may the keys of
 * unknown cards go.
 */
import { expect, test } from 'vitest';
import { card, workspaceOf } from '../../../test/cards.ts';
import { setFeatures } from '../base/features.ts';
import { remember, rememberedKeys } from '../base/remember.ts';
import { forgetGone } from './forget-gone.ts';

/**
 * Each stays for its own reason: a closed card, cards on the archived and the open workspace, a
 * key without a known prefix, and the ids of the two workspaces.
 */
const KEPT = ['draft.closed', 'drawing.archived', 'drawing.stands', 'page', 'unsent.here', 'unsent.shelf'];
/**
 * One key for each prefix, with an id that no answer contains.
 */
const GONE = ['draft.gone', 'drawing.gone', 'unsent.gone'];

const summary = (id: string) => ({ id, name: id, icon: '', color: null });
const archivedAt = '2027-01-02T00:00:00.000Z';
const closed = {
  ...{ node: card('closed'), archivedAt, preview: null, groupName: null },
  ...{ keptRunning: false, maestro: false, recruiter: null, role: null },
};

/** Two workspaces, one of them archived. */
function answer(method: string, id: string, undo: string | null): unknown {
  if (method === 'workspace.list') return { workspaces: [summary('here')] };
  if (method === 'workspace.archived') return { workspaces: [{ ...summary('shelf'), archivedAt }] };
  if (method === 'history.list') return { workspace: id, archivedAt: null, cards: [closed], running: [] };
  // The open workspace holds the card `stands`, the archived one the card `archived`.
  const workspace = { ...workspaceOf([card(id === 'here' ? 'stands' : 'archived')]), id };
  return { workspace, rev: 1, undo: { workspace: id, rev: 1, undo, redo: null } };
}

test.each([
  { title: 'goes', undo: null, lost: '', stay: KEPT },
  { title: 'stays while a step back may bring it', undo: 'delete', lost: '', stay: [...KEPT, ...GONE] },
  { title: 'stays while the engine has not told all', undo: null, lost: 'history.list', stay: [...KEPT, ...GONE] },
])('what is remembered for a deleted card $title', async ({ undo, lost, stay }) => {
  localStorage.clear();
  setFeatures(['history']);
  for (const key of [...KEPT, ...GONE]) remember(key, 'x');
  const request = async (method: string, params: unknown) =>
    method === lost
      ? { err: { code: 'lost', msg: '' } }
      : { ok: answer(method, String((params as { id?: string; workspace?: string }).id ?? 'here'), undo) };
  // With a lost answer `forgetGone` rejects. That is expected here: what counts is the keys left
  // afterwards.
  await forgetGone({ request }).catch(() => {});
  expect(rememberedKeys().toSorted()).toEqual(stay.toSorted());
});
