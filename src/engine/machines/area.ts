/*
 * Turns a client's requests about servers, their groups and secrets, the owner's confirmation and
 * uploaded files into calls on `Machines`, its book, the `Vault` and the `Owner`. Every method
 * pairs a parser with a handler, so a handler starts from values that have been checked. The text
 * of a secret is handed out by "secret.reveal", between two checks of the owner, while
 * "server.secrets" tells only which kinds are held. Uploads take their own way through `store`,
 * which picks the machine by the terminal they were meant for.
 */
import { parseServer } from '../../shared/machine-records.ts';
import { listOf, oneOf, recordOf } from '../../shared/record.ts';
import { bool, obj, optStr, ProtocolError, str, strings } from '../../shared/validate.ts';
import type { Node } from '../../shared/workspace.ts';
import { droppedFolder } from '../data-folder.ts';
import { EngineError, method, noParams, params, told, type EngineArea } from '../method.ts';
import type { Owner, Vault } from '../vault/index.ts';
import type { Machines, SavedServer } from './machines.ts';
import { publicKey } from './public-key.ts';
import { ownerOf, SECRET_KINDS, type Secrets } from './secrets.ts';
import { parseUpload, storeHere, storeThere, type Upload } from './uploads.ts';

export interface MachineAreaOptions {
  machines: Machines;
  vault: Vault;
  owner: Owner;
  /** The engine's folder of data. */
  folder: string;
  node(workspace: string, node: string): Node | undefined;
  /** Tells how many sessions run on each machine. */
  announceSessions(): void;
}

const parseId = params({ id: str });

/**
 * Splits what the client sends into the server's settings and its secrets, so that the texts of
 * secrets travel apart from the record. `hasSecret` is dropped here and does not reach
 * `machines.save`.
 */
function parseSave(value: unknown): { server: SavedServer; secret: Partial<Secrets> } {
  const given = obj(value, 'params');
  const { hasSecret: _, keyInVault, ...server } = parseServer(given.server, 'params.server');
  const secret = given.secret == null ? {} : obj(given.secret, 'params.secret');
  // Empty or missing texts give no entry: `{ privateKey: 'k', passphrase: '' }` comes out as `{
  // privateKey: 'k' }`.
  const typed = SECRET_KINDS.flatMap((kind) => {
    const text = optStr(secret[kind], `params.secret.${kind}`);
    return text ? [[kind, text] as const] : [];
  });
  // Looks at the raw record, since the parsed one no longer tells whether the client sent the
  // field. Without it `keyInVault` is left off altogether, so "not mentioned" stays distinct from
  // `false`.
  const knowsKey = obj(given.server, 'params.server').keyInVault != null;
  return { server: knowsKey ? { ...server, keyInVault } : server, secret: Object.fromEntries(typed) };
}

/**
 * A name of blanks alone is refused, but one with blanks around it is returned untrimmed.
 */
function groupName(value: unknown, path: string): string {
  const name = str(value, path);
  if (name.trim() === '') throw new ProtocolError(`${path}: esperava um nome`);
  return name;
}

/** Where a server stands; an empty name is no group. */
const parsePlace = recordOf({ id: str, group: (value, path) => optStr(value, path) || null });

