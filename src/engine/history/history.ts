// What was closed and can come back: each workspace's closed cards, and the workspaces that were archived whole.

import type { Database } from 'better-sqlite3';
import type { Draft } from '../../shared/draft.ts';
import { nodeOf } from '../../shared/folders.ts';
import type { Reopened } from '../../shared/history.ts';
import { report } from '../../shared/report.ts';
import { Signal } from '../../shared/signal.ts';
import type { Frame, Node, Workspace } from '../../shared/workspace.ts';
import { told, type Events } from '../method.ts';
import type { EndedCard, Terminals } from '../terminals/index.ts';
import { inList, type WorkspaceChange, type Workspaces } from '../workspaces/index.ts';
import { AllSessions, type AllSessionsOptions } from './all-sessions.ts';
import { Archive } from './archive.ts';
import { closedCard, putBack, putInto, type ClosedCard } from './closed-card.ts';
import { ClosedCards, type KeptCard } from './closed-cards.ts';
import { Farewells, GRACE_MS, hasTerminal, type FarewellOptions } from './farewells.ts';

export interface HistoryOptions
  extends Omit<FarewellOptions, 'closed' | 'terminals'>, Omit<AllSessionsOptions, 'closed' | 'places'> {
  readonly db: Database;
  readonly workspaces: Workspaces;
  readonly events: Events;
  /** The engine's folder of data. */
  readonly folder: string;
  readonly terminals: Pick<Terminals, 'end' | 'keeperFor' | 'places'>;
}

export interface Reopening {
  /** Where the cards were closed. */
  readonly workspace: string;
  readonly nodes: readonly string[];
  readonly into?: string | undefined;
  /** The part of the world on screen. */
  readonly visible?: Frame | undefined;
}

/** A server that cannot be reached holds up no answer. */
const PATIENCE_MS = 20_000;

export class History {
  readonly archive: Archive;
  /** A closed card is no longer kept. */
  readonly forgotten = new Signal<Node>();
  readonly sessions: AllSessions;
  private readonly options: HistoryOptions;
  private readonly closed: ClosedCards;
  private readonly farewells: Farewells;
  /** Workspaces whose history the change under way touches. */
  private readonly touched = new Set<string>();

  constructor(options: HistoryOptions) {
    const { db, workspaces } = options;
    this.options = options;
    this.closed = new ClosedCards(db);
    this.farewells = new Farewells({ ...options, closed: this.closed });
    this.archive = new Archive({ ...options, closed: this.closed, farewells: this.farewells });
    this.sessions = new AllSessions({ ...options, closed: this.closed, places: options.terminals.places });
    forgetLeftovers(db);
    workspaces.storing = (change) => this.store(change);
    workspaces.changed.on((change) => this.follow(change));
    this.farewells.resume();
  }

  /** With `connect` also of machines that are not connected. */
  async list(workspace: string, connect: boolean): Promise<object> {
    const { workspaces } = this.options;
    const found = this.workspaceOf(workspace);
    const archivedAt = workspaces.archived().find(({ id }) => id === workspace)?.at;
    const kept = this.closed.of(workspace).flatMap(({ keptRunning, node }) => (keptRunning ? node : []));
    const running = await this.running([...kept, ...(archivedAt === undefined ? [] : found.nodes)], connect);
    return {
      workspace,
      archivedAt: archivedAt === undefined ? null : new Date(archivedAt).toISOString(),
      cards: this.closed.of(workspace).map(described), // a server may have taken its time
      running,
    };
  }

  /** An agent that has ended while nobody saw it goes on in its conversation. */
  async reopen(wish: Reopening): Promise<Reopened> {
    await this.farewells.clear(wish.nodes.flatMap((id) => this.closed.get(id)?.node ?? []));
    return this.bringBack(wish);
  }

  /** Answers where the cards are now. Those that somebody else has brought back already stay where they are. */
  private bringBack({ workspace, nodes, into = workspace, visible }: Reopening): Reopened {
    const { workspaces } = this.options;
    const source = this.workspaceOf(workspace);
    const standing = new Set(this.isArchived(workspace) ? nodes.filter((id) => nodeOf(source, id)) : []);
    const cards = nodes.flatMap((id): ClosedCard[] => {
      if (standing.has(id)) return [closedCard(source, nodeOf(source, id)!)];
      const card = this.closed.get(id);
      return card?.workspace === workspace && workspaces.workspaceOf(id) === null ? [card] : [];
    });
    if (cards.length === 0) {
      const there = workspaces.workspaceOf(nodes[0] ?? '');
      if (there === null) throw told('refused', 'O cartão não está mais no histórico.');
      return { workspace: there, nodes };
    }
    const add = (draft: Draft): void => (into === workspace ? putBack(draft, cards) : putInto(draft, cards, visible));
    workspaces.reopen(into, add, standing.size > 0 ? { id: workspace, nodes: standing } : undefined);
    return { workspace: into, nodes };
  }

  rename(workspace: string, node: string, title: string): void {
    this.cardOf(workspace, node);
    this.closed.rename(node, title);
    this.announce(workspace);
  }

  /** A session that was to go on does so: it stands among those of its machine. */
  forget(workspace: string, node: string): void {
    const card = this.cardOf(workspace, node);
    this.closed.drop(node);
    this.forgotten.emit(card.node);
    if (card.endsAt !== null) this.farewells.end(workspace, card.node).catch(report);
    this.announce(workspace);
  }

