import type { ErrorRecord } from '../../shared/protocol.ts';
import { EngineError } from '../method.ts';

/** For the page; the window words it. */
export const failureOf = (error: unknown): ErrorRecord =>
  error instanceof EngineError ? error.dto : { code: 'failed', msg: (error as Error).message };
