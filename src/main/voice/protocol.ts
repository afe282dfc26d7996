// What is said on the WebSocket of a live transcription.
import { asPrinted, type Said } from '../../shared/said.ts';
import { fieldsOf, isRecord } from '../../shared/validate.ts';
import type { CloseReason, LiveEvent, LiveOptions } from '../../shared/voice/live.ts';
import { plainText } from '../../shared/voice/phrase.ts';
import { cleanVocabulary } from '../../shared/voice/vocabulary.ts';
import { jsonOf } from './service-call.ts';

/**
 * Only declares the format. Nothing in audioMessage converts the samples, so they must already be
 * at 16,000 a second.
 */
const MIME_TYPE = 'audio/pcm;rate=16000';
const NORMAL_CLOSE = 1000;

/** The first message. The same options always give the same text. */
export function setupMessage({ model, languages, vocabulary, smart }: LiveOptions): string {
  const terms = cleanVocabulary(vocabulary);
  // Spreading 0 or false adds no field, so an empty vocabulary and a plain mode leave their fields
  // out instead of sending empty ones.
  return JSON.stringify({
    setup: {
      generationConfig: { responseModalities: ['TEXT'] },
      inputAudioTranscription: {
        ...(terms.length && { customVocabulary: terms }),
        languageCodes: languages,
        ...(smart && { mode: 'SMART' }),
      },
      model: model.startsWith('models/') ? model : `models/${model}`,
    },
  });
}

export function audioMessage(pcm: Uint8Array): string {
  // The array may be a view on a larger buffer, so its offset and length must go along; pcm.buffer
  // alone would encode the neighbouring bytes too.
  const data = Buffer.from(pcm.buffer, pcm.byteOffset, pcm.byteLength).toString('base64');
  return JSON.stringify({ realtimeInput: { audio: { data, mimeType: MIME_TYPE } } });
}

export const AUDIO_STREAM_END = JSON.stringify({ realtimeInput: { audioStreamEnd: true } });

/** What one message of the service tells: often nothing, sometimes several things. */
export function parseLive(text: string): LiveEvent[] {
  // Text that is not JSON becomes null here and ends as an empty list of events instead of an
  // exception.
  const message = fieldsOf(jsonOf(text));
  const events: LiveEvent[] = [];
  // Presence is what counts, as for goAway below: the value may be an empty object or even null.
  if ('setupComplete' in message) events.push({ kind: 'setupComplete' });
  const content = fieldsOf(message.serverContent);
  const interim = fieldsOf(content.interimInputTranscription).text;
  // Tests the type and not the truth of the text, so an empty interim still goes out as an event.
  if (typeof interim === 'string') events.push({ kind: 'interim', text: plainText(interim) });
  const final = fieldsOf(content.inputTranscription).text;
  if (typeof final === 'string') events.push({ kind: 'final', text: plainText(final) });
  // Comes after both texts, so that whoever handles the events in order has the final words before
  // hearing that the generation is complete.
  if (content.generationComplete === true) events.push({ kind: 'generationComplete' });
  const activity = fieldsOf(message.voiceActivity).type;
  if (activity === 'ACTIVITY_START') events.push({ kind: 'activityStart' });
  if (activity === 'ACTIVITY_END') events.push({ kind: 'activityEnd' });
  if ('goAway' in message) events.push({ kind: 'goAway' });
  const { error } = message;
  if (isRecord(error)) {
    events.push({
      kind: 'serverError',
      message: typeof error.message === 'string' ? error.message : JSON.stringify(error),
    });
  }
  return events;
}

/** `failure` is null when both sides closed in order. The service tells only in words why it closed. */
export function closeReason(code: number, message: string, failure: Said | null): CloseReason {
  const words = message.toLowerCase();
  const says = (...parts: string[]): boolean => parts.some((part) => words.includes(part));
  // Two separate words, so that both "PERMISSION_DENIED" and "permission was denied" match.
  const denied = says('permission') && says('denied');
  // The words are looked at before the code, because a refusal can arrive with the normal code
  // 1000; testing the code first would report it as an ordinary end.
  if (denied || says('api key', 'api_key', 'unauthenticated')) return { kind: 'invalidKey', message };
  if (says('quota', 'resource_exhausted', 'rate limit')) return { kind: 'quota', message };
  // Words that none of the tests above know, with a code other than 1000, are passed on as they
  // are.
  if (message && code !== NORMAL_CLOSE) return { kind: 'rejected', message };
  if (code === NORMAL_CLOSE || (code === 0 && failure === null)) return { kind: 'normal' };
  // The message is empty by now: with words, code 1000 has returned as normal and any other code
  // as rejected. So the failure tells the reason, where there is one.
  return { kind: 'network', message: failure ?? asPrinted(message) };
}
