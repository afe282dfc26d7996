// Whether an agent may do something to another card. Nothing else decides it.
//
//   blocked   never; the agent reads why
//   ask       the person answers: for this once, or for these two cards until the engine ends
//   free      at once
//
// An agent on a server acts with the rights of whoever runs that server, so on other machines it always asks, unless the person
// trusts its server.
import type { How } from '../../shared/approvals.ts';
import { effectivePolicy } from '../../shared/maestro.ts';
import { LOCAL, machineKey, sameTarget } from '../../shared/target.ts';
import type { AgentPolicy, Node } from '../../shared/workspace.ts';
import type { Approvals } from '../approvals.ts';
import type { ServerSettings } from '../machines/server-book.ts';

export interface ConsentOptions {
  readonly approvals: Pick<Approvals, 'ask'>;
  servers(): readonly ServerSettings[];
  /** The person lets all cards of this server act on other machines. */
  trust(server: ServerSettings): void;
  /** Somebody can be asked. */
  hasWindow(): boolean;
}

/** What an agent wants to do to a card. */
export interface Deed {
  readonly workspace: string;
  /** The card of the agent. */
  readonly asker: Node;
  readonly target: Node;
  readonly how: How;
  /** As the person reads it. */
  readonly command: string;
  readonly signal: AbortSignal;
}

const named = ({ id, title }: Node): { node: string; title: string } => ({ node: id, title });

export class Consent {
  private readonly options: ConsentOptions;
  /** Pairs of cards that the person has allowed. */
  private readonly allowed = new Set<string>();
  /** By pair: ends what else is asked for it once the person has allowed all. */
  private readonly asked = new Map<string, AbortController>();

  constructor(options: ConsentOptions) {
    this.options = options;
  }

  /** Whether the person lets agents use the card at all. */
  mustBeOpen(target: Node): AgentPolicy {
    const policy = effectivePolicy(target, this.options.servers());
    if (policy !== 'blocked') return policy;
    throw new Error(`nothing was done: the person does not let agents use "${target.title}"`);
  }

  /** Resolves when it may be done. The error tells the agent why it may not. */
  async need({ workspace, asker, target, how, command, signal }: Deed): Promise<void> {
    const policy = this.mustBeOpen(target);
    const from = this.otherMachine(asker, target);
    const pair = [asker.id, target.id, machineKey(target.terminal?.target ?? LOCAL)].join(' ');
    if ((policy === 'free' && (!from || from.trusted)) || this.allowed.has(pair)) return;
    this.needWindow();
    const request = {
      ...({ kind: 'agentCommand', asker: named(asker), shell: named(target), how, command } as const),
      machine: this.serverOf(target)?.name ?? '',
      ...(from && { from: from.name, fromAlias: from.alias }),
    };
    const asked = this.asked.get(pair) ?? new AbortController();
    this.asked.set(pair, asked);
    const answer = await this.options.approvals.ask(workspace, request, AbortSignal.any([signal, asked.signal]));
    if (answer === 'session') {
      this.allowed.add(pair);
      asked.abort();
    }
    if (answer === 'trust' && from) this.options.trust(from);
    signal.throwIfAborted();
    if (answer === null && this.allowed.has(pair)) return;
    if (answer === null) throw new Error('nothing was done: the person has not answered');
    if (answer === 'refuse') throw new Error('nothing was done: the person refused it');
  }

  /** A Maestro closes its own recruits without asking, and nothing else. */
  async needToClose(
    { workspace, signal }: Pick<Deed, 'workspace' | 'signal'>,
    maestro: Node,
    card: Node,
  ): Promise<void> {
    this.needWindow();
    const request = { kind: 'maestroClose', maestro: named(maestro), card: named(card) } as const;
    if ((await this.options.approvals.ask(workspace, request, signal)) !== 'close') {
      throw new Error(`nothing was closed: the person keeps "${card.title}"`);
    }
  }

  private needWindow(): void {
    if (this.options.hasWindow()) return;
    throw new Error('nothing was done: the person must allow it, and the window of Kestrun is closed');
  }

  private serverOf({ terminal }: Node): ServerSettings | undefined {
    const target = terminal?.target;
    return target?.kind === 'host' ? this.options.servers().find(({ alias }) => alias === target.alias) : undefined;
  }

  private otherMachine(asker: Node, target: Node): ServerSettings | undefined {
    const [here, there] = [asker.terminal?.target, target.terminal?.target];
    if (!here || !there || here.kind === 'local' || sameTarget(here, there)) return undefined;
    const server = this.serverOf(asker);
    if (!server) throw new Error('nothing was done: your server is no longer in the list of Kestrun');
    return server;
  }
}
