// A drawing that a page shows: brought to it from the engine, and stored there as soon as the page hands over a change. Only
// one save is under way at a time, and a change that could not be stored is kept and tried again.

import {
  parseLoadedDrawing,
  parseSavedDrawing,
  parseScene,
  type DrawCamera,
  type DrawElement,
  type DrawLook,
  type DrawMessage,
  type DrawOp,
  type LoadedDrawing,
  type Scene,
} from '../../shared/drawings.ts';
import { report } from '../../shared/report.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { forget, remember, remembered } from '../base/remember.ts';
import type { DrawFrame } from './draw-frame.ts';

const ANSWER_MS = 25_000;
const AGAIN_MS = 2000;

export interface DrawingPlace {
  readonly workspace: string;
  readonly node: string;
}

interface Waiting {
  done(answer: unknown): void;
  failed(reason: Error): void;
}

export class OpenDrawing {
  /** The page shows it. */
  loaded = false;
  /** −1: not known yet. */
  rev = -1;
  count = 0;
  camera: DrawCamera | null = null;
  /** It can no longer be stored; the person is told why. */
  onRefused: ((why: string) => void) | null = null;
  /** The disk has no room for it. Told once, until it is stored again. */
  onFull: (() => void) | null = null;
  readonly stats = { loads: 0, saves: 0, merges: 0 };
  private readonly api: EngineApi;
  private readonly place: DrawingPlace;
  private readonly frame: DrawFrame;
  /** Handed over, and not stored yet. */
  private pending: Scene | null = null;
  /** Sent, and not answered yet. */
  private underWay: Scene | null = null;
  private sending: Promise<void> | null = null;
  private retry: ReturnType<typeof setTimeout> | undefined;
  private readonly answers = new Map<string, Waiting>();
  private readonly flushes = new Map<number, () => void>();
  private numbers = 0;
  private closed = false;
  private isFullTold = false;

  constructor(api: EngineApi, place: DrawingPlace, frame: DrawFrame) {
    this.api = api;
    this.place = place;
    this.frame = frame;
  }

  get isStored(): boolean {
    return this.pending === null && this.sending === null;
  }

  /** Brings the drawing into the page. False: the engine does not give it now. */
  async load(look: DrawLook): Promise<boolean> {
    if (this.pending) await this.store(); // the page came anew and has lost it
    const found = await this.fetch();
    if (!found || this.closed) return false;
    const kept = this.keptScene();
    const scene = kept && found.scene ? joined(found.scene, kept) : (kept ?? found.scene);
    this.rev = found.rev;
    this.count = scene?.elements.filter(({ isDeleted }) => !isDeleted).length ?? 0;
    this.frame.call('load', { scene, look, camera: this.camera });
    this.loaded = true;
    this.stats.loads++;
    if (!kept) return true;
    this.pending = scene;
    void this.store().catch(report);
    return true;
  }

  /** What the engine has not stored. The page hands over each picture once, so those under way belong to it. */
  private get unstored(): Scene | null {
    const { pending, underWay } = this;
    if (!pending || !underWay) return pending ?? underWay;
    return { ...pending, files: { ...underWay.files, ...pending.files } };
  }

  /** What was drawn in an earlier page, which closed while the engine was missing or stood still. */
  private keptScene(): Scene | null {
    const text = remembered(this.key);
    if (text === null) return null;
    try {
      return parseScene(JSON.parse(text), this.key);
    } catch (error) {
      report(error); // the drawing itself opens all the same
      return null;
    }
  }

  private keep(scene: Scene | null): void {
    if (scene) remember(this.key, JSON.stringify(scene));
    else if (remembered(this.key) !== null) forget(this.key);
  }

  private get key(): string {
    return `drawing.${this.place.node}`;
  }

  /** False when it is not about the drawing. */
  message(message: DrawMessage): boolean {
    switch (message.type) {
      case 'save':
        this.count = message.count;
        this.pending = { ...message.scene, files: { ...this.pending?.files, ...message.scene.files } };
        void this.store().catch(report);
        return true;
      case 'flushed':
        this.flushes.get(message.number)?.();
        return true;
      case 'camera':
        this.camera = message.camera;
        return true;
      case 'answer': {
        const call = this.answers.get(message.id);
        if (message.err === undefined) call?.done(message.ok);
        else call?.failed(new Error(message.err));
        return true;
      }
      default:
        return false;
    }
  }

  /** Resolves when everything that the person drew is stored. */
  async flush(): Promise<void> {
    await this.handedOver();
    if (!this.isStored) this.keep(this.unstored);
    await this.store();
  }

