/*
 * Joins the window's store to a real engine by a simulated link and checks that both end up with
 * the same content. Requests, replies and patches wait in the link until a test delivers one, so
 * the seed decides what arrives when. One test sends random intents over a link that mixes up the
 * order and refuses some; the other has two writers in one note over an orderly link. In both the
 * engine is restarted at times, and everything under way is lost.
 */
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { EngineError } from '../src/engine/method.ts';
import { workspaceArea, Workspaces } from '../src/engine/workspaces/index.ts';
import { NoteText } from '../src/renderer/notes/note-text.ts';
import { WorkspaceStore, type Outcome } from '../src/renderer/workspaces/store.ts';
import { changeNode } from '../src/shared/draft.ts';
import type { EngineReply } from '../src/shared/protocol.ts';
import { setReporter } from '../src/shared/report.ts';
import { parseWorkspace, type Workspace } from '../src/shared/workspace.ts';
import { randomIntent } from './random-intents.ts';
import { randomNumbers } from './random-numbers.ts';

/**
 * Copies a value as a real connection would: keys that are undefined vanish, and the two sides
 * share no object. Nothing at all becomes {}.
 */
const overTheWire = <T>(value: T): T => JSON.parse(JSON.stringify(value ?? {})) as T;
/**
 * setImmediate comes after the promise callbacks that are already waiting, so both sides have
 * reacted to a message before the test goes on.
 */
const settled = () => new Promise((done) => setImmediate(done));

/** A window and an engine, and between them a link that delivers one message at a time, mostly in any order. */
class Link {
  db = new Database(':memory:');
  workspaces!: Workspaces;
  private readonly random: () => number;
  /**
   * A Set keeps the order of insertion, on which the orderly link relies when it takes the first.
   * Patches have no lose: nobody waits for them, so they vanish silently.
   */
  private readonly underWay = new Set<{ deliver(): void; lose?(): void }>();
  private methods!: ReturnType<typeof workspaceArea>['methods'];
  onPatch: (patch: unknown) => void = () => {};
  private readonly isGood: boolean;

  /** `isGood`: everything arrives in its order, and nothing is refused. */
  constructor(random: () => number, isGood = false) {
    this.random = random;
    this.isGood = isGood;
    this.start();
  }

  /**
   * Makes a new engine object on the current database. Whoever listened to the old one has to
   * subscribe again.
   */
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
    // The new database is made from the bytes of the old one, so only what was stored outlives the
    // restart.
    this.db = new Database(this.db.serialize());
    this.start();
  }

  readonly request = (name: string, params: unknown): Promise<EngineReply> =>
    new Promise((answer) => {
      const lose = () => answer({ err: { code: 'lost', msg: 'lost' } });
      const asked = overTheWire(params);
      // A request makes two trips, and its reply is a message of its own, which patches can
      // overtake. If the reply is lost, the window hears "lost" although the engine has carried
      // out the change.
      const deliver = () => {
        const reply = this.carryOut(name, asked);
        this.underWay.add({ deliver: () => answer(reply), lose });
      };
      this.underWay.add({ deliver, lose });
    });

  private carryOut(name: string, params: unknown): EngineReply {
    // About one intent in twenty is refused before the engine sees it.
    if (name === 'workspace.intent' && !this.isGood && this.random() < 0.05)
      return { err: { code: 'refused', msg: 'refused' } };
    const method = this.methods[name]!;
    try {
      return { ok: overTheWire(method.run(method.parse(params) as never)) };
    } catch (error) {
      // An EngineError is an answer the window must cope with; anything else is thrown on and
      // fails the test.
      if (!(error instanceof EngineError)) throw error;
      return { err: overTheWire({ code: error.code, msg: error.message, current: error.current }) };
    }
  }

  /** false: nothing was under way. */
  async deliverOne(): Promise<boolean> {
    const messages = [...this.underWay];
    // With nothing under way the index is 0 and the message undefined, so the result is false and
    // the loops that empty the link come to an end.
    const message = messages[this.isGood ? 0 : Math.floor(this.random() * messages.length)];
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
      // Notes the engine's state under its revision, against which the store's base is checked
      // later. Each state must also pass the parser unchanged.
      states.set(link.workspaces.open(id).rev, after);
      expect(parseWorkspace(overTheWire(after))).toEqual(overTheWire(after));
    });
  // The workspace was created before anyone watched, so its first state is entered by hand.
  states.set(0, link.workspaces.find(id)!);
  watch();

  // Opening needs replies that arrive only when delivered. Awaiting it before the link is emptied
  // would wait forever.
  const opening = WorkspaceStore.open(link, id);
  while (await link.deliverOne());
  const store = await opening;
  link.onPatch = (patch) => store.applyPatch(patch);
  store.onChange = () =>
    expect(overTheWire(store.base), `revision ${store.rev}`).toEqual(overTheWire(states.get(store.rev)));

  const outcomes: Promise<Outcome>[] = [];
  for (let turn = 0; turn < 120; turn++) {
    // Of 100 turns about 45 send an intent from the window, 5 change the workspace directly in the
    // engine, 1 restarts it, and 49 deliver a message.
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
      // Not awaited, since its replies too come by deliverOne. It is needed because the link does
      // not send lost patches again.
      void store.reload(true);
    } else await link.deliverOne();
  }
  while (await link.deliverOne());

  // Faults reported on the way come first, as they say more than the differences that follow from
  // them.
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

