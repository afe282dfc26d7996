import { report } from '../../shared/report.ts';
import { ProtocolError } from '../../shared/validate.ts';

/** An answer that does not read counts as missing. */
export function logged<T>(method: string, parse: () => T): T | null {
  try {
    return parse();
  } catch (error) {
    if (!(error instanceof ProtocolError)) throw error;
    report(new Error(`${method} inválido`, { cause: error }));
    return null;
  }
}
