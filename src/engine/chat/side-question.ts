import { reasonOf } from '../../shared/protocol.ts';
import type { PageState } from './page-state.ts';

/** A quick question beside the conversation. The latest one counts. */
export class SideQuestion {
  private readonly page: PageState;
  private asked = 0;

  constructor(page: PageState) {
    this.page = page;
  }

  ask(question: string, answer: Promise<string>): void {
    const asked = ++this.asked;
    this.page.answerAside({ question, state: 'asking' });
    answer.then(
      (markdown) => {
        if (asked === this.asked) this.page.answerAside({ question, state: 'answered', html: markdown });
      },
      (error: unknown) => {
        if (asked === this.asked) this.page.answerAside({ question, state: 'failed', said: reasonOf(error) });
      },
    );
  }

  close(): void {
    this.asked++;
    this.page.answerAside(null);
  }
}
