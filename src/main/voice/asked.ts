// What pages ask of the voice, with every part that is not as it should be left out or put right.
import { cut, oneOf } from '../../shared/lenient.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { LiveOptions } from '../../shared/voice/live.ts';
import { DESTINATIONS, type PolishRequest } from '../../shared/voice/polish.ts';
import {
  DEFAULT_LIVE_MODEL,
  DEFAULT_POLISH_MODEL,
  FALLBACK_POLISH_MODEL,
  INTENSITIES,
  LONGEST_INSTRUCTIONS,
  THINKING_LEVELS,
  type ThinkingLevel,
} from '../../shared/voice/settings.ts';

const MOST = { languages: 4, terms: 400, models: 4, text: 100_000 } as const;
const MODEL = /^[\w./-]{1,120}$/;

const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item): item is string => typeof item === 'string') : [];

export function askedOptions(value: unknown): LiveOptions {
  const { model, languages, vocabulary, smart } = fieldsOf(value);
  return {
    model: (typeof model === 'string' && model) || DEFAULT_LIVE_MODEL,
    languages: texts(languages).slice(0, MOST.languages),
    vocabulary: texts(vocabulary).slice(0, MOST.terms),
    smart: smart === true,
  };
}

/** Null for a text that is too long: the answer would take the place of all of it. */
export function askedPolish(value: unknown): PolishRequest | null {
  const { text, destination, vocabulary, intensity, instructions } = fieldsOf(value);
  if (typeof text === 'string' && text.length > MOST.text) return null;
  return {
    text: typeof text === 'string' ? text : '',
    destination: oneOf(DESTINATIONS, destination, 'agentChat'),
    vocabulary: texts(vocabulary).slice(0, MOST.terms),
    intensity: oneOf(INTENSITIES, intensity, 'normal'),
    instructions: cut(instructions, LONGEST_INSTRUCTIONS, ''),
  };
}

export function askedModels(value: unknown): string[] {
  const models = texts(value).filter((name) => MODEL.test(name));
  return models.length ? models.slice(0, MOST.models) : [DEFAULT_POLISH_MODEL, FALLBACK_POLISH_MODEL];
}

export const askedThinking = (value: unknown): ThinkingLevel => oneOf(THINKING_LEVELS, value, 'low');
