// The accounts of coding agents, as the window makes, finds and deletes them.
import {
  ACCOUNT_KINDS,
  accountAgent,
  type AccountAgent,
  type AccountKind,
  type AgentAccount,
} from '../../shared/agent-accounts.ts';
import { listOf, optional, recordOf, type RecordOf } from '../../shared/record.ts';
import { say, type Said } from '../../shared/said.ts';
import { parseTarget, sameTarget, type Target } from '../../shared/target.ts';
import { bool, ProtocolError, str } from '../../shared/validate.ts';
import { fullPath } from '../full-path.ts';
import { method, noParams, params, told, type EngineArea, type Events } from '../method.ts';
import { StateEvent } from '../state-event.ts';
import type { TerminalCards } from '../sessions/terminal-cards.ts';
import type { Places } from '../terminals/places.ts';
import type { Vault } from '../vault/index.ts';
import { isPersonal, makeFolder, trashFolder } from './account-folders.ts';
import { searchAccounts } from './account-search.ts';
import type { Accounts, StoredAccount } from './accounts.ts';
import { API_KEY, ownerOf } from './agent-starts.ts';
import { machineFiles } from './local-files.ts';

export interface AccountAreaOptions {
  readonly accounts: Accounts;
  readonly cards: TerminalCards;
  readonly places: Places;
  readonly vault: Vault;
  /**
   * Deleting waits for this before the folder is moved away, so that no agent is still meant to
   * use it.
   */
  readonly events: Events;
  /** Takes the cards of an account that goes back to the main one; their agents start again there. */
  leave(account: string): Promise<void>;
}

/**
 * An account that is made has a known kind; "unknown" can only come from an import.
 */
interface NewAccount extends Omit<StoredAccount, 'id' | 'origin'> {
  readonly kind: Exclude<AccountKind, 'unknown'>;
}

const LONGEST_KEY = 4096;

/** Texts that become arguments and variables: nothing in them may end a line. */
function plain(value: unknown, path: string): string {
  // Trimming comes first, so a line end that was pasted along does no harm, while a control
  // character further inside, a tab too, is refused.
  const text = str(value, path).trim();
  if (/\p{Cc}/u.test(text)) throw new ProtocolError(`${path}: esperava uma linha de texto`);
  return text;
}

function filled(value: unknown, path: string): string {
  // The text is already trimmed here, so one of blanks alone counts as empty.
  const text = plain(value, path);
  if (text === '') throw new ProtocolError(`${path}: esperava um texto`);
  return text;
}

function parseKey(value: unknown, path: string): string {
  const key = filled(value, path);
  if (key.length > LONGEST_KEY) throw new ProtocolError(`${path}: chave longa demais`);
  return key;
}

function parseAgent(value: unknown, path: string): AccountAgent {
  const agent = accountAgent(value);
  if (agent) return agent;
  throw new ProtocolError(`${path}: este agente não tem contas`);
}

const parseAccount = params({
  agent: parseAgent,
  kind: str,
  target: parseTarget,
  name: filled,
  folder: filled,
  isDefault: bool,
});

const parseVertex = params({
  project: filled,
  region: filled,
  // Left out, null and blank all become null: no file of credentials is named.
  credentialPath: (value, path) => plain(value ?? '', path) || null,
});

function parseNew(value: unknown): NewAccount {
  const { kind: asked, ...account } = parseAccount(value);
  // The kind is looked up among those of this very agent, so one that only another agent has is
  // refused.
  const kind = ACCOUNT_KINDS[account.agent].find((one) => one === asked);
  if (!kind || kind === 'unknown') throw new ProtocolError('params.kind: tipo de conta desconhecido');
  // The fields of the project are read from the same parameters, and only for this kind; the
  // others need not send them.
  return { ...account, kind, ...(kind === 'vertex' && { vertex: parseVertex(value) }) };
}

/**
 * What the window sends back of a search. The kind is any string here, as the import decides
 * itself what to make of it.
 */
const CANDIDATE = {
  agent: parseAgent,
  kind: str,
  name: filled,
  folder: filled,
  project: optional(plain),
  region: optional(plain),
  credentialPath: optional(plain),
};

export class AccountArea {
  readonly area: EngineArea;
  private readonly options: AccountAreaOptions;
  private readonly changed: StateEvent;

  constructor(options: AccountAreaOptions) {
    // Has to be set before methods() runs below, which reads the accounts, the vault and the
    // places from it.
    this.options = options;
    this.changed = new StateEvent(options.events, 'agents.accounts.changed');
    this.area = { features: ['agentAccounts'], methods: this.methods(), greet: () => this.changed.forget() };
  }

  /**
   * Sends the whole list, not what changed. The list also counts cards, which this class does not
   * watch.
   */
  announce(): void {
    this.changed.tell({ accounts: this.list() });
  }

  /**
   * Adds to each stored account what is not stored with it: the number of cards that run in it,
   * and whether it has a key. The key itself is not part of the answer.
   */
  private list(): AgentAccount[] {
    const { accounts, cards, vault } = this.options;
    // Counted in one pass over the cards, by the account's id; an account without cards is missing
    // here and gets 0 below.
    const uses = new Map<string, number>();
    for (const { terminal } of cards.all()) {
      if (terminal.account) uses.set(terminal.account, (uses.get(terminal.account) ?? 0) + 1);
    }
    return accounts.all.map((account) => {
      return { ...account, hasKey: vault.kinds(ownerOf(account)).includes(API_KEY), cards: uses.get(account.id) ?? 0 };
    });
  }

