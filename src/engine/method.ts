// What every area of the engine hands to the program: its methods, the features that it makes work, and what a
// client must hear right after it has connected.
import { EngineError, told } from '../shared/protocol.ts';
import { recordOf, type FieldTable, type RecordOf } from '../shared/record.ts';
import { ProtocolError } from '../shared/validate.ts';

export { EngineError, told };

export interface Method {
  parse(params: unknown): unknown;
  run(params: never): unknown;
}

/** `parse` makes a checked record of the parameters (it throws a `ProtocolError`); only that reaches `run`. */
export function method<P>(parse: (params: unknown) => P, run: (params: P) => unknown): Method {
  return { parse, run };
}

/** The `parse` of a method whose parameters are these fields. */
export function params<F extends FieldTable>(fields: F): (given: unknown) => RecordOf<F> {
  const parse = recordOf(fields);
  return (given) => parse(given, 'params');
}

export const noParams = (): null => null;

/** Sends an event to the connected client; without one it is dropped. */
export interface Events {
  send(name: string, payload: unknown): void;
}

export interface EngineArea {
  /** Feature names announced in the `hello` answer: only those that work. */
  features?: readonly string[];
  methods: Readonly<Record<string, Method>>;
  /** Sends the area's current state as events, right after `hello`. */
  greet?(): void;
  /** The client has gone: let go what only it used (channels, watches). */
  clientGone?(): void;
  dispose?(): void | Promise<void>;
}

/** Runs one method for a client. Wrong parameters and unknown methods are answers like any other, never a crash. */
export async function callMethod(
  methods: ReadonlyMap<string, Method>,
  name: string,
  params: unknown,
): Promise<unknown> {
  const found = methods.get(name);
  if (!found) throw new EngineError('unsupported', `este motor não conhece ${name}`);
  let parsed: unknown;
  try {
    parsed = found.parse(params);
  } catch (error) {
    if (error instanceof ProtocolError) throw new EngineError('bad_request', error.message);
    throw error;
  }
  return found.run(parsed as never);
}
