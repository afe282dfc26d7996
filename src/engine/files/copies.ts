// Copies between any two machines. Each is built in a hidden folder beside its goal and takes its place only when it is
// whole: what stops half-way leaves nothing behind, and what was there before stays.
import { randomUUID } from 'node:crypto';
import { pipeline } from 'node:stream/promises';
import type { FileRef } from '../../shared/files.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import { Gate } from '../gate.ts';
import { told, type Events } from '../method.ts';
import type { CopyWatch, Disk } from './disk.ts';
import { mustBeAbsolute, type Disks } from './disks.ts';
import { checkedName, realGoal } from './operations.ts';
import { refused, taken } from './problems.ts';
import { CopyProgress } from './copy-progress.ts';
import { toUnpacker } from './flows.ts';

export interface CopyRequest {
  readonly item: FileRef;
  readonly into: { readonly target: Target; readonly path: string };
  readonly name: string;
  readonly replace: boolean;
  /** Names the copy in its progress, and for who wants to stop it. */
  readonly transfer?: string | null;
}

/** As many as each server has places for: copies in opposite directions would wait for each other otherwise. */
const between = new Gate(2);

interface Ends {
  readonly from: Disk;
  readonly path: string;
  readonly to: Disk;
  readonly folder: string;
}

export class Copies {
  private readonly disks: Disks;
  private readonly events: Events;
  private readonly running = new Map<string, { stopper: AbortController; done: Promise<void> }>();

  constructor(disks: Disks, events: Events) {
    this.disks = disks;
    this.events = events;
  }

  cancel(transfer: string): void {
    this.running.get(transfer)?.stopper.abort();
  }

  /** Stops all of them, and waits until what was half copied has gone. */
  async stop(): Promise<void> {
    const running = [...this.running.values()];
    for (const { stopper } of running) stopper.abort();
    await Promise.allSettled(running.map(({ done }) => done));
  }

  /** Resolves when the copy has arrived whole. */
  async copy(request: CopyRequest): Promise<void> {
    const name = request.transfer ?? randomUUID();
    const stopper = new AbortController();
    const done = this.carryOut(request, stopper);
    this.running.set(name, { stopper, done });
    await done.finally(() => this.running.delete(name));
  }

  private async carryOut(request: CopyRequest, stopper: AbortController): Promise<void> {
    const { item, into, name, replace, transfer = null } = request;
    const progress = new CopyProgress(transfer, this.events);
    const watch = { signal: stopper.signal, copied: progress.add.bind(progress) };
    try {
      const [from, to] = [await this.disks.of(item.target), await this.disks.of(into.target)];
      const ends = { from, path: mustBeAbsolute(from, item.path), to, folder: mustBeAbsolute(to, into.path) };
      const goal = to.paths.join(ends.folder, checkedName(to, name));
      const isSameMachine = sameTarget(item.target, into.target);
      if (isSameMachine) await refuseCircle(ends, name);
      if (!replace && (await to.exists(goal))) throw taken();
      void from.weigh(ends.path).then(progress.expect.bind(progress), () => {});
      await build(ends, goal, { replace, isSameMachine, watch });
    } catch (error) {
      if (stopper.signal.aborted) throw told('cancelled', 'A cópia foi parada.');
      throw error;
    } finally {
      progress.end();
    }
  }

  /** Paths on the target for items of any machine: those of others are copied there first. */
  async bring(items: readonly FileRef[], target: Target): Promise<string[]> {
    const to = await this.disks.of(target);
    const paths: string[] = [];
    for (const item of items) {
      const from = await this.disks.of(item.target);
      const path = mustBeAbsolute(from, item.path);
      if (sameTarget(item.target, target)) paths.push(path);
      else {
        const folder = await to.drops();
        const name = `${randomUUID().slice(0, 8)}-${from.paths.basename(path)}`;
        await this.copy({ item, into: { target, path: folder }, name, replace: false });
        paths.push(to.paths.join(folder, name));
      }
    }
    return paths;
  }
}

/** Replacing the folder that holds the item would take the rest of it along. */
async function refuseCircle({ from, path, folder }: Ends, name: string): Promise<void> {
  const { real, goal } = await realGoal(from, path, folder, name);
  if (goal === real) throw refused('Não dá para copiar um item sobre ele mesmo.');
  if (real.startsWith(goal + from.paths.sep)) throw refused('O item está dentro da pasta que seria substituída.');
}

interface BuildOptions {
  readonly replace: boolean;
  readonly isSameMachine: boolean;
  readonly watch: CopyWatch;
}

async function build(ends: Ends, goal: string, { replace, isSameMachine, watch }: BuildOptions): Promise<void> {
  const { from, path, to, folder } = ends;
  const stage = await to.stage(folder);
  try {
    const staged = to.paths.join(stage, 'item');
    const copied = isSameMachine
      ? await from.copy(path, staged, watch).then(() => staged)
      : await between.pass(() => send(ends, stage, staged, watch), watch.signal);
    watch.signal.throwIfAborted();
    await to.place(copied, goal, replace);
  } finally {
    await to.unstage(stage).catch(() => {}); // the connection may be gone; the server then removes it itself
  }
}

/** Answers where the copy is. */
async function send({ from, path, to }: Ends, stage: string, staged: string, watch: CopyWatch): Promise<string> {
  watch.signal.throwIfAborted();
  const source = await from.source(path);
  await to.makeFolder(staged);
  const writing = await to.fill(staged);
  // Last, right before it is read: what a program has printed when it ends is thrown away if nobody reads it by then.
  const reading = await from.pour(path, source, stage).catch((error: unknown) => {
    writing.stop();
    throw error;
  });
  writing.done.catch(reading.stop);
  try {
    await pipeline(reading.stream, toUnpacker(writing.stream, watch.copied), { signal: watch.signal });
    await Promise.all([reading.done, writing.done]);
  } catch (error) {
    reading.stop();
    writing.stop();
    // a stream that broke off only shows that one of the two programs had a reason
    await Promise.all([writing.done, reading.done]);
    throw error;
  }
  const name = from.paths.basename(path);
  if (source.isFolder) return staged;
  if (!(await holdsOnly(to, staged, name))) throw told('refused', 'O servidor não mandou um arquivo comum: %@', name);
  return to.paths.join(staged, name);
}

/** A server could send a link in place of the file: opened or sent on, it would give away what it leads to. */
async function holdsOnly(disk: Disk, folder: string, name: string): Promise<boolean> {
  const { folders } = await disk.list({ folders: [folder], git: null, open: null });
  const [found] = folders;
  return Array.isArray(found) && found.length === 1 && found[0]!.name === name && found[0]!.kind === 'file';
}
