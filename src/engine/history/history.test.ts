/*
 * Runs a real history and real workspaces over an in-memory database, against a simulated machine
 * whose sessions outlive the engine. Acts go in as intents or as calls on the history, and the
 * tests then look at where the cards stand, with which frame, and what their sessions hold. Clocks
 * are faked, so the delayed end of a closed card's session comes only when a test advances the
 * time. Three tests follow one case each; the last plays seeded random acts and compares every
 * session with a separate record of what was typed.
 */
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { randomNumbers } from '../../../test/random-numbers.ts';
import { encodeJSON, MAX_FRAME } from '../../shared/frames.ts';
import type { Intent } from '../../shared/intents.ts';
import { LOCAL } from '../../shared/target.ts';
import { EngineError } from '../method.ts';
import type { EndedCard } from '../terminals/index.ts';
import type { Keeper } from '../terminals/session.ts';
import { Workspaces } from '../workspaces/index.ts';
import { CardConversations } from '../agents/card-conversations.ts';
import { History, LeftBehinds } from './index.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The sessions of a machine. They outlive the engine, and hold the lines that were typed in them. */
class Machine {
  /**
   * A key means that the session runs, even when its list is empty; ending a session removes the
   * key together with its lines.
   */
  readonly sessions = new Map<string, string[]>();
  /** What agents wrote down, which no end of a session takes away. */
  readonly conversations = new Map<string, string[]>();

  readonly keeper = {
    screen: (id: string) => {
      const lines = this.sessions.get(id);
      // An empty session answers null just as a missing one does, so a farewell keeps no last
      // screen for it.
      return Promise.resolve(lines?.length ? Buffer.from(lines.join('\n')) : null);
    },
    directory: () => Promise.resolve('/'),
    runs: (id: string) => Promise.resolve(this.sessions.has(id)),
  } as unknown as Keeper;
}

/** An engine, a person who closes and brings back, and computers that go on. */
class World {
  readonly machine = new Machine();
  readonly typed = new Map<string, string[]>();
  readonly discarded = new Set<string>();
  workspaces!: Workspaces;
  history!: History;
  left!: LeftBehinds;
  /**
   * Replaced at each restart, while the machine and the record of typed lines stay the same.
   */
  private db = new Database(':memory:');

  constructor() {
    this.start();
  }

  /**
   * The history is made last: it is handed the others, and its constructor already clears
   * leftovers, such as rows of left_behind, and schedules the endings that are still due.
   */
  private start(): void {
    const { db, machine } = this;
    const events = { send: () => {} };
    this.workspaces = new Workspaces(db, events);
    const left = new LeftBehinds(db);
    const terminals = {
      // Ending loses the lines for good, so they survive only if the farewell kept the screen
      // before it called this.
      end: ({ id }: EndedCard) => Promise.resolve(void machine.sessions.delete(id)),
      keeperFor: () => Promise.resolve(machine.keeper),
      places: { isConnected: () => true } as never,
    };
    const known = new CardConversations(db);
    const agents = { byHand: {} as never, remember: () => Promise.resolve(), known, search: {} as never };
    this.left = left;
    const { workspaces } = this;
    this.history = new History({
      ...{ db, workspaces, events, terminals, left, folder: '/' },
      ...{ servers: () => [], ...agents },
    });
  }

  restart(): void {
    // The endings planned by the old engine must go with it. Afterwards a session ends only
    // because the new engine read its ends_at from the database.
    vi.clearAllTimers();
    // The new engine gets a copy of the stored bytes, so nothing survives but what was written to
    // the database.
    this.db = new Database(this.db.serialize());
    this.start();
  }

  send(workspace: string, intent: Intent): string | undefined {
    // Takes the current revision right before sending, so an intent is never based on an older
    // state of the canvas.
    return this.workspaces.intent(workspace, this.workspaces.open(workspace).rev, intent).node;
  }

  /** Opens the card as the window does, and types a line. */
  type(id: string, line: string): void {
    this.typed.set(id, [...(this.typed.get(id) ?? []), line]);
    // Opening comes before the push: lines left behind by an ended session return first, and the
    // new one follows them.
    this.open(id).push(line);
  }

