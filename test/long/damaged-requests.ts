/*
 * Sends an engine random intents, most of them with one value replaced, and accepts only a known
 * code as the answer. The workspace is opened anew in each round, so the intent fits its nodes and
 * carries the current revision. At the end the workspace must pass the parser unchanged and be the
 * same after a kill and a new start.
 */
import { expect } from 'vitest';
import type { Opened } from '../../src/shared/answers.ts';
import { parseWorkspace } from '../../src/shared/workspace.ts';
import { TestEngine } from '../engine.ts';
import { randomIntent } from '../random-intents.ts';
import { checkDatabase } from './killed-engine.ts';

const VALUES = [undefined, null, 0, -1, 1e300, '', 'x', '../..', '__proto__', [], [null], {}, true, { x: 'y' }];

const pick = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]!;

/** The same record with another value somewhere in it. */
function damaged(value: unknown): unknown {
  const fields = value !== null && typeof value === 'object' ? Object.keys(value) : [];
  // A value without fields is replaced, and so is one in five of the others. Otherwise the damage
  // goes one level down, perhaps from the intent to `nodes` and on to its entry `0`.
  if (fields.length === 0 || Math.random() < 0.2) return pick(VALUES);
  // Works on a copy, so the intent that was passed in stays whole.
  const copy = structuredClone(value) as Record<string, unknown>;
  const field = pick(fields);
  copy[field] = damaged(copy[field]);
  return copy;
}

/** Whatever a request holds, it gets an answer, and what is stored stays a workspace that the next start reads. */
export async function sendDamaged(count: number): Promise<void> {
  const engine = await new TestEngine().start();
  try {
    const client = await engine.connect();
    const { id } = await client.ask<{ id: string }>('workspace.create', { name: 'A', icon: '', color: null });
    const codes = new Map<string, number>();
    for (let sent = 0; sent < count; sent++) {
      const { workspace, rev } = await client.ask<Opened>('workspace.open', { id });
      // Keeps the workspace small: of 61 nodes the first 20 stay and 41 are deleted. Such a round
      // counts towards `count` but sends nothing damaged.
      if (workspace.nodes.length > 60) {
        const nodes = workspace.nodes.slice(20).map((node) => node.id);
        await client.ask('workspace.intent', { id, rev, intent: { kind: 'deleteNodes', nodes } });
        continue;
      }
      const intent = randomIntent(Math.random, workspace);
      const given = { id, rev, intent: Math.random() < 0.7 ? damaged(intent) : intent };
      const reply = await client.link.result('workspace.intent', given);
      const code = 'err' in reply ? reply.err.code : 'ok';
      codes.set(code, (codes.get(code) ?? 0) + 1);
      expect(['ok', 'bad_request', 'refused', 'missing', 'unsupported'], JSON.stringify(given.intent)).toContain(code);
    }
    // With 20,000 rounds more than 2,000 must succeed, or the test would only show that everything
    // is refused.
    expect(codes.get('ok')).toBeGreaterThan(count / 10);
    const { workspace } = await client.ask<Opened>('workspace.open', { id });
    expect(JSON.parse(JSON.stringify(parseWorkspace(workspace)))).toEqual(workspace);
    // The kill leaves no time for an orderly end, so the next start has only what was already
    // stored.
    await engine.stop('SIGKILL');
    checkDatabase(engine);
    await engine.start();
    expect((await (await engine.connect()).ask<Opened>('workspace.open', { id })).workspace).toEqual(workspace);
  } finally {
    await engine.dispose();
  }
}