  /** Resolves when the page holds nothing that is not here. */
  async handedOver(): Promise<void> {
    if (!this.loaded || this.closed) return;
    const number = ++this.numbers;
    await new Promise<void>((resolve) => {
      this.flushes.set(number, resolve);
      this.frame.call('flush', number);
    });
    this.flushes.delete(number);
  }

  /** An agent's operation, on the page. What it changed is stored when it has been answered. */
  async run(op: DrawOp, args: Readonly<Record<string, unknown>>): Promise<unknown> {
    const id = String(++this.numbers);
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      return await new Promise((done, failed) => {
        timer = setTimeout(() => failed(new Error('the page of the drawing does not answer')), ANSWER_MS);
        this.answers.set(id, { done, failed });
        this.frame.call('run', { id, op, args });
      });
    } finally {
      clearTimeout(timer);
      this.answers.delete(id);
      await this.store();
    }
  }

  /** Somebody has stored this revision: when it was not this page, the page takes it in. */
  async heard(rev: number): Promise<void> {
    await this.sending;
    if (!this.loaded || this.closed || rev <= this.rev) return;
    const found = await this.fetch();
    if (found?.scene && found.rev > this.rev) this.merge({ rev: found.rev, scene: found.scene });
  }

  /** The engine is there again. */
  engineChanged(): void {
    if (this.pending) void this.store().catch(report);
    else if (this.loaded) void this.fetch().then((found) => found && this.heard(found.rev), report);
  }

  /** The page goes. What it handed over is stored all the same. */
  close(): void {
    this.closed = true;
    for (const done of this.flushes.values()) done();
    for (const call of this.answers.values()) call.failed(new Error('the drawing was closed'));
  }

  private async fetch(): Promise<LoadedDrawing | null> {
    const reply = await this.api.request('draw.load', this.place);
    return 'err' in reply ? null : parseLoadedDrawing(reply.ok, 'drawing');
  }

  private merge({ rev, scene }: { rev: number; scene: Scene }): void {
    this.rev = rev;
    this.stats.merges++;
    this.frame.call('merge', { scene });
  }

  private store(): Promise<void> {
    clearTimeout(this.retry);
    this.sending ??= this.sendAll().finally(() => (this.sending = this.underWay = null));
    return this.sending;
  }

  private async sendAll(): Promise<void> {
    while (this.pending) {
      const scene = this.pending;
      this.underWay = scene;
      this.pending = null;
      const reply = await this.api.request('draw.save', { ...this.place, rev: Math.max(0, this.rev), scene });
      if ('ok' in reply) {
        const { missing, rev } = parseSavedDrawing(reply.ok, 'saved');
        this.rev = rev;
        this.stats.saves++;
        this.isFullTold = false;
        if (!this.pending) this.keep(null);
        if (missing.length > 0 && !this.closed) this.frame.call('pictures', missing);
        continue;
      }
      const { code, current, msg } = reply.err;
      if (code === 'stale') this.overtaken(parseLoadedDrawing(current, 'drawing'));
      else if (code === 'missing' || code === 'refused') {
        this.keep(null);
        this.onRefused?.(msg);
      } else {
        if (code === 'full' && !this.isFullTold) this.onFull?.();
        this.isFullTold ||= code === 'full';
        return this.tryAgain();
      }
    }
  }

  /**
   * Somebody else has stored an edit meanwhile, or this one arrived though no answer came back. The page joins both, but has
   * nothing new to hand over when theirs holds no more than its own: so they are joined here too.
   */
  private overtaken({ rev, scene: theirs }: LoadedDrawing): void {
    const ours = this.unstored!;
    this.pending = theirs ? { ...joined(theirs, ours), files: ours.files } : ours;
    if (theirs && !this.closed) this.merge({ rev, scene: theirs });
    else this.rev = rev;
  }

  private tryAgain(): void {
    this.pending = this.unstored;
    this.keep(this.pending);
    this.retry = setTimeout(() => void this.store().catch(report), AGAIN_MS);
  }
}

const versionOf = ({ version }: DrawElement): number => (typeof version === 'number' ? version : 0);

/** Of an element that both have, the one that was changed more often stays. */
export function joined(theirs: Scene, ours: Scene): Scene {
  const elements = new Map(theirs.elements.map((element) => [element.id, element]));
  for (const element of ours.elements) {
    const other = elements.get(element.id);
    if (!other || versionOf(element) >= versionOf(other)) elements.set(element.id, element);
  }
  return { elements: [...elements.values()], files: { ...theirs.files, ...ours.files } };
}