  open(id: string): string[] {
    const { sessions } = this.machine;
    if (!sessions.has(id))
      sessions.set(
        id,
        String(this.left.take(id)?.screen ?? '')
          .split('\n')
          .filter(Boolean),
      );
    return sessions.get(id)!;
  }
}

test('notes of any length are listed once they are closed, and come back whole', async () => {
  const world = new World();
  const { workspaces, history } = world;
  const id = workspaces.create('A', '', null);
  const text = 'x'.repeat(9_000_000);
  const frame = { x: 0, y: 0, w: 100, h: 100 };
  const nodes = [1, 2].map(() => {
    const node = world.send(id, { kind: 'createNote', frame, text })!;
    world.send(id, { kind: 'archiveNodes', nodes: [node], keepRunning: false });
    return node;
  });
  const list = await history.list(id, false);
  // The two notes hold 18 million characters together, so the list has to shorten them to fit into
  // one frame.
  expect(encodeJSON(list).length).toBeLessThan(MAX_FRAME);
  expect(list).toMatchObject({ cards: [{ node: { note: { text: expect.stringMatching(/^x+$/) as string } } }, {}] }); // they are known by how they begin
  await history.reopen({ workspace: id, nodes: nodes.slice(0, 1) });
  expect(workspaces.node(id, nodes[0]!)!.note!.text).toBe(text);
});

test('a card that was laid out to be read comes back where it rests, also with its workspace', async () => {
  const world = new World();
  const { history, workspaces } = world;
  const id = workspaces.create('A', '', null);
  const [large, resting] = [1000, 100].map((w) => ({ x: 0, y: 0, w, h: 100 }));
  const cards = [1, 2].map(() => world.send(id, { kind: 'createNote', frame: large!, text: '' })!);
  const frames = () => cards.map((card) => workspaces.node(id, card)?.frame);
  const seen = { frontmost: true, workspace: id, lifted: [], standard: cards, selection: [], visible: null };
  // Both cards are 1000 wide on the canvas but rest at 100; closing stores the resting frame in
  // place of the current one.
  workspaces.screen = { ...seen, area: undefined, resting: Object.fromEntries(cards.map((card) => [card, resting!])) };

  world.send(id, { kind: 'archiveNodes', nodes: [cards[0]!], keepRunning: false });
  await history.reopen({ workspace: id, nodes: [cards[0]!] });
  // Only the first card was closed, so it comes back 100 wide while the second keeps its 1000.
  expect(frames()).toEqual([resting, large]);
  history.archive.archive(id, true);
  await history.archive.restore(id);
  expect(frames()).toEqual([resting, resting]);
});

test('a card taken out of an archived workspace goes back there by undo, with all that runs in it', async () => {
  const world = new World();
  const { history, workspaces } = world;
  const [old, now] = [workspaces.create('A', '', null), workspaces.create('B', '', null)];
  const frame = { x: 0, y: 0, w: 100, h: 100 };
  const card = world.send(old, { kind: 'createTerminal', frame, target: LOCAL, title: 'T' })!;
  world.type(card, 'vim');
  history.archive.archive(old, false);
  await history.reopen({ workspace: old, nodes: [card], into: now });
  const places = [workspaces.workspaceOf(card)];
  for (const kind of ['undo', 'redo', 'undo'] as const) {
    world.send(now, { kind });
    // 30 s is well past the 10 s of grace, so a session wrongly planned to end would be gone by
    // the final check.
    await vi.advanceTimersByTimeAsync(30_000);
    places.push(workspaces.workspaceOf(card));
  }
  expect(places).toEqual([now, old, now, old]);
  expect(world.machine.sessions.get(card)).toEqual(['vim']);
});