/** The person and an agent write in one note, while the engine is killed now and then. */
async function writeTogether(seed: number): Promise<void> {
  const random = randomNumbers(seed);
  // Orderly and without refusals, so that a restart is the only thing that loses messages.
  const link = new Link(random, true);
  const id = link.workspaces.create('A', '', null);
  const frame = { x: 0, y: 0, w: 100, h: 100 };
  const node = link.workspaces.intent(id, 0, { kind: 'createNote', frame, text: 'a b c\nd e f\ng h i' }).node!;
  const textIn = () => link.workspaces.node(id, node)!.note!.text;
  const opening = WorkspaceStore.open(link, id);
  while (await link.deliverOne());
  const store = await opening;
  // The text as the person's editor shows it: the editor reads and writes it through the two
  // functions below, and the turns type into it.
  let text = textIn();
  const editor = new NoteText(text, {
    read: () => text,
    write: (given) => (text = given),
    whenWhole: (run) => run(),
    send: async (given, on) =>
      (await store.intent({ kind: 'setNoteText', node, text: given }, [on])).status !== 'failed',
    notice: () => {},
  });
  link.onPatch = (patch) => store.applyPatch(patch);
  store.onChange = (view) => editor.arrived(view.nodes[0]!.note!.text);

  const words: string[] = [];
  // Adds a new one-letter word, α first, then β and so on. It goes in only before white space or
  // at the end, so no word is split: "a b" can become "a α b" or "a b α".
  const withWord = (before: string): string => {
    const word = String.fromCharCode(0x3b1 + words.length);
    words.push(word);
    const ends = [...before.matchAll(/\s|$/g)].map(({ index }) => index);
    const at = ends[Math.floor(random() * ends.length)]!;
    return `${before.slice(0, at)}${random() < 0.5 ? ' ' : '\n'}${word}${before.slice(at)}`;
  };
  for (let turn = 0; turn < 60; turn++) {
    const chance = random();
    if (chance < 0.2) {
      text = withWord(text);
      editor.typed();
      void editor.flush();
    } else if (chance < 0.3) {
      const changed = withWord(textIn());
      // The agent's part: it starts from the engine's text and changes it there, so the window
      // learns of it by a patch.
      link.workspaces.change(id, (draft) =>
        changeNode(draft, node, (now) => ({ ...now, note: { ...now.note!, text: changed } })),
      );
    } else if (chance < 0.33) {
      link.restart();
      await settled();
      void store.reload(true);
    } else await link.deliverOne();
  }
  while (await link.deliverOne());
  // Sorted, because the order of words may depend on who came first; a lost or doubled word still
  // shows as a difference.
  expect(textIn().split(/\s+/).toSorted()).toEqual([...'abcdefghi', ...words].toSorted());
  expect(text).toBe(textIn());
}

test('no word of a note that two write in is lost or doubled, whenever the engine ends', async () => {
  for (let seed = 1; seed <= Number(process.env.SEEDS ?? 60); seed++) {
    await writeTogether(seed).catch((error: unknown) => {
      throw new Error(`seed ${seed}`, { cause: error });
    });
  }
});