  private methods(): EngineArea['methods'] {
    const { accounts, vault, places } = this.options;
    return {
      'agents.accounts.list': method(noParams, () => ({ accounts: this.list() })),
      'agents.accounts.create': method(parseNew, async (account) => ({ account: await this.create(account) })),
      'agents.accounts.update': method(params({ id: str, isDefault: bool }), ({ id, isDefault }) => {
        accounts.setDefault(id, isDefault);
        this.announce();
      }),
      'agents.accounts.delete': method(params({ id: str, deleteFolder: bool }), ({ id, deleteFolder }) =>
        this.delete(id, deleteFolder),
      ),
      'agents.accounts.detect': method(params({ target: parseTarget }), async ({ target }) => ({
        candidates: await searchAccounts(await places.of(target), this.folders(target)),
      })),
      'agents.accounts.import': method(
        params({ target: parseTarget, candidates: listOf(recordOf(CANDIDATE)) }),
        async ({ target, candidates }) => ({ problems: await this.import(target, candidates) }),
      ),
      'agents.accounts.setKey': method(params({ id: str, key: parseKey }), async ({ id, key }) => {
        // The key is stored before the list is told, so that hasKey is already true in it.
        await vault.set(ownerOf(accounts.get(id)), API_KEY, key);
        this.announce();
      }),
    };
  }

  /**
   * Only accounts on the same target count, because the same path on another machine is another
   * folder.
   */
  private folders(target: Target): string[] {
    return this.options.accounts.all.filter((one) => sameTarget(one.target, target)).map(({ folder }) => folder);
  }

  private async create(account: NewAccount): Promise<AgentAccount> {
    const { accounts, places } = this.options;
    const place = await places.of(account.target);
    // The path that comes back is the one to store and compare: where the shell makes the folder,
    // it is free of links, unlike what was typed.
    const folder = await makeFolder(place, account.folder);
    const credential = account.vertex?.credentialPath;
    // The path is completed with the home folder of the account's machine, not of this one.
    // Without a credential nothing is spread below, and the project stays as it was parsed.
    const vertex = credential && { vertex: { ...account.vertex!, credentialPath: fullPath(credential, place.home) } };
    // makeFolder accepts an existing folder that is empty, such as that of an account no agent has
    // run in yet, so it has to be checked here. Nothing is awaited between this check and the
    // adding, so two requests at once cannot both get the folder.
    if (this.folders(account.target).includes(folder)) {
      throw told('refused', 'A pasta %@ já é de outra conta.', account.folder);
    }
    const { id } = accounts.add({ ...account, ...vertex, folder, origin: 'created' });
    this.announce();
    // Read back through the list, since the window expects hasKey and cards as well.
    return this.list().find((one) => one.id === id)!;
  }

  /**
   * The order matters: the cards leave first, then the folder goes, and the key and the entry go
   * last. When the folder cannot be moved, the error ends this early: the account and its key
   * remain and it can be deleted again, though its cards have already left.
   */
  private async delete(id: string, deleteFolder: boolean): Promise<void> {
    const { accounts, places, vault, leave } = this.options;
    const account = accounts.get(id);
    // An imported folder was there before the account, so it stays even when its deletion is asked
    // for.
    const trashed = deleteFolder && account.origin === 'created';
    // Looked up before anything changes, so a machine that cannot be reached stops the deletion
    // while the cards are still in place.
    const place = trashed ? await places.of(account.target) : null;
    await leave(id);
    if (place) await trashFolder(place, account.folder);
    vault.forget(ownerOf(account));
    accounts.remove(id);
    this.announce();
  }

  /** Answers a sentence for each folder that was not taken. */
  private async import(target: Target, candidates: readonly RecordOf<typeof CANDIDATE>[]): Promise<Said[]> {
    const { machine, home } = await this.options.places.of(target);
    const files = machineFiles(machine);
    const problems: Said[] = [];
    for (const { agent, kind: found, name, folder, project, region = '', credentialPath = null } of candidates) {
      // Checks and storage use the real path, so a link to a folder that is already taken is
      // recognized.
      const real = await files.realPath(folder);
      if (!real) problems.push(say('%@: a pasta %@ não existe nesta máquina.', name, folder));
      else if (isPersonal(real, home)) problems.push(say('%@: %@ já é da conta Principal.', name, folder));
      else if (this.folders(target).includes(real))
        problems.push(say('%@: a pasta %@ já é de uma conta.', name, folder));
      else {
        // The region may stay empty, and the agent is then started without that variable. Without
        // a project there is no vertex account.
        const vertex = found === 'vertex' && project && { vertex: { project, region, credentialPath } };
        // Only these two kinds are taken over: "vertex" with an empty project becomes "unknown",
        // and so does any other word.
        const kind = vertex ? 'vertex' : found === 'subscription' ? found : 'unknown';
        const account = { agent, target, name, folder: real, kind, origin: 'imported', isDefault: false } as const;
        // Added within the loop, so a second candidate with the same real folder meets the check
        // above and is reported.
        this.options.accounts.add({ ...account, ...vertex });
      }
    }
    // Told once for the whole import, also when each candidate was refused.
    this.announce();
    return problems;
  }
}
