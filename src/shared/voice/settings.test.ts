import { expect, test } from 'vitest';
import {
  languageCodes,
  liveModel,
  polishModels,
  sanitizeVoice,
  VOICE_DEFAULTS,
  voiceAreDefaults,
  type VoiceSettings,
} from './settings.ts';
import { packetSnippet } from './text.ts';
import { cleanVocabulary, customVocabulary } from './vocabulary.ts';

const chosen = (patch: Partial<VoiceSettings>): VoiceSettings => ({ ...VOICE_DEFAULTS, ...patch });

test.each<[given: object, kept: Partial<VoiceSettings>]>([
  [{ liveModel: 'models/a-1.5_b' }, { liveModel: 'models/a-1.5_b' }],
  [{ liveModel: 'a:b', polishModels: 'a/b', polishModel: '' }, {}],
  [{ silenceStop: 4, miniIdle: 15, thinking: 'huge', intensity: 1, language: 'fr' }, {}],
  [{ instructions: 'x'.repeat(5000) }, { instructions: 'x'.repeat(4000) }],
])('of %j the allowed part is taken', (given, kept) => {
  expect(sanitizeVoice(given)).toEqual(chosen(kept));
});

test('any other choice than the first is no longer the default', () => {
  expect(voiceAreDefaults(sanitizeVoice(null))).toBe(true);
  expect(voiceAreDefaults(chosen({ miniIdle: 5 }))).toBe(false);
});

test.each([
  ['', 'es', ['es-ES']],
  ['', 'en', ['en-US']],
  ['', 'pt-BR', ['pt-BR']],
  ['auto', 'en', []],
  ['es-ES', 'en', ['es-ES']],
] as const)('with the language "%s" in a window in %s the service hears %j', (language, shown, codes) => {
  expect(languageCodes(chosen({ language }), shown)).toEqual(codes);
});

test.each<[patch: Partial<VoiceSettings>, models: string[]]>([
  [{}, ['gemini-3.8-flash', 'gemini-3.5-flash-lite']],
  [{ fallback: false }, ['gemini-3.8-flash']],
  [{ polishModel: 'gemini-3.5-flash-lite' }, ['gemini-3.5-flash-lite']],
  [{ polishModels: ' one, ,two ' }, ['one', 'two']],
])('the choice %j polishes with %j', (patch, models) => {
  expect(polishModels(chosen(patch))).toEqual(models);
});

test('the live model has a default', () => {
  expect([liveModel(chosen({})), liveModel(chosen({ liveModel: 'x' }))]).toEqual(['gemini-3.5-transcribe-live', 'x']);
});

test('a vocabulary holds each term once, and only what the service takes', () => {
  const family = '👨‍👩‍👧';
  const vocabulary = `Cloud Run\r\n cloud run ,\u0085 emb/handler.py\n${family.repeat(80)}\n${family.repeat(81)}`;
  const terms = customVocabulary({ vocabulary });
  expect(terms).toHaveLength(5);
  expect(cleanVocabulary(terms)).toEqual(['Cloud Run', 'emb/handler.py', family.repeat(80)]);
  expect(cleanVocabulary(Array.from({ length: 150 }, (_, index) => `t${index}`))).toHaveLength(100);
});

test.each([
  ['abcdefghijklmnopqrstuvwxyz', 'abcdefghijklmnopqrstuvwxyz'],
  ['abcdefghijklmnopqrstuvwx yz', 'abcdefghijklmnopqrstuvwx…'],
  ['um\ndois', 'um'],
])('the label of "%s" is "%s"', (text, label) => {
  expect(packetSnippet(text)).toBe(label);
});