  async stop(workspace: string, id: string): Promise<void> {
    const node = this.closed.get(id)?.node ?? nodeOf(this.workspaceOf(workspace), id);
    if (!node) throw told('refused', 'O cartão não existe mais.');
    await this.farewells.end(workspace, node);
    this.announce(workspace);
  }

  /** What a session is called whose card was closed. */
  titleOf(node: string): string | null {
    return this.closed.get(node)?.node.title ?? null;
  }

  private isArchived(workspace: string): boolean {
    return this.options.workspaces.archived().some(({ id }) => id === workspace);
  }

  private workspaceOf(id: string): Workspace {
    const found = this.options.workspaces.find(id);
    if (!found) throw told('missing', 'O workspace não existe mais.');
    return found;
  }

  private cardOf(workspace: string, node: string): KeptCard {
    const card = this.closed.get(node);
    if (card?.workspace !== workspace) throw told('refused', 'O cartão não está mais no histórico.');
    return card;
  }

  private async running(nodes: readonly Node[], connect: boolean): Promise<string[]> {
    const { terminals } = this.options;
    const isConnected = ({ terminal }: EndedCard): boolean => terminals.places.isConnected(terminal.target);
    const asked = nodes.filter(hasTerminal).filter((node) => connect || isConnected(node));
    const runs = await Promise.all(
      asked.map((node) => {
        const answer = terminals.keeperFor(node).then((keeper) => keeper.runs(node.id));
        return Promise.race([answer.catch(() => false), silence()]);
      }),
    );
    return asked.filter((_, index) => runs[index]).map(({ id }) => id);
  }

  /** In the transaction that takes the cards from the canvas, or brings them back. */
  private store(change: WorkspaceChange): void {
    const { after, before } = change;
    if (after.nodes.length !== before.nodes.length && this.isArchived(after.id)) this.touched.add(after.id);
    for (const { id } of change.come) {
      const card = this.closed.get(id);
      if (!card) continue;
      this.closed.back(id);
      this.touched.add(card.workspace);
    }
    for (const node of change.gone) {
      const card = this.kept(change, node);
      if (!card) continue;
      this.closed.put(card);
      this.touched.add(change.id);
    }
  }

  /** How the history keeps a card that leaves the canvas; null when the person, or the engine itself, ended it for good. */
  private kept({ id, before, intent, step }: WorkspaceChange, node: Node): KeptCard | null {
    if (intent === null || step === 'delete') return null;
    const closing = intent.kind === 'archiveNodes' ? intent : null;
    // also a terminal whose creation is taken back: the person may have worked in it since
    if (step !== 'close' && step !== 'reopen' && !node.terminal) return null;
    const last = closing ? null : this.closed.last(node.id);
    const keptRunning = closing?.keepRunning ?? last?.keptRunning ?? false;
    const now = Date.now();
    const frame = this.options.workspaces.resting(id)[node.id] ?? node.frame;
    return {
      ...closedCard(before, { ...node, frame }),
      workspace: id,
      closedAt: now,
      preview: closing?.previews?.[node.id] ?? last?.preview ?? null,
      keptRunning,
      endsAt: node.terminal && !keptRunning ? now + GRACE_MS : null,
      listed: node.terminal?.agent !== 'shell',
    };
  }

  private follow({ id, gone }: WorkspaceChange): void {
    for (const node of gone) {
      const card = this.closed.get(node.id);
      if (card) {
        this.farewells.schedule(card);
        void this.keepWords(card).catch(report);
      } else {
        const isAway = (): boolean => this.options.workspaces.workspaceOf(node.id) === null;
        void this.farewells.end(id, node, isAway).catch(report);
      }
    }
    for (const workspace of this.touched) this.announce(workspace);
    this.touched.clear();
  }

  /** The window tells what a terminal showed last; what an agent said last stands in its conversation. */
  private async keepWords(card: KeptCard): Promise<void> {
    const { node, preview, workspace } = card;
    await this.farewells.remember(workspace, node); // its computer may be off before it comes back
    if (preview !== null || !hasTerminal(node)) return;
    const words = await this.sessions.lastWords(node);
    if (words && this.closed.quote(card, words)) this.announce(workspace);
  }

  private announce(workspace: string): void {
    this.options.events.send('history.changed', { workspace });
    this.options.events.send('history.sessions.changed', {});
  }
}

const silence = (): Promise<false> =>
  new Promise((resolve) => {
    setTimeout(() => resolve(false), PATIENCE_MS).unref();
  });

function described({ node, closedAt, preview, groupName, keptRunning }: KeptCard): object {
  const { maestro, recruiter, role } = node.terminal ?? {};
  return {
    node: inList(node),
    archivedAt: new Date(closedAt).toISOString(),
    preview,
    groupName,
    keptRunning,
    maestro: maestro === true,
    recruiter: recruiter ?? null,
    role: role ? { name: role.name, color: role.color } : null,
  };
}

/** What is known of cards that are neither on a canvas nor closed: it was kept only because a deletion could be taken back. */
function forgetLeftovers(db: Database): void {
  const known = '(select id from nodes union select node from closed_cards)';
  db.exec(`
    delete from launches where node not in ${known};
    delete from card_conversations where card not in ${known};
    delete from left_behind where card not in ${known};
  `);
}
