import { obj, ProtocolError, str } from './validate.ts';

/** The machine that a card works on: this computer, or a server of the server book by its alias. */
export type Target = { readonly kind: 'local' } | { readonly kind: 'host'; readonly alias: string };

export const LOCAL: Target = { kind: 'local' };

export function parseTarget(value: unknown, path = 'target'): Target {
  const target = obj(value, path);
  const kind = str(target.kind, `${path}.kind`);
  if (kind === 'local') return LOCAL;
  if (kind === 'host') return { kind, alias: str(target.alias, `${path}.alias`) };
  throw new ProtocolError(`${path}.kind: tipo de destino desconhecido "${kind}"`);
}

/** Names the machine in maps and stored choices. */
export const machineKey = (target: Target): string => (target.kind === 'host' ? `host:${target.alias}` : 'local');

export function sameTarget(one: Target, other: Target): boolean {
  return one.kind === 'host' ? other.kind === 'host' && one.alias === other.alias : other.kind === 'local';
}
