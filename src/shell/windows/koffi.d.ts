// What is used of the library that calls functions of the system. Only the copy for Windows brings it.
declare module 'koffi' {
  type Value = number | bigint | string | Uint8Array | null;
  interface Library {
    /** `definition`: as C declares it. */
    func(definition: string): ((...values: Value[]) => number) & { async(...values: unknown[]): void };
  }
  /** Where the bytes lie, as long as somebody holds them. */
  export function address(bytes: Uint8Array): bigint;
  /** Calls the function at an address. `type`: its declaration. */
  export function call(address: bigint, type: unknown, ...values: Value[]): number;
  export function load(file: string): Library;
  export function proto(definition: string): unknown;
  /** The address at which the system can call it. */
  export function register(callback: (...values: number[]) => number, type: string): bigint;
}
