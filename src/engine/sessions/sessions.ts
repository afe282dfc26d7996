// The running sessions of a machine, and the cards that show them.
import { codingAgent } from '../../shared/coding-agents.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { report } from '../../shared/report.ts';
import type { SessionList, TmuxSession } from '../../shared/running-sessions.ts';
import { machineKey, sameTarget, type Target } from '../../shared/target.ts';
import { told } from '../method.ts';
import { realFolder } from '../terminals/in-folder.ts';
import { outlives, type Place, type Places } from '../terminals/places.ts';
import type { AdoptedSession, Adoption, Launch } from '../workspaces/index.ts';
import { endSession } from './end-session.ts';
import { heldSessions, runningSessions, type RunningSession } from './running.ts';
import type { TerminalCard, TerminalCards } from './terminal-cards.ts';

export interface SessionsOptions {
  readonly places: Places;
  readonly cards: TerminalCards;
  launch(card: string): Launch;
  /** Another number of sessions runs than when the machine was last looked at. */
  changed(): void;
  /** The person went to another folder in the card's shell. */
  moved(card: string, directory: string): void;
}

const isAdopted = ({ server, name, created }: RunningSession, adopted: AdoptedSession): boolean =>
  server === adopted.server && name === adopted.name && created === adopted.created;

export class Sessions {
  /** The title of the closed card whose session goes on. */
  closedTitle: (card: string) => string | null = () => null;
  private readonly options: SessionsOptions;
  /** As each machine was last seen. */
  private readonly seen = new Map<string, { readonly home: string; readonly sessions: readonly RunningSession[] }>();
  /** What each card showed, and where its shell was, when they were last compared. */
  private readonly folders = new Map<string, string>();

  constructor(options: SessionsOptions) {
    this.options = options;
  }

  async at(place: Place, target: Target): Promise<readonly RunningSession[]> {
    const sessions = await sessionsAt(place);
    const key = machineKey(target);
    if (this.seen.get(key)?.sessions.length !== sessions.length) this.options.changed();
    this.seen.set(key, { home: place.home, sessions });
    for (const card of this.options.cards.all()) {
      const isShell = card.terminal.agent === 'shell' && sameTarget(card.terminal.target, target);
      if (isShell) this.look(card, place, sessions).catch(report);
    }
    return sessions;
  }

  private async look(card: TerminalCard, place: Place, sessions: readonly RunningSession[]): Promise<void> {
    const session = place.tmux && this.ofCard(card, sessions);
    const path = session ? session.prompting && session.path : await place.keeper.promptFolder?.(card.id);
    if (path) await this.follow(card, place, path);
  }

  /** A folder that the person names in their own way, such as by a link to it, keeps that name. */
  private async follow({ id, terminal }: TerminalCard, place: Place, path: string): Promise<void> {
    const shown = terminal.directory || '~';
    const found = `${shown}\n${path}`;
    if (this.folders.get(id) === found) return;
    this.folders.set(id, found);
    const directory = FilePath.fromHome(path, [place.home]);
    if (directory !== shown && (await realFolder(place.machine, shown)) !== path) this.options.moved(id, directory);
  }

  async list(target: Target): Promise<SessionList> {
    const place = await this.options.places.of(target);
    const sessions = await this.at(place, target);
    const listed = sessions.map((session) => this.described(session, this.cardsOf(session, target)));
    return { target, tmux: outlives(place), home: place.home, sessions: listed };
  }

  /** The session that a card shows now. */
  ofCard({ id }: TerminalCard, sessions: readonly RunningSession[]): RunningSession | undefined {
    const { session: adopted } = this.options.launch(id);
    const found = adopted && sessions.find((session) => isAdopted(session, adopted));
    return found ?? sessions.find(({ server, name }) => server === 'ours' && name === id);
  }

  /** What a new card must know to show a session that was listed a moment ago. */
  adoption(target: Target, name: string): Adoption {
    const seen = this.seen.get(machineKey(target));
    const session = seen?.sessions.find((one) => one.name === name);
    if (!session) throw told('refused', 'A sessão %@ não está mais rodando.', name);
    const { server, created, agent, path } = session;
    const ownAgent = agent && !isOutside(session, []) ? agent.agent : 'shell';
    return {
      session: { server, name, created },
      agent: ownAgent,
      directory: FilePath.fromHome(path, [seen!.home]),
      title: this.closedTitle(name) ?? name,
    };
  }

  /** Answers the cards that showed it. */
  async end(target: Target, name: string): Promise<TerminalCard[]> {
    const place = await this.options.places.of(target);
    const session = (await this.at(place, target)).find((one) => one.name === name);
    if (!session) throw told('refused', 'A sessão %@ não está mais rodando.', name);
    const cards = this.cardsOf(session, target);
    if (place.tmux) await endSession(place.machine, place.tmux, session);
    else await place.keeper.end(session.name);
    this.options.changed();
    return cards;
  }

  private cardsOf(session: RunningSession, target: Target): TerminalCard[] {
    const there = [...this.options.cards.all()].filter(({ terminal }) => sameTarget(terminal.target, target));
    return there.filter((card) => this.ofCard(card, [session]) !== undefined);
  }

  private described(session: RunningSession, cards: readonly TerminalCard[]): TmuxSession {
    const { name, command, path, agent, server } = session;
    return {
      name,
      title: cards[0]?.title || this.closedTitle(name),
      command,
      path,
      kestrun: server === 'ours',
      agent: agent?.agent ?? null,
      external: isOutside(session, cards),
      adoptable: cards.length === 0,
      cards: cards.map(({ workspace, id }) => ({ workspace, node: id })),
    };
  }
}

async function sessionsAt({ keeper, machine, tmux }: Place): Promise<readonly RunningSession[]> {
  if (tmux) return runningSessions(machine, tmux);
  const held = await keeper.terminals?.();
  return held ? heldSessions(held) : [];
}

/** Whether its agent was started by hand. Without a card, an agent of the app is told by having no shell behind it. */
function isOutside({ agent, server }: RunningSession, cards: readonly TerminalCard[]): boolean {
  if (!agent) return false;
  if (cards.length > 0) return !cards.some(({ terminal }) => codingAgent(terminal.agent));
  return server === 'theirs' || agent.inShell;
}
