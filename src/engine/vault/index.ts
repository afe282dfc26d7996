import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import type { Environment } from '../../shared/engine-place.ts';
import { DesktopKeyring } from './keyring.ts';
import { Seal } from './sealed.ts';
import { Vault } from './vault.ts';

export { Owner } from './owner.ts';
export { Vault };

/** `application` names this copy of the app in the system's keyring. */
export function openVault(db: Database, folder: string, env: Environment, application: string): Vault {
  const keyring = env.DBUS_SESSION_BUS_ADDRESS ? new DesktopKeyring(application) : null;
  return new Vault(db, new Seal(join(folder, 'vault.key')), keyring);
}
