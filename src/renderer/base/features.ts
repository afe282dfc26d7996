// What the engine announced that it can do. Whatever needs a feature asks `has` before it shows itself.

let announced: ReadonlySet<string> = new Set();

/** Replaces the whole list: another engine may lack what the last one had. */
export function setFeatures(names: readonly string[]): void {
  announced = new Set(names);
}

export function has(feature: string): boolean {
  return announced.has(feature);
}

export function featureList(): string[] {
  return [...announced];
}
