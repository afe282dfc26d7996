// What agents ask of drawings. Only the whiteboard itself knows how to draw, so the window carries it out, on the card's own
// page or on a hidden one.

import { randomUUID } from 'node:crypto';
import type { DrawOp } from '../../shared/drawings.ts';
import type { Node } from '../../shared/workspace.ts';
import { EngineError, type Events } from '../method.ts';

const PATIENCE_MS = 30_000;

interface Waiting {
  readonly timer: NodeJS.Timeout;
  done(answer: unknown): void;
  failed(reason: Error): void;
}

export class AgentDrawing {
  private readonly events: Events;
  private readonly waiting = new Map<string, Waiting>();
  private isHosted = false;

  constructor(events: Events) {
    this.events = events;
  }

  /** The window that is connected now takes the calls. */
  host(): void {
    this.isHosted = true;
  }

  clientGone(): void {
    this.isHosted = false;
    for (const call of this.waiting.values()) call.failed(new Error('the window of Kestrun was closed'));
  }

  call(workspace: string, { id: node, draw }: Node, op: DrawOp, args: object): Promise<unknown> {
    if (!this.isHosted) return Promise.reject(new Error('drawings need the window of Kestrun, which is not open'));
    const id = randomUUID();
    const answered = new Promise<unknown>((done, failed) => {
      const timer = setTimeout(() => failed(new Error('the drawing did not answer')), PATIENCE_MS);
      this.waiting.set(id, { timer, done, failed });
    });
    this.events.send('draw.call', { id, workspace, node, look: draw?.look ?? 'sketch', op, args });
    return answered.finally(() => {
      clearTimeout(this.waiting.get(id)?.timer);
      this.waiting.delete(id);
    });
  }

  reply(id: string, answer: unknown, problem: string | null): void {
    const call = this.waiting.get(id);
    if (!call) throw new EngineError('not_found', 'Este pedido já terminou.');
    if (problem === null) call.done(answer);
    else call.failed(new Error(problem));
  }
}
