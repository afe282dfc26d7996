// Turns what a person said into what they meant to write. A model that fails makes room for the next one.
import { fieldsOf } from '../../shared/validate.ts';
import type { GeminiError, PolishRequest, PolishResult } from '../../shared/voice/polish.ts';
import type { ThinkingLevel } from '../../shared/voice/settings.ts';
import { keyHeader } from './endpoints.ts';
import { polishBody, tidy } from './polish-prompt.ts';
import { call, CallFailed, failureOf, jsonOf } from './service-call.ts';

const LIMIT = 30_000;

/** The next level to ask for when a model refuses one. */
const THINKING_FALLBACK: Readonly<Partial<Record<ThinkingLevel, ThinkingLevel>>> = {
  minimal: 'low',
  low: 'default',
  medium: 'default',
  high: 'default',
};

export interface PolisherOptions {
  apiKey: string;
  /** To try, in this order. */
  models: readonly string[];
  /** Of the first model: the later ones are to be quick. */
  thinking: ThinkingLevel;
  /** Where the service has its models. */
  base: string;
}

export class GeminiPolisher {
  private readonly options: PolisherOptions;

  constructor(options: PolisherOptions) {
    this.options = options;
  }

  /** Fails with a `CallFailed`. */
  async polish(request: PolishRequest): Promise<PolishResult> {
    const { models, thinking } = this.options;
    const start = performance.now();
    let last: GeminiError = { kind: 'empty' };
    for (const [index, model] of models.entries()) {
      try {
        const answer = await this.generate(request, model, index === 0 ? thinking : 'minimal');
        const text = tidy(answer, request.destination);
        if (text) return { text, model, seconds: (performance.now() - start) / 1000 };
        last = { kind: 'empty' };
      } catch (error) {
        last = failureOf(error);
        if (last.kind === 'invalidKey' || last.kind === 'quota') break; // no other model would help
      }
    }
    throw new CallFailed(last);
  }

  private async generate(request: PolishRequest, model: string, level: ThinkingLevel): Promise<string> {
    const { apiKey, base } = this.options;
    const headers = { 'content-type': 'application/json', ...keyHeader(apiKey) };
    try {
      const body = polishBody(request, level);
      return answerText(await call(`${base}${model}:generateContent`, { method: 'POST', headers, body }, LIMIT));
    } catch (error) {
      const failure = failureOf(error);
      const next = THINKING_FALLBACK[level];
      if (!next || failure.kind !== 'rejected' || !/thinking/i.test(failure.message)) throw error;
      return this.generate(request, model, next);
    }
  }
}

/** Without the model's thoughts. Nothing when the model broke off: half an answer must not stand for the whole text. */
function answerText(answer: string): string {
  const { candidates } = fieldsOf(jsonOf(answer));
  const { content, finishReason = 'STOP' } = fieldsOf(Array.isArray(candidates) ? candidates[0] : null);
  if (finishReason !== 'STOP') return '';
  const { parts } = fieldsOf(content);
  const texts = (Array.isArray(parts) ? parts : []).map((part: unknown) => {
    const { text, thought } = fieldsOf(part);
    return typeof text === 'string' && thought !== true ? text : '';
  });
  return texts.join('');
}
