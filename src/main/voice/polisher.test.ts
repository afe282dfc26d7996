/*
 * Exercises the polisher, the prompt and the calls beneath them over real HTTP, against a local
 * VoiceService that starts anew for every test. A test sets what the service answers through
 * service.polish, runs the code, and then reads service.polishes to see which models and thinking
 * levels were asked, in which order. The later tables call apiError and tidy directly and need no
 * answer from the service. Failures are compared by their kind, since that is what decides whether
 * another model is tried.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { GOOD_KEY, VoiceService, writes, type Refusal } from '../../../test/voice-service.ts';
import type { PolishRequest } from '../../shared/voice/polish.ts';
import { keyHeader } from './endpoints.ts';
import { checkKey, listModels } from './models.ts';
import { polishBody, polishSystem, polishUser, tidy } from './polish-prompt.ts';
import { GeminiPolisher } from './polisher.ts';
import { apiError, call } from './service-call.ts';

let service: VoiceService;
beforeEach(async () => {
  service = await VoiceService.start();
});
afterEach(() => service.stop());

const REQUEST: PolishRequest = {
  text: 'é, roda os testes',
  destination: 'agentChat',
  vocabulary: [],
  intensity: 'normal',
  instructions: '',
};
/**
 * A function, because the service has an address only once beforeEach has run; a constant would be
 * worked out too early.
 */
const base = () => `${service.address}/v1beta/models/`;
const polish = (models = ['a', 'b'], apiKey = GOOD_KEY) =>
  new GeminiPolisher({ apiKey, models, thinking: 'low', base: base() }).polish(REQUEST);
/**
 * One entry for each request, retries included; a request without a thinking level shows as null.
 */
const asked = () => service.polishes.map(({ model, thinking }) => `${model} ${thinking}`);
/**
 * The polisher retries at another level only for a rejected call whose message mentions thinking,
 * so the wording matters here. The message of `broken` lacks the word and sends it on to the next
 * model.
 */
const thinks: Refusal = { status: 400, message: 'Thinking level is not supported' };
const broken: Refusal = { status: 500, message: 'sorry' };

// Model a fails for another reason, so it gets no second level. Model b is not the first, so it
// starts at minimal instead of the 'low' that was asked for, then steps to low and to default,
// which sends none.
test('a level of thinking that a model refuses gives way to the next', async () => {
  service.polish = ({ thinking, model }) => (model === 'a' ? broken : thinking ? thinks : 'Roda os testes.');
  expect(await polish()).toMatchObject({ text: 'Roda os testes.', model: 'b' });
  expect(asked()).toEqual(['a low', 'b minimal', 'b low', 'b null']);
});

// The answers are used up one for each call, across models and levels alike. In the last row model
// a is refused at low and again at default, where no level is left; model b then answers without
// text, which makes three calls and 'empty'. The answer ' "" ' counts as empty because tidy takes
// off the blanks and the quotes.
test.each<[what: string, answers: (string | Refusal)[], kind: string, calls: number]>([
  ['a spent quota ends it', [{ status: 429, message: 'slow down' }], 'quota', 1],
  ['answers without text are told as such', ['', ' "" '], 'empty', 2],
  ['the last failure is told', ['', broken], 'rejected', 2],
  ['a level that is refused to the end fails the model', [thinks, thinks, ''], 'empty', 3],
])('%s', async (_what, answers, kind, calls) => {
  service.polish = () => answers.shift()!;
  await expect(polish()).rejects.toMatchObject({ failure: { kind } });
  expect(service.polishes).toHaveLength(calls);
});

// Model a does send text, so this shows that the finish reason alone discards it. With a as the
// only model, the same answer ends as 'empty' and not as half a sentence.
test.each(['MAX_TOKENS', 'SAFETY', 'RECITATION'])('an answer that broke off (%s) is none', async (reason) => {
  service.polish = ({ model }) => {
    service.finishReason = model === 'a' ? reason : 'STOP';
    return model === 'a' ? 'Roda os' : 'Roda os testes.';
  };
  expect(await polish()).toMatchObject({ text: 'Roda os testes.', model: 'b' });
  await expect(polish(['a'])).rejects.toMatchObject({ failure: { kind: 'empty' } });
});

test('a refused key ends it, and so does the key test', async () => {
  await expect(polish(['a', 'b'], 'outra')).rejects.toMatchObject({ failure: { kind: 'invalidKey' } });
  expect(await checkKey('outra', base())).toMatchObject({ kind: 'invalidKey' });
  expect(await checkKey(GOOD_KEY, base())).toBeNull();
});

