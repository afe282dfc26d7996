import { afterPaint } from '../ui/after-paint.ts';

/** What switching needs of the window. `B` is the board of one open workspace. */
export interface SwitchingHost<B> {
  /** The boards that the window has built; each stays, hidden, until its workspace is gone. */
  board(id: string): B | undefined;
  /** Opens the workspace and builds its board. None when that failed, which the person then knows already. */
  load(id: string): Promise<B | null>;
  /** Puts the board on screen. */
  show(id: string, board: B): void;
  /** Another workspace is marked as the one the person is in, or on the way to. */
  marked(): void;
  /** Tells, in the middle of the canvas, that a workspace is on its way; null when it is over. */
  pending(id: string | null): void;
}

/**
 * Which workspace is on screen. A click marks its row first and the canvas follows after the next paint, so the list
 * never freezes. The newest click wins; whoever opens a workspace directly wins over clicks.
 */
export class Switching<B> {
  /** The workspace on screen. */
  currentId: string | null = null;
  /** The workspace a click asked for, until it is on screen. */
  requestedId: string | null = null;
  /** How often another workspace came on screen. */
  made = 0;
  /** Runs once, right before the next switch that a click asked for. */
  beforeNext: (() => void) | null = null;

  private readonly host: SwitchingHost<B>;
  private readonly painted: (run: () => void) => void;
  private readonly opening = new Map<string, Promise<B | null>>();
  private queued = false;

  constructor(host: SwitchingHost<B>, painted = afterPaint) {
    this.host = host;
    this.painted = painted;
  }

  get markedId(): string | null {
    return this.requestedId ?? this.currentId;
  }

  /** A person's click on a workspace. */
  request(id: string): void {
    if (id === this.markedId) return;
    this.requestedId = id;
    this.host.marked();
    this.host.pending(id);
    if (this.queued) return;
    this.queued = true;
    this.painted(() => {
      this.queued = false;
      const requested = this.requestedId;
      if (requested === null) return;
      if (requested === this.currentId) return this.settle(requested);
      const work = this.beforeNext;
      this.beforeNext = null;
      work?.();
      void this.open(requested, true);
    });
  }

  /** Shows the workspace now. `asked` marks the switch that a click wants: it gives way to any newer wish. */
  async open(id: string, asked = false): Promise<B | null> {
    if (!asked) this.requestedId = null;
    const board = this.host.board(id) ?? (await this.loadHidden(id));
    if (asked && this.requestedId !== id) return board;
    if (!board) {
      this.settle(id);
      return null;
    }
    if (this.requestedId === id) this.requestedId = null;
    if (this.currentId !== id) this.made++;
    this.currentId = id;
    this.host.show(id, board);
    this.host.pending(null);
    this.host.marked();
    return board;
  }

  /** Builds the workspace's board without showing it. Everybody who waits for the same workspace shares one load. */
  async loadHidden(id: string): Promise<B | null> {
    let load = this.opening.get(id);
    if (!load) {
      load = this.host.load(id);
      this.opening.set(id, load);
    }
    try {
      return await load;
    } finally {
      if (this.opening.get(id) === load) this.opening.delete(id);
    }
  }

  /** The shown workspace is gone. */
  forget(id: string): void {
    if (this.currentId === id) this.currentId = null;
    if (this.requestedId === id) this.settle(id);
  }

  private settle(id: string): void {
    if (this.requestedId === id) this.requestedId = null;
    this.host.pending(null);
    this.host.marked();
  }
}