export function machineArea(options: MachineAreaOptions): EngineArea {
  const { machines, vault, owner } = options;
  const { book } = machines;
  // Reads `isConfirmed` anew at each call, so a handler that waits for something must call it
  // again afterwards.
  const mustBeOwner = (): void => {
    if (!owner.isConfirmed) throw told('refused', 'Confirme primeiro que é você.');
  };
  return {
    features: ['servers', 'serverGroups', 'serverSecrets', 'files.upload'],
    methods: {
      'server.list': method(noParams, () => {
        options.announceSessions();
        setImmediate(() => machines.announce()); // after the answer
        return machines.list();
      }),
      'server.save': method(parseSave, async ({ server, secret }) => ({ id: await machines.save(server, secret) })),
      'server.remove': method(parseId, ({ id }) => machines.remove(id)),
      'server.duplicate': method(params({ id: str, name: str }), async ({ id, name }) => ({
        id: await machines.duplicate(id, name),
      })),
      'server.order': method(params({ servers: listOf(parsePlace), groups: strings }), ({ servers, groups }) =>
        book.order(servers, groups),
      ),
      'server.group': method(params({ action: str, name: groupName, to: optStr }), ({ action, name, to }) => {
        // `to` is optional for the parser because only a renaming needs it; `groupName` then
        // refuses a missing or blank one before the book is touched.
        if (action === 'add') book.addGroup(name);
        else if (action === 'delete') book.deleteGroup(name);
        else if (action === 'rename') book.renameGroup(name, groupName(to, 'params.to'));
        else throw new EngineError('bad_request', `params.action: ação desconhecida "${action}"`);
      }),
      'server.import': method(params({ group: groupName }), async ({ group }) => ({
        count: await machines.importPersonal(group),
      })),
      'server.connect': method(parseId, ({ id }) => machines.connect(id)),
      'server.answers': method(params({ alias: str }), async ({ alias }) => ({
        answers: await machines.host(alias).answers(),
      })),
      'server.test': method(parseId, ({ id }) => machines.test(id)),
      'server.trustHost': method(params({ alias: str, fingerprint: str }), ({ alias, fingerprint }) =>
        machines.trust(alias, fingerprint),
      ),
      'server.secrets': method(parseId, ({ id }) => {
        // Gives one boolean for each of `SECRET_KINDS`, also for those that the vault lacks: with
        // a passphrase alone, `passphrase` is true and the others false.
        const kinds = vault.kinds(ownerOf({ id }));
        return Object.fromEntries(SECRET_KINDS.map((kind) => [kind, kinds.includes(kind)]));
      }),
      'server.publicKey': method(parseId, async ({ id }) => {
        const key = await vault.get(ownerOf({ id }), 'privateKey');
        // A server without a key in the vault is an ordinary case: the answer is `{ key: null }`,
        // and the passphrase is not asked for.
        if (key === null) return { key };
        return { key: await publicKey(options.folder, key, await vault.get(ownerOf({ id }), 'passphrase')) };
      }),
      'secret.reveal': method(
        params({ scope: oneOf('server'), id: str, kind: oneOf(...SECRET_KINDS) }),
        async ({ id, kind }) => {
          // Comes before the vault is read, so that an unconfirmed request cannot make a keyring
          // ask the person anything.
          mustBeOwner();
          const value = await vault.get(ownerOf({ id }), kind);
          mustBeOwner(); // a keyring may have asked meanwhile, and the screen been locked
          return { value };
        },
      ),
      'owner.verify': method(params({ inApp: bool }), ({ inApp }) => owner.verify(inApp)),
      'vault.state': method(noParams, async () => {
        const [keyring, prompt] = await Promise.all([vault.hasKeyring(), owner.prompt()]);
        return { keyring, prompt };
      }),
      'owner.register': method(noParams, () => owner.register()),
      'owner.forget': method(noParams, () => owner.forget()),
      'network.changed': method(noParams, () => machines.networkChanged()),
      'files.upload': method(parseUpload, async (upload) => ({ paths: await store(upload, options) })),
    },
    // The same call as "owner.forget", for a client that goes away without sending it.
    clientGone: () => owner.forget(),
    dispose: () => machines.dispose(),
  };
}

/**
 * Returns one path for each file, in the order of the files. The target comes from the card as it
 * is now, so a terminal that has gone, or a card without one, is refused before anything is
 * stored.
 */
async function store({ workspace, node, files }: Upload, options: MachineAreaOptions): Promise<string[]> {
  const target = options.node(workspace, node)?.terminal?.target;
  if (!target) throw told('refused', 'este terminal não existe mais.');
  if (target.kind === 'local') return files.map((file) => storeHere(droppedFolder(options.folder), file));
  const host = options.machines.host(target.alias);
  const paths: string[] = [];
  // One file after another: the first failure rejects the whole upload and the later files are not
  // begun.
  for (const file of files) paths.push(await storeThere(host, file));
  return paths;
}
