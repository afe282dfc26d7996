// Draws for agents where no page shows the drawing: one hidden page for all, which goes when it has had nothing to do.

import type { DrawCall } from '../../shared/drawings.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { DrawFrame } from './draw-frame.ts';
import { OpenDrawing } from './open-drawing.ts';

const IDLE_MS = 60_000;
const START_MS = 20_000;

export class DrawWorker {
  private readonly api: EngineApi;
  private frame: DrawFrame | null = null;
  private last: Promise<unknown> = Promise.resolve();
  private idle: ReturnType<typeof setTimeout> | undefined;

  constructor(api: EngineApi) {
    this.api = api;
  }

  /** One call after the other: the page holds one drawing at a time. */
  run(call: DrawCall): Promise<unknown> {
    // Starts once the call before it has settled. `last` keeps the caught promise, so a failed
    // call does not block those behind it, while the caller still gets the rejection through
    // `done`.
    const done = this.last.then(() => this.runNow(call));
    this.last = done.catch(() => {});
    return done;
  }

  private async runNow({ args, look, node, op, workspace }: DrawCall): Promise<unknown> {
    // Without this the countdown of an earlier call could dispose of the frame in the middle of
    // this one.
    clearTimeout(this.idle);
    // A frame that is still there is used again whatever look it was opened with; load() passes on
    // the look of this call.
    const frame = (this.frame ??= this.open(look));
    const drawing = new OpenDrawing(this.api, { workspace, node }, frame);
    try {
      await ready(frame);
      // Set only after ready(), which uses the same handler slot while it waits. Without it the
      // answer to run() would never reach the drawing.
      frame.onMessage = (message) => drawing.message(message);
      if (!(await drawing.load(look))) throw new Error('the drawing cannot be read now');
      return await drawing.run(op, args);
    } finally {
      drawing.close();
      frame.onMessage = null;
      // Counted from the end of a call, failed or not.
      this.idle = setTimeout(() => this.drop(), IDLE_MS);
    }
  }

  private open(look: DrawCall['look']): DrawFrame {
    const frame = new DrawFrame({ mode: 'worker', theme: 'light', look });
    frame.el.className = 'draw-worker';
    frame.el.tabIndex = -1;
    frame.el.ariaHidden = 'true';
    document.body.append(frame.el);
    return frame;
  }

  private drop(): void {
    this.frame?.dispose();
    this.frame = null;
  }
}

function ready(frame: DrawFrame): Promise<void> {
  if (frame.isReady) return Promise.resolve();
  return new Promise((resolve, reject) => {
    const late = setTimeout(() => reject(new Error('the page of the drawing does not answer')), START_MS);
    frame.onMessage = ({ type }) => {
      if (type !== 'ready') return;
      clearTimeout(late);
      resolve();
    };
  });
}
