// The accounts of coding agents, as the window makes, finds and deletes them.
import {
  ACCOUNT_KINDS,
  accountAgent,
  type AccountAgent,
  type AccountCandidate,
  type AccountKind,
  type AgentAccount,
  type VertexProject,
} from '../../shared/agent-accounts.ts';
import { parseTarget, sameTarget, type Target } from '../../shared/target.ts';
import { arr, bool, obj, optStr, ProtocolError, str } from '../../shared/validate.ts';
import { EngineError, method, type EngineArea, type Events } from '../method.ts';
import type { TerminalCards } from '../sessions/terminal-cards.ts';
import type { Places } from '../terminals/places.ts';
import type { Vault } from '../vault/index.ts';
import { isPersonal, makeFolder, realFolder, trashFolder } from './account-folders.ts';
import { searchAccounts } from './account-search.ts';
import type { Accounts, StoredAccount } from './accounts.ts';
import { API_KEY, ownerOf } from './agent-starts.ts';

export interface AccountAreaOptions {
  readonly accounts: Accounts;
  readonly cards: TerminalCards;
  readonly places: Places;
  readonly vault: Vault;
  readonly events: Events;
  /** Takes the cards of an account that goes back to the main one; their agents start again there. */
  leave(account: string): Promise<void>;
}

interface NewAccount extends Omit<StoredAccount, 'id' | 'origin'> {
  readonly kind: Exclude<AccountKind, 'unknown'>;
}

const LONGEST_KEY = 4096;

const parseId = (value: unknown): string => str(obj(value, 'params').id, 'params.id');
const parsePlace = (value: unknown): Target => parseTarget(obj(value, 'params').target, 'params.target');

/** Texts that become arguments and variables: nothing in them may end a line. */
function plain(value: unknown, path: string): string {
  const text = str(value, path).trim();
  if (/\p{Cc}/u.test(text)) throw new ProtocolError(`${path}: esperava uma linha de texto`);
  return text;
}

function filled(value: unknown, path: string): string {
  const text = plain(value, path);
  if (text === '') throw new ProtocolError(`${path}: esperava um texto`);
  return text;
}

function parseAgent(value: unknown, path: string): AccountAgent {
  const agent = accountAgent(value);
  if (agent) return agent;
  throw new ProtocolError(`${path}: este agente não tem contas`);
}

function parseNew(value: unknown): NewAccount {
  const params = obj(value, 'params');
  const agent = parseAgent(params.agent, 'params.agent');
  const kind = ACCOUNT_KINDS[agent].find((one) => one === params.kind);
  if (!kind || kind === 'unknown') throw new ProtocolError('params.kind: tipo de conta desconhecido');
  const vertex: VertexProject | null =
    kind === 'vertex'
      ? {
          project: filled(params.project, 'params.project'),
          region: filled(params.region, 'params.region'),
          credentialPath: plain(params.credentialPath ?? '', 'params.credentialPath') || null,
        }
      : null;
  return {
    ...{ agent, kind, target: parsePlace(value), name: filled(params.name, 'params.name') },
    ...{ folder: filled(params.folder, 'params.folder'), isDefault: bool(params.isDefault, 'params.isDefault', false) },
    ...(vertex && { vertex }),
  };
}

function parseCandidate(value: unknown, path: string): AccountCandidate & { agent: AccountAgent } {
  const { agent, kind, name, folder, project, region } = obj(value, path);
  return {
    ...{ agent: parseAgent(agent, `${path}.agent`), kind: str(kind, `${path}.kind`) },
    ...{ name: filled(name, `${path}.name`), folder: filled(folder, `${path}.folder`), known: false },
    ...(project != null && {
      project: plain(project, `${path}.project`),
      region: optStr(region, `${path}.region`) ?? '',
    }),
  };
}

export class AccountArea {
  readonly area: EngineArea;
  private readonly options: AccountAreaOptions;
  private announced = '';

  constructor(options: AccountAreaOptions) {
    this.options = options;
    this.area = { features: ['agentAccounts'], methods: this.methods(), greet: () => (this.announced = '') };
  }