async function live(seed: number): Promise<void> {
  const random = randomNumbers(seed);
  // An empty list gives undefined, which is why the acts on a card check for one first.
  const pick = <T>(list: readonly T[]): T | undefined => list[Math.floor(random() * list.length)];
  const world = new World();
  const homes = [world.workspaces.create('A', '', null), world.workspaces.create('B', '', null)];
  const cards: string[] = [];
  const standing = (workspace: string) => world.workspaces.find(workspace)!.nodes.map((node) => node.id);
  let move: string | undefined;

  // Each entry is equally likely; typing and undo stand here twice to come up more often.
  const acts: ((workspace: string, other: string, card: string | undefined) => unknown)[] = [
    (workspace) => {
      const frame = { x: Math.floor(random() * 9) * 100, y: 0, w: 100, h: 100 };
      const agent = pick(['shell', 'htop']) === 'shell' ? {} : { command: 'htop' };
      cards.push(world.send(workspace, { kind: 'createTerminal', frame, target: LOCAL, title: 'T', ...agent })!);
    },
    (_, __, card) => card && world.type(card, `line ${Math.floor(random() * 1e6)}`),
    (_, __, card) => card && world.type(card, `line ${Math.floor(random() * 1e6)}`),
    (workspace, _, card) =>
      card && world.send(workspace, { kind: 'archiveNodes', nodes: [card], keepRunning: random() < 0.5 }),
    (workspace) => world.send(workspace, { kind: 'archiveNodes', nodes: standing(workspace), keepRunning: false }),
    (workspace) => world.send(workspace, { kind: 'undo' }),
    (workspace) => world.send(workspace, { kind: 'undo' }),
    (workspace) => world.send(workspace, { kind: 'redo' }),
    (workspace) => world.send(workspace, { kind: 'fold', nodes: standing(workspace) }),
    (workspace, other, card) => card && (move = world.workspaces.moves.move(workspace, other, [card]).move),
    () => move && world.workspaces.moves.undo(move),
    (workspace, other) => {
      // Some of these may have been closed in the other workspace. Reopening passes over them, and
      // refuses when none is left.
      const closed = cards.filter((card) => world.workspaces.workspaceOf(card) === null);
      const nodes = closed.slice(0, 1 + Math.floor(random() * 2));
      return world.history.reopen({ workspace, nodes, ...(random() < 0.4 && { into: other }) });
    },
    (workspace) => world.history.archive.archive(workspace, random() < 0.5),
    (workspace) => world.history.archive.restore(workspace),
    () => world.restart(),
  ];

  for (let turn = 0; turn < 60; turn++) {
    const [workspace, other] = random() < 0.5 ? homes : homes.toReversed();
    try {
      await pick(acts)!(workspace!, other!, pick(standing(workspace!)));
    } catch (error) {
      // A refusal is a fair answer to a random act; any other error fails the run.
      if (!(error instanceof EngineError)) throw error;
    }
    // Waits of 0, 500 or 9000 ms can leave a closing within its 10 s of grace, while 30 s lets its
    // session end. Both ways back are thus exercised: to the running session and to the kept
    // screen.
    await vi.advanceTimersByTimeAsync(pick([0, 0, 500, 9000, 30_000])!);

    const canvases = homes.flatMap(standing);
    expect(new Set(canvases).size, 'a card stands in one place').toBe(canvases.length);
  }

  // whatever has been closed comes back, each with all that was ever typed in it
  for (const workspace of homes) {
    await world.history.archive.restore(workspace);
    for (const card of cards.filter((id) => world.workspaces.workspaceOf(id) === null)) {
      try {
        // A card closed in the other workspace is refused here and comes back in that workspace's
        // own round.
        await world.history.reopen({ workspace, nodes: [card] });
      } catch (error) {
        if (!(error instanceof EngineError)) throw error;
      }
    }
  }
  // Sorted lists also reveal duplicates: each card made must stand exactly once across both
  // canvases.
  expect(homes.flatMap(standing).toSorted()).toEqual(cards.toSorted());
  for (const card of cards) expect(world.open(card)).toEqual(world.typed.get(card) ?? []);
}

// SEEDS=3000 makes a long run
test('nothing that was closed is lost, whatever undo, redo, moves, archives and restarts do', async () => {
  for (let seed = 1; seed <= Number(process.env.SEEDS ?? 100); seed++) {
    await live(seed).catch((error: unknown) => {
      // Names the seed, so that a failing run can be played again by itself.
      throw new Error(`seed ${seed}`, { cause: error });
    });
  }
});