test('a call ends at its limit', async () => {
  // Never settles, so the limit of 100 ms is the one thing that can end the call.
  service.polish = () => new Promise(() => {});
  const request = { method: 'POST' as const, headers: keyHeader(GOOD_KEY), body: polishBody(REQUEST, 'low') };
  await expect(call(`${base()}a:generateContent`, request, 100)).rejects.toMatchObject({
    failure: { kind: 'network', message: { text: 'A solicitação expirou.' } },
  });
});

// An alias that ends in "latest" comes before the numbered versions, 3.8 before 2.5, flash before
// pro within one version, and a name without a version last. The model that can only count tokens,
// the live one and the gemma one are left out.
test('the models that write text are listed, the newest first', async () => {
  const others = { name: 'models/gemini-9-pro', supportedGenerationMethods: ['countTokens'] };
  const names = ['gemini-2.5-pro', 'gemini-3.8-flash', 'gemini-flash-latest', 'gemini-2.5-flash', 'gemini-pro'];
  service.models = [...names.map((name) => writes(name)), others, writes('gemini-4-live'), writes('gemma-3')];
  service.models[0]!.displayName = 'Pro';
  const models = await listModels(GOOD_KEY, base());
  expect(models.map(({ id }) => id)).toEqual([
    'gemini-flash-latest',
    'gemini-3.8-flash',
    'gemini-2.5-flash',
    'gemini-2.5-pro',
    'gemini-pro',
  ]);
  // The display name was given to the first model sent, which sorting moves to the last place but
  // one; the name has to travel with it. The other models have none set here.
  expect(models.at(-2)).toEqual({ id: 'gemini-2.5-pro', name: 'Pro' });
  // A refused key yields an empty list, not a failure.
  expect(await listModels('outra', base())).toEqual([]);
});

// A 403 means a bad key only together with PERMISSION_DENIED, while a message about the API key is
// enough at status 400. The last row checks the cut at 300 bytes: "<p>" takes 3 and 148 "é" take
// 296, so one byte is left of the next "é" and decodes as U+FFFD.
test.each<[status: number, body: string, kind: string, message: string]>([
  [403, '{"error":{"status":"PERMISSION_DENIED","message":"no"}}', 'invalidKey', 'no'],
  [400, '{"error":{"message":"API key expired"}}', 'invalidKey', 'API key expired'],
  [403, '{"error":{"message":"no"}}', 'rejected', 'no'],
  [503, `<p>${'é'.repeat(200)}`, 'rejected', `<p>${'é'.repeat(148)}\ufffd`],
])('the answer %i %s counts as %s', (status, body, kind, message) => {
  expect(apiError(status, Buffer.from(body))).toEqual({ kind, message });
});

// In the last row each control character turns into a space of its own, and those two spaces stay,
// whereas the breaks and blanks between "um" and "dois" shrink to one.
test.each([
  ['```ts\nconst a = 1;\n```', 'note', 'const a = 1;'],
  ['```ls```', 'shell', 'ls'],
  ['“Olá.”', 'note', 'Olá.'],
  ['"', 'note', '"'],
  ['"Salvar" e "Sair"', 'note', '"Salvar" e "Sair"'],
  ['um \n\n dois\r\ntrês', 'agentTerminal', 'um dois três'],
  ['um\n- dois', 'note', 'um\n- dois'],
  ['ls\x0f\x1b[A', 'shell', 'ls  [A'],
] as const)('the answer %j for %s becomes %j', (answer, destination, text) => {
  expect(tidy(answer, destination)).toBe(text);
});

test('the person has the last word in the rules, and the vocabulary is named only when there is one', () => {
  expect(polishSystem('normal', ' sem emojis ')).toMatch(/regras acima:\nsem emojis$/);
  expect(polishSystem('light', ' ')).toContain('\n- Mude o mínimo');
  expect(polishUser(REQUEST)).not.toContain('Vocabulário');
  // The dot does not match a line break, so this also holds the destination to one line. "Ana" and
  // "ana" count as the same term, and the first spelling stays.
  expect(polishUser({ ...REQUEST, vocabulary: ['Ana', 'ana'] })).toMatch(
    /^Destino: .+\nVocabulário do contexto: Ana\n\nTranscrição:\né, roda os testes$/,
  );
});
