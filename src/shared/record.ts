// A record described by its fields: one table gives both the type and the validator.

import { arr, obj, ProtocolError, str } from './validate.ts';

export type Parser<T> = (value: unknown, path: string) => T;

/** A field that may be left out. */
interface Optional<T> {
  readonly optional: Parser<T>;
}

export type FieldTable = Readonly<Record<string, Parser<unknown> | Optional<unknown>>>;

export type RecordOf<F extends FieldTable> = {
  readonly [K in keyof F as F[K] extends Parser<unknown> ? K : never]: F[K] extends Parser<infer T> ? T : never;
} & {
  readonly [K in keyof F as F[K] extends Optional<unknown> ? K : never]?: F[K] extends Optional<infer T> ? T : never;
};

export const optional = <T>(parser: Parser<T>): Optional<T> => ({ optional: parser });

export const listOf =
  <T>(parser: Parser<T>): Parser<readonly T[]> =>
  (value, path) =>
    arr(value, path).map((item, index) => parser(item, `${path}[${index}]`));

export const mapOf =
  <T>(parser: Parser<T>): Parser<Readonly<Record<string, T>>> =>
  (value, path) =>
    Object.fromEntries(Object.entries(obj(value, path)).map(([key, item]) => [key, parser(item, `${path}.${key}`)]));

export const oneOf =
  <const T extends string>(...texts: readonly T[]): Parser<T> =>
  (value, path) => {
    const text = str(value, path);
    if ((texts as readonly string[]).includes(text)) return text as T;
    throw new ProtocolError(`${path}: valor desconhecido "${text}"`);
  };

/** Absent and null give the fallback. */
export const withDefault =
  <T, D>(parser: Parser<T>, fallback: D): Parser<T | D> =>
  (value, path) =>
    value == null ? fallback : parser(value, path);

/** Only absence gives the fallback. */
export const ifAbsent =
  <T>(parser: Parser<T>, fallback: T): Parser<T> =>
  (value, path) =>
    value === undefined ? fallback : parser(value, path);

/** Any other text stands for the last of them: a newer engine may know more words. */
export const wordOf =
  <const T extends string>(...words: readonly T[]): Parser<T> =>
  (value, path) => {
    const text = str(value, path) as T;
    return words.includes(text) ? text : words.at(-1)!;
  };

/** Without inherited members, so that any name can be looked up: files are called `constructor` too. */
export const keyed =
  <T>(parser: Parser<T>): Parser<Readonly<Record<string, T>>> =>
  (value, path) => {
    const map = Object.create(null) as Record<string, T>;
    if (value == null) return map;
    for (const [key, item] of Object.entries(obj(value, path))) map[key] = parser(item, `${path}.${key}`);
    return map;
  };

/** The record holds the fields of the table and no others. */
export const recordOf =
  <F extends FieldTable>(fields: F): Parser<RecordOf<F>> =>
  (value, path) => {
    const given = obj(value, path);
    const record: Record<string, unknown> = {};
    for (const [name, field] of Object.entries(fields)) {
      if (typeof field === 'function') record[name] = field(given[name], `${path}.${name}`);
      else if (given[name] !== undefined) record[name] = field.optional(given[name], `${path}.${name}`);
    }
    return record as RecordOf<F>;
  };
