import { say, type Said } from '../../shared/said.ts';
import type { Fields } from '../../shared/validate.ts';
import { AgentError } from './driver.ts';

interface Question {
  readonly timer: NodeJS.Timeout;
  resolve(answer: Fields): void;
  reject(error: Error): void;
}

/** What this program has asked an agent and not heard of yet. Each ends with an answer or an `AgentError`. */
export class OpenQuestions {
  private readonly questions = new Map<unknown, Question>();

  open(id: unknown, patience: number): Promise<Fields> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => this.fail(id, say('o agente não respondeu')), patience);
      this.questions.set(id, { timer, resolve, reject });
    });
  }

  answer(id: unknown, answer: Fields): void {
    this.take(id)?.resolve(answer);
  }

  /** `why`: in the agent's own words, or in ours. */
  fail(id: unknown, why: string | Said | undefined): void {
    this.take(id)?.reject(new AgentError(why || say('o agente recusou')));
  }

  /** The agent has ended. */
  close(): void {
    for (const id of this.questions.keys()) this.fail(id, say('o agente terminou'));
  }

  private take(id: unknown): Question | undefined {
    const question = this.questions.get(id);
    this.questions.delete(id);
    clearTimeout(question?.timer);
    return question;
  }
}
