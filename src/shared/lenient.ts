// Readers for values that may be anything: what is allowed stays, and the base stands in for the rest.

export const flag = (value: unknown, base: boolean): boolean => (typeof value === 'boolean' ? value : base);

export const oneOf = <T>(allowed: readonly T[], value: unknown, base: T): T =>
  allowed.includes(value as T) ? (value as T) : base;

export const matching = (pattern: RegExp, value: unknown, base: string): string =>
  typeof value === 'string' && pattern.test(value) ? value : base;

export const cut = (value: unknown, length: number, base: string): string =>
  typeof value === 'string' ? value.slice(0, length) : base;
