import type { ChatRequest } from '../../shared/chat.ts';
import type { PageState } from './page-state.ts';

/** What an agent waits for the person with, as the page shows it and as the agent asked it. */
export class PendingRequests<T> {
  private readonly page: PageState;
  private readonly asked = new Map<string, T>();

  constructor(page: PageState) {
    this.page = page;
  }

  add(request: ChatRequest, asked: T): void {
    this.asked.set(request.id, asked);
    this.page.ask([...this.page.requests, request]);
  }

  /** It no longer waits. */
  take(id: string): T | undefined {
    const asked = this.asked.get(id);
    if (this.asked.delete(id)) this.page.ask(this.page.requests.filter((request) => request.id !== id));
    return asked;
  }

  clear(which: (asked: T) => boolean = () => true): void {
    for (const [id, asked] of this.asked) if (which(asked)) this.take(id);
  }
}
