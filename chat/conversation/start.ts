/*
 * Runs the three set-up calls of the conversation in turn.
 */
import { watchForEarlier } from './earlier.ts';
import { installFind } from './find.ts';
import { followReading } from './reading.ts';

export function startConversation(): void {
  followReading();
  watchForEarlier();
  installFind();
}
