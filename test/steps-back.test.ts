/*
 * Plays random intents on a workspace in memory and notes a picture after each one, then undoes
 * everything and redoes everything. Each step back has to land on a picture noted earlier, the
 * last one on the first picture, and the way forward on the final one. The random numbers come
 * from a seed, so a failing walk can be repeated.
 */
import { isDeepStrictEqual } from 'node:util';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { EngineError } from '../src/engine/method.ts';
import { Workspaces } from '../src/engine/workspaces/index.ts';
import { stepName } from '../src/engine/workspaces/steps.ts';
import type { Intent } from '../src/shared/intents.ts';
import { resolvedTabs, tabGroups } from '../src/shared/tabs.ts';
import type { Workspace } from '../src/shared/workspace.ts';
import { randomIntent } from './random-intents.ts';
import { randomNumbers } from './random-numbers.ts';

const byId = <T extends { readonly id: string }>(list: readonly T[]): T[] =>
  list.toSorted((one, other) => (one.id < other.id ? -1 : 1));

/** What a person sees. The order in which the records are kept shows nowhere. */
function picture(workspace: Workspace): unknown {
  const { connections, folders, groups } = workspace;
  const nodes = byId(workspace.nodes);
  const sorted = { ...workspace, nodes };
  const tabs = tabGroups(sorted).map((group) => [group, resolvedTabs(sorted, group).tabs]);
  // The trip through JSON drops keys that are undefined, which the strict comparison would
  // otherwise count as a difference.
  return JSON.parse(JSON.stringify({ nodes, connections: byId(connections), folders, groups, tabs }));
}

function walk(seed: number): void {
  const random = randomNumbers(seed);
  const workspaces = new Workspaces(new Database(':memory:'), { send() {} });
  const id = workspaces.create('A', '', null);
  const now = () => picture(workspaces.find(id)!);
  const send = (intent: Intent) => workspaces.intent(id, workspaces.open(id).rev, intent);
  const passed = [now()];
  for (let turn = 0; turn < 60; turn++) {
    const workspace = workspaces.find(id)!;
    const intent = randomIntent(random, workspace);
    // Undo and redo are left for the end, where the walk takes them in order.
    if (intent.kind === 'undo' || intent.kind === 'redo' || stepName(intent, workspace) === null) continue;
    try {
      send(intent);
    } catch (error) {
      // The engine may refuse a random intent; then the same picture is noted twice, which does no
      // harm. Any other error ends the walk.
      if (!(error instanceof EngineError)) throw error;
    }
    passed.push(now());
  }
  let at = passed.length;
  while (send({ kind: 'undo' }).action) {
    // Searches backwards from the last place found, so a step may skip pictures but never go
    // forward. No match gives -1, which the next line reports.
    at = passed.findLastIndex((state, index) => index < at && isDeepStrictEqual(state, now())); // small steps have joined
    expect(at, 'the way back').toBeGreaterThanOrEqual(0);
  }
  expect(now()).toEqual(passed[0]);
  // The loop ends at the first redo that brings no action, when nothing is left to redo.
  while (send({ kind: 'redo' }).action);
  expect(now()).toEqual(passed.at(-1));
}

// SEEDS=3000 makes a long run
test('all steps back lead through what was there, and all steps forward to where it ended', () => {
  for (let seed = 1; seed <= Number(process.env.SEEDS ?? 150); seed++) {
    try {
      walk(seed);
    } catch (error) {
      throw new Error(`seed ${seed}`, { cause: error });
    }
  }
});
