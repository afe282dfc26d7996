// Which copy of the app this is, and what follows from that for its folders and for the engine that it starts.
import { join } from 'node:path';
import type { Environment } from '../shared/engine-place.ts';
import { fieldsOf } from '../shared/validate.ts';
import { variantNames, type Variant } from '../shared/variants.ts';

/** `packageRecord` is the parsed package file of the app, or null when it cannot be read. */
export function appVariant(packageRecord: unknown, packaged: boolean, env: Environment): Variant {
  const { kestVariant } = fieldsOf(packageRecord);
  return kestVariant === 'dev' || (!packaged && env.KEST_VARIANT === 'dev') ? 'dev' : 'standard';
}

/** The user-data folder of this copy. An unpackaged one never writes into the folder of an installed one. */
export function userDataFolder(variant: Variant, packaged: boolean, appData: string, env: Environment): string {
  if (env.KEST_USER_DATA) return env.KEST_USER_DATA;
  const { userData } = variantNames(variant);
  if (packaged) return join(appData, userData);
  return join(appData, variant === 'dev' ? `${userData}-dev` : 'Kestrun-Desktop-dev');
}

/** A standard engine must not inherit the development mark, or it would work on the other copy's data. */
export function engineEnvironment(variant: Variant, base: Environment): Record<string, string | undefined> {
  const { engineEnvironment: mark } = variantNames(variant);
  const env = { ...base };
  delete env.KEST_ENVIRONMENT;
  if (mark) env.KEST_ENVIRONMENT = mark;
  return env;
}
