/*
 * Pins down the texts exchanged on the live transcription socket, and where that socket and the
 * models are found. Outgoing messages are compared as exact strings, so even the order of their
 * fields is fixed. Incoming ones are given as raw JSON and compared with the list of events they
 * yield. No test here opens a connection.
 */
import { expect, test } from 'vitest';
import { asPrinted } from '../../shared/said.ts';
import { geminiEndpoints } from './endpoints.ts';
import { audioMessage, closeReason, parseLive, setupMessage } from './protocol.ts';

// Blank terms leave customVocabulary out altogether, and smart false leaves out mode, while an
// empty languageCodes is still sent. The prefix "models/" is added only where it is missing.
test.each([
  [
    { model: 'm', languages: [], vocabulary: [' '], smart: false },
    '{"setup":{"generationConfig":{"responseModalities":["TEXT"]},"inputAudioTranscription":{"languageCodes":[]},"model":"models/m"}}',
  ],
  [
    { model: 'models/m', languages: ['pt-BR'], vocabulary: ['Ana', 'ana'], smart: true },
    '{"setup":{"generationConfig":{"responseModalities":["TEXT"]},"inputAudioTranscription":{"customVocabulary":["Ana"],"languageCodes":["pt-BR"],"mode":"SMART"},"model":"models/m"}}',
  ],
])('the setup of %j', (options, text) => {
  expect(setupMessage(options)).toBe(text);
});

test('audio goes out as it was cut from its buffer', () => {
  // A view of three bytes on a buffer of five. "AQID" is 1, 2, 3; encoding the whole buffer would
  // give "AAECAwQ=".
  const pcm = new Uint8Array([0, 1, 2, 3, 4]).subarray(1, 4);
  expect(audioMessage(pcm)).toBe('{"realtimeInput":{"audio":{"data":"AQID","mimeType":"audio/pcm;rate=16000"}}}');
});

// The events follow the parser's order, not that of the JSON: generationComplete stands first in
// the message but comes out last. Values of the wrong type, such as 1 for true, yield no event.
test.each<[message: string, events: unknown[]]>([
  ['nonsense', []],
  ['[{"setupComplete":{}}]', []],
  ['{"setupComplete":null}', [{ kind: 'setupComplete' }]],
  [
    '{"serverContent":{"generationComplete":true,"inputTranscription":{"text":"b"},"interimInputTranscription":{"text":""}}}',
    [{ kind: 'interim', text: '' }, { kind: 'final', text: 'b' }, { kind: 'generationComplete' }],
  ],
  ['{"serverContent":{"generationComplete":1,"inputTranscription":["a"]}}', []],
  ['{"voiceActivity":{"type":"ACTIVITY_START"}}', [{ kind: 'activityStart' }]],
  [
    '{"goAway":{},"voiceActivity":{"type":"ACTIVITY_END"},"error":{"code":3}}',
    [{ kind: 'activityEnd' }, { kind: 'goAway' }, { kind: 'serverError', message: '{"code":3}' }],
  ],
  ['{"error":{"message":"no"}}', [{ kind: 'serverError', message: 'no' }]],
])('the message %s', (message, events) => {
  expect(parseLive(message)).toEqual(events);
});

// The words outweigh the code: 1000 with PERMISSION_DENIED is still a bad key. "permission"
// without "denied" is a mere rejection, and code 0 without a failure is a normal end.
test.each([
  [1007, 'API key not valid.', null, 'invalidKey'],
  [1000, 'PERMISSION_DENIED', null, 'invalidKey'],
  [1008, 'permission', null, 'rejected'],
  [1011, 'Quota exceeded', null, 'quota'],
  [1000, 'bye', null, 'normal'],
  [0, '', null, 'normal'],
  [1006, '', asPrinted('reset'), 'network'],
  [1005, '', null, 'network'],
])('a close with %i, "%s" and the failure %o counts as %s', (code, message, failure, kind) => {
  const reason = closeReason(code, message, failure);
  expect(reason).toEqual(kind === 'normal' ? { kind } : { kind, message: failure ?? (message || asPrinted('')) });
});

test('only a copy under test talks to a stand-in', () => {
  const path = '/ws/google.ai.generativelanguage.v1beta.GenerativeService.BidiGenerateContent';
  const env = { KEST_GEMINI_URL: 'http://localhost:1//' };
  expect(geminiEndpoints(env, true)).toEqual({
    live: `ws://localhost:1${path}`,
    models: 'http://localhost:1/v1beta/models/',
  });
  const real = geminiEndpoints({}, true);
  // The address is ignored without the test hooks, and so is one that lacks a scheme; both fall
  // back to the real service.
  expect([geminiEndpoints(env, false), geminiEndpoints({ KEST_GEMINI_URL: 'localhost' }, true)]).toEqual([real, real]);
  expect(real.live).toMatch(/^wss:\/\/.+\/ws\//);
});