  /** Tells the window, if anything in the list differs from what it was told last. */
  announce(): void {
    const accounts = this.list();
    const text = JSON.stringify(accounts);
    if (text === this.announced) return;
    this.announced = text;
    this.options.events.send('agents.accounts.changed', { accounts });
  }

  private list(): AgentAccount[] {
    const { accounts, cards, vault } = this.options;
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
      'agents.accounts.list': method(
        () => null,
        () => ({ accounts: this.list() }),
      ),
      'agents.accounts.create': method(parseNew, async (account) => ({ account: await this.create(account) })),
      'agents.accounts.update': method(
        (value) => ({ id: parseId(value), isDefault: bool(obj(value, 'params').isDefault, 'params.isDefault') }),
        ({ id, isDefault }) => {
          accounts.setDefault(id, isDefault);
          this.announce();
        },
      ),
      'agents.accounts.delete': method(
        (value) => ({ id: parseId(value), deleteFolder: obj(value, 'params').deleteFolder === true }),
        ({ id, deleteFolder }) => this.delete(id, deleteFolder),
      ),
      'agents.accounts.detect': method(parsePlace, async (target) => ({
        candidates: await searchAccounts(await places.of(target), this.folders(target)),
      })),
      'agents.accounts.import': method(
        (value) => ({
          target: parsePlace(value),
          candidates: arr(obj(value, 'params').candidates, 'params.candidates').map((candidate, index) =>
            parseCandidate(candidate, `params.candidates[${index}]`),
          ),
        }),
        async ({ target, candidates }) => ({ problems: await this.import(target, candidates) }),
      ),
      'agents.accounts.setKey': method(
        (value) => {
          const key = filled(obj(value, 'params').key, 'params.key');
          if (key.length > LONGEST_KEY) throw new ProtocolError('params.key: chave longa demais');
          return { id: parseId(value), key };
        },
        async ({ id, key }) => {
          await vault.set(ownerOf(accounts.get(id)), API_KEY, key);
          this.announce();
        },
      ),
    };
  }

  private folders(target: Target): string[] {
    return this.options.accounts.all.filter((one) => sameTarget(one.target, target)).map(({ folder }) => folder);
  }

  private async create(account: NewAccount): Promise<AgentAccount> {
    const { accounts, places } = this.options;
    const place = await places.of(account.target);
    const folder = await makeFolder(place, account.folder);
    if (this.folders(account.target).includes(folder)) {
      throw new EngineError('refused', `A pasta ${account.folder} já é de outra conta.`);
    }
    const { id } = accounts.add({ ...account, folder, origin: 'created' });
    this.announce();
    return this.list().find((one) => one.id === id)!;
  }

  private async delete(id: string, deleteFolder: boolean): Promise<void> {
    const { accounts, places, vault, leave } = this.options;
    const account = accounts.get(id);
    const trashed = deleteFolder && account.origin === 'created';
    const place = trashed ? await places.of(account.target) : null;
    await leave(id);
    if (place) await trashFolder(place, account.folder);
    vault.forget(ownerOf(account));
    accounts.remove(id);
    this.announce();
  }

  /** Answers a sentence for each folder that was not taken. */
  private async import(
    target: Target,
    candidates: readonly (AccountCandidate & { agent: AccountAgent })[],
  ): Promise<string[]> {
    const place = await this.options.places.of(target);
    const problems: string[] = [];
    for (const { agent, kind, name, folder, project, region } of candidates) {
      const real = await realFolder(place, folder);
      if (!real) problems.push(`${name}: a pasta ${folder} não existe nesta máquina.`);
      else if (isPersonal(real, place.home)) problems.push(`${name}: ${folder} já é da conta Principal.`);
      else if (this.folders(target).includes(real)) problems.push(`${name}: a pasta ${folder} já é de uma conta.`);
      else {
        const vertex =
          kind === 'vertex' && project ? { vertex: { project, region: region ?? '', credentialPath: null } } : null;
        const known = vertex || kind === 'subscription' ? (kind as AccountKind) : 'unknown';
        const account = {
          agent,
          target,
          name,
          folder: real,
          origin: 'imported',
          isDefault: false,
          kind: known,
        } as const;
        this.options.accounts.add({ ...account, ...vertex });
      }
    }
    this.announce();
    return problems;
  }
}
