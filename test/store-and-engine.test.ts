import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { EngineError } from '../src/engine/method.ts';
import { workspaceArea, Workspaces } from '../src/engine/workspaces/index.ts';
import { WorkspaceStore, type Outcome } from '../src/renderer/workspaces/store.ts';
import type { EngineReply } from '../src/shared/protocol.ts';
import { setReporter } from '../src/shared/report.ts';
import { parseWorkspace, type Workspace } from '../src/shared/workspace.ts';
import { randomIntent } from './random-intents.ts';
import { randomNumbers } from './random-numbers.ts';

const overTheWire = <T>(value: T): T => JSON.parse(JSON.stringify(value ?? {})) as T;
const settled = () => new Promise((done) => setImmediate(done));

/** A window and an engine, and between them a link that delivers one message at a time, in any order. */
class Link {
  db = new Database(':memory:');
  workspaces!: Workspaces;
  private readonly random: () => number;
  private readonly underWay = new Set<{ deliver(): void; lose?(): void }>();
  private methods!: ReturnType<typeof workspaceArea>['methods'];
  onPatch: (patch: unknown) => void = () => {};

  constructor(random: () => number) {
    this.random = random;
    this.start();
  }

  private start(): void {
    const send = (name: string, payload: unknown) => {
      const event = overTheWire(payload);
      if (name === 'workspace.patch') this.underWay.add({ deliver: () => this.onPatch(event) });
    };
    this.workspaces = new Workspaces(this.db, { send });
    this.methods = workspaceArea(this.workspaces).methods;
  }

  /** The engine is killed and started again on what it had stored. */
  restart(): void {
    const messages = [...this.underWay];
    this.underWay.clear();
    for (const message of messages) message.lose?.();
    this.db = new Database(this.db.serialize());
    this.start();
  }

  readonly request = (name: string, params: unknown): Promise<EngineReply> =>
    new Promise((answer) => {
      const lose = () => answer({ err: { code: 'lost', msg: 'lost' } });
      const asked = overTheWire(params);
      const deliver = () => {
        const reply = this.carryOut(name, asked);
        this.underWay.add({ deliver: () => answer(reply), lose });
      };
      this.underWay.add({ deliver, lose });
    });

  private carryOut(name: string, params: unknown): EngineReply {
    if (name === 'workspace.intent' && this.random() < 0.05) return { err: { code: 'refused', msg: 'refused' } };
    const method = this.methods[name]!;
    try {
      return { ok: overTheWire(method.run(method.parse(params) as never)) };
    } catch (error) {
      if (!(error instanceof EngineError)) throw error;
      return { err: overTheWire({ code: error.code, msg: error.message, current: error.current }) };
    }
  }

  /** false: nothing was under way. */
  async deliverOne(): Promise<boolean> {
    const messages = [...this.underWay];
    const message = messages[Math.floor(this.random() * messages.length)];
    if (message) this.underWay.delete(message);
    message?.deliver();
    await settled();
    return message !== undefined;
  }
}

async function run(seed: number): Promise<void> {
  const faults: unknown[] = [];
  setReporter((fault) => faults.push(fault));
  const random = randomNumbers(seed);
  const link = new Link(random);
  const id = link.workspaces.create('A', '', null);
  const states = new Map<number, Workspace>();
  const watch = () =>
    link.workspaces.changed.on(({ after }) => {
      states.set(link.workspaces.open(id).rev, after);
      expect(parseWorkspace(overTheWire(after))).toEqual(overTheWire(after));
    });
  states.set(0, link.workspaces.find(id)!);
  watch();

  const opening = WorkspaceStore.open(link, id);
  while (await link.deliverOne());
  const store = await opening;
  link.onPatch = (patch) => store.applyPatch(patch);
  store.onChange = () =>
    expect(overTheWire(store.base), `revision ${store.rev}`).toEqual(overTheWire(states.get(store.rev)));

  const outcomes: Promise<Outcome>[] = [];
  for (let turn = 0; turn < 120; turn++) {
    const chance = random();
    if (chance < 0.45) outcomes.push(store.intent(randomIntent(random, store.view)));
    else if (chance < 0.5) {
      const { rev, workspace } = link.workspaces.open(id);
      try {
        link.workspaces.intent(id, rev, randomIntent(random, workspace)); // somebody else's
      } catch (error) {
        if (!(error instanceof EngineError)) throw error;
      }
    } else if (chance < 0.51) {
      const before = link.workspaces.open(id);
      link.restart();
      watch();
      expect(link.workspaces.open(id).workspace).toEqual(overTheWire(before.workspace));
      await settled();
      void store.reload(true);
    } else await link.deliverOne();
  }
  while (await link.deliverOne());

  if (faults.length > 0) throw faults[0];
  expect(store.busy).toBe(false);
  expect(store.rev).toBe(link.workspaces.open(id).rev);
  expect(overTheWire(store.view)).toEqual(overTheWire(link.workspaces.find(id)));
  await Promise.all(outcomes);
}

// SEEDS=3000 makes a long run
test('window and engine end with the same workspace, whatever the link does', async () => {
  for (let seed = 1; seed <= Number(process.env.SEEDS ?? 60); seed++) {
    await run(seed).catch((error: unknown) => {
      throw new Error(`seed ${seed}`, { cause: error });
    });
  }
});
