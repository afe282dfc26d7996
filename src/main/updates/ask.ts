// Asks a server for a file, by the way that every program here takes: through a proxy where one is named, and on to wherever
// the file has moved.
import { request as plainRequest, type IncomingMessage, type RequestOptions } from 'node:http';
import { request as secureRequest } from 'node:https';
import { told } from '../../shared/protocol.ts';
import { wayTo } from '../way.ts';

/** Without a byte. A slow line may take longer for the whole. */
const SILENCE = 5 * 60_000;
const MOST_MOVES = 5;

/** Its answer is read as it comes. */
export async function ask(address: string, options: RequestOptions = {}, moves = MOST_MOVES): Promise<IncomingMessage> {
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = address.startsWith('https:') ? secureRequest : plainRequest;
    const asked = request(address, { ...options, ...wayTo(address) }, resolve);
    asked.setTimeout(SILENCE, () => asked.destroy(told('failed', 'sem resposta')));
    asked.on('error', reject);
    asked.end();
  });
  const { headers, statusCode = 0 } = answer;
  if (![301, 302, 303, 307, 308].includes(statusCode) || !headers.location || moves === 0) return answer;
  answer.resume();
  return ask(new URL(headers.location, address).href, options, moves - 1);
}
