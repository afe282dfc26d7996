// Where the speech service is reached. The person's key travels in a header, never in an address.
import type { Environment } from '../../shared/engine-place.ts';

const HOST = 'https://generativelanguage.googleapis.com';
const LIVE_PATH = '/ws/google.ai.generativelanguage.v1beta.GenerativeService.BidiGenerateContent';
const MODELS_PATH = '/v1beta/models/';

export interface Endpoints {
  /** One WebSocket for each live transcription. */
  live: string;
  /** The addresses of the models begin with it. */
  models: string;
}

/** A header takes bytes. What was pasted by mistake may hold other letters, and the service is to refuse it. */
export const keyHeader = (apiKey: string): Record<string, string> => ({
  'x-goog-api-key': Buffer.from(apiKey).toString('latin1'),
});

/** `testHooks`: this copy may talk to a stand-in of the service. */
export function geminiEndpoints(env: Environment, testHooks: boolean): Endpoints {
  const instead = testHooks ? (env.KEST_GEMINI_URL ?? '').replace(/\/+$/, '') : '';
  const host = /^https?:\/\//.test(instead) ? instead : HOST;
  return { live: host.replace(/^http/, 'ws') + LIVE_PATH, models: host + MODELS_PATH };
}
