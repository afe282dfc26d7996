// Why the service behind an agent did not answer, by what the agents say of it.
import type { ServiceFault } from '../../shared/chat-status.ts';

const BY_STATUS: Readonly<Record<number, ServiceFault>> = {
  401: 'account',
  402: 'account',
  403: 'account',
  429: 'limit',
  503: 'overloaded',
  529: 'overloaded',
};

const BY_NAME: readonly (readonly [RegExp, ServiceFault])[] = [
  [/limit/i, 'limit'],
  [/auth|billing|credit|org/i, 'account'],
  [/overloaded|capacity/i, 'overloaded'],
];

/** `name`: the agent's own. `status`: the service's; null when nothing came from there at all. */
export function serviceFault(name: string, status?: unknown): ServiceFault {
  const named = BY_NAME.find(([pattern]) => pattern.test(name))?.[1];
  return named ?? (status === null ? 'network' : (BY_STATUS[Number(status)] ?? 'silent'));
}

const REASONS: Readonly<Partial<Record<ServiceFault, string>>> = {
  limit: 'Parou: limite de uso',
  account: 'Parou: conta ou login',
};

/** For the person's alert. */
export const stoppedBy = (fault: ServiceFault): string => REASONS[fault] ?? 'Parou: erro da API';
