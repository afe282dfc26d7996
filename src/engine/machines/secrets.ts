import type { Vault } from '../vault/index.ts';
import type { ServerSettings } from './server-book.ts';

export const SECRET_KINDS = ['password', 'privateKey', 'passphrase'] as const;

export type SecretKind = (typeof SECRET_KINDS)[number];

/** What the vault holds of a server. */
export type Secrets = Readonly<Record<SecretKind, string | null>>;

/** For a server that the person does not trust yet. */
export const NO_SECRETS: Secrets = { password: null, privateKey: null, passphrase: null };

/** How the vault names a server. It keeps secrets of others too. */
export const ownerOf = ({ id }: Pick<ServerSettings, 'id'>): string => `server:${id}`;

/** The secrets that this log-in may use, so that no keyring is unlocked in vain. */
export async function loginSecrets(vault: Vault, server: ServerSettings): Promise<Secrets> {
  const { auth, keyInVault } = server;
  const read = (kind: SecretKind, used: boolean) => (used ? vault.get(ownerOf(server), kind) : null);
  return {
    password: await read('password', auth === 'password'),
    privateKey: await read('privateKey', auth === 'key' && keyInVault),
    passphrase: await read('passphrase', auth === 'key'),
  };
}

/** The secret without which there is no point in asking the server. */
export function neededSecret({ auth, keyInVault }: ServerSettings): SecretKind | null {
  if (auth === 'password') return 'password';
  return auth === 'key' && keyInVault ? 'privateKey' : null;
}
