// What agents ask for and only the person may allow. A request waits until it is answered, or nobody has come for it.

import { randomUUID } from 'node:crypto';
import { answersTo, askedBy, type ApprovalRequest } from '../shared/approvals.ts';
import { str } from '../shared/validate.ts';
import { method, noParams, params, told, type EngineArea, type Events } from './method.ts';

/** The person may be away from the window for a while; agents give up themselves after about as long. */
const PATIENCE_MS = 9 * 60_000;

interface Waiting {
  readonly approval: ApprovalRequest & { readonly id: string; readonly workspace: string; readonly expires: string };
  end(answer: string | null): void;
}

export class Approvals {
  readonly area: EngineArea;
  /** Calls the person, who may be elsewhere, to what the card's agent wants to do. Answers what to call afterwards. */
  callPerson: (card: string, command: string) => () => void = () => () => {};
  private readonly events: Events;
  /** The oldest first. */
  private readonly waiting = new Map<string, Waiting>();

  constructor(events: Events) {
    this.events = events;
    this.area = {
      methods: {
        'approval.list': method(noParams, () => ({
          items: [...this.waiting.values()].map(({ approval }) => approval),
        })),
        'approval.answer': method(params({ id: str, answer: str }), ({ id, answer }) => {
          const request = this.waiting.get(id);
          if (!request) throw told('not_found', 'Este pedido já terminou.');
          if (!answersTo(request.approval).includes(answer)) {
            throw told('refused', 'Este pedido não tem esta resposta.');
          }
          request.end(answer);
        }),
      },
    };
  }

  /** null: nobody has answered, or the agent no longer waits. */
  ask(workspace: string, request: ApprovalRequest, signal: AbortSignal): Promise<string | null> {
    if (signal.aborted) return Promise.resolve(null);
    const id = randomUUID();
    const expires = new Date(Date.now() + PATIENCE_MS).toISOString();
    return new Promise((resolve) => {
      const end = (answer: string | null): void => {
        if (!this.waiting.delete(id)) return;
        clearTimeout(timer);
        answered();
        resolve(answer);
        this.events.send('approval.done', { id, answer });
      };
      const timer = setTimeout(() => end(null), PATIENCE_MS);
      const approval = { id, workspace, expires, ...request };
      this.waiting.set(id, { approval, end });
      signal.addEventListener('abort', () => end(null), { once: true });
      this.events.send('approval.request', approval);
      const { card, wish } = askedBy(request);
      const answered = this.callPerson(card.node, wish);
    });
  }
}
