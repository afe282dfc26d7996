// What the person's key may use: whether it works at all, and the models that can polish a text.
import { fieldsOf } from '../../shared/validate.ts';
import type { GeminiError, TextModel } from '../../shared/voice/polish.ts';
import { DEFAULT_LIVE_MODEL } from '../../shared/voice/settings.ts';
import { keyHeader } from './endpoints.ts';
import { call, failureOf, jsonOf } from './service-call.ts';

const LIMIT = 15_000;
const LATEST = 100;

/** Models for other things than text have one of these in their name. */
const SKIP =
  'tts image embedding transcribe native-audio live omni banana customtools robotics computer aqa learnlm gemma'.split(
    ' ',
  );

/** Null: the key works. */
export async function checkKey(apiKey: string, models: string): Promise<GeminiError | null> {
  try {
    await call(models + DEFAULT_LIVE_MODEL, { headers: keyHeader(apiKey) }, LIMIT);
    return null;
  } catch (error) {
    return failureOf(error);
  }
}

export async function listModels(apiKey: string, models: string): Promise<TextModel[]> {
  const address = `${models.replace(/\/+$/, '')}?pageSize=300`;
  return call(address, { headers: keyHeader(apiKey) }, LIMIT).then(textModels, () => []);
}

/** The second part of the name, as in `family-2.5-size`. */
function modelVersion(id: string): number {
  if (id.endsWith('-latest')) return LATEST;
  const [, version = ''] = id.split('-').filter(Boolean);
  return /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(version) ? Number(version) : 0;
}

/** The newest first. */
export function textModels(answer: string): TextModel[] {
  const { models } = fieldsOf(jsonOf(answer));
  const found = (Array.isArray(models) ? models : []).flatMap((entry: unknown): TextModel[] => {
    const { name, displayName, supportedGenerationMethods: methods } = fieldsOf(entry);
    if (typeof name !== 'string' || !name.startsWith('models/gemini')) return [];
    if (!Array.isArray(methods) || !methods.includes('generateContent')) return [];
    const id = name.slice('models/'.length);
    if (SKIP.some((word) => id.includes(word))) return [];
    return [{ id, name: typeof displayName === 'string' ? displayName : id }];
  });
  return found.sort((a, b) => modelVersion(b.id) - modelVersion(a.id) || (a.id < b.id ? -1 : 1));
}
