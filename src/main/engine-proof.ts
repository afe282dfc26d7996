import { createHmac, timingSafeEqual } from 'node:crypto';
import { PROOF_LABEL } from '../shared/protocol.ts';

/** What the engine answers to a nonce, so that the token never leaves this process before the engine is proven. */
export function helloProof(token: string, nonce: string): string {
  return createHmac('sha256', token)
    .update(PROOF_LABEL + nonce)
    .digest('hex');
}

/** Takes the same time wherever two texts of one length differ. */
export function sameHex(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}
