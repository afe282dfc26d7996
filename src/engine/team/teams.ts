// What Maestros learn of the agents that they have recruited: that one has finished or needs the person, and its last words.
// Each of these once. A Maestro hears of it while it waits ("kest team wait"), or by a message when it rests.
import { setTimeout as pause } from 'node:timers/promises';
import { nodeOf } from '../../shared/folders.ts';
import { leaderOf, recruitsOf } from '../../shared/maestro.ts';
import type { Workspace } from '../../shared/workspace.ts';
import type { Messages } from '../agents/messages.ts';
import { isFromOthers } from '../chat/from-agent.ts';
import type { Workspaces } from '../workspaces/index.ts';

export interface TeamsOptions {
  readonly workspaces: Pick<Workspaces, 'find' | 'workspaceOf'>;
  readonly messages: Pick<Messages, 'doing' | 'last' | 'tell'>;
}

export interface News {
  readonly card: string;
  readonly what:
    'has finished' | 'waits for the person' | 'was closed' | 'does not run' | 'has not begun: it may need the person';
  readonly said: string;
}

/** What a Maestro knows of a recruit. */
interface Known {
  /** The last messages of its conversation, and since when they stand there. */
  end: string;
  since: number;
  /** It has been seen at work since its Maestro heard of it last. */
  worked: boolean;
  /** What its Maestro heard last. */
  told: string;
}

/** The commands of agents have a limit of their own, mostly two minutes. */
const PATIENCE_MS = 100_000;
const LOOK_MS = 1500;
/** An agent needs a while to start. */
const START_MS = 60_000;
/** One that has just been answered still looks as if it asked. */
const ANSWERED_MS = 1000;

export class Teams {
  private readonly options: TeamsOptions;
  private readonly known = new Map<string, Known>();
  /** Maestros that wait for their recruits, or are being told of them. */
  private readonly hearing = new Set<string>();

  constructor(options: TeamsOptions) {
    this.options = options;
  }

  /** Resolves when one of them has news; with none when all rest, or still work or wait for the person after a while. */
  async wait(maestro: string, cards: readonly string[], signal: AbortSignal): Promise<readonly News[]> {
    this.hearing.add(maestro);
    try {
      for (const end = performance.now() + PATIENCE_MS; ; await pause(LOOK_MS, null, { signal })) {
        const looks = await Promise.all(cards.map((card) => this.look(card)));
        signal.throwIfAborted(); // what nobody reads has not been told
        const news = looks.flatMap((look) => (typeof look === 'object' ? this.tell(look) : []));
        if (news.length > 0 || !looks.includes('busy') || performance.now() >= end) return news;
      }
    } finally {
      this.hearing.delete(maestro);
    }
  }

  /** Whether somebody else than the person goes on with what this agent has finished. */
  async goesOn(card: string): Promise<boolean> {
    const workspace = this.options.workspaces.find(this.options.workspaces.workspaceOf(card) ?? '');
    if (!workspace) return false;
    const leader = leaderOf(workspace, card);
    if (leader) {
      const last = await this.options.messages.last(card);
      const asked = last.findLast(({ mine }) => mine);
      if (asked && !isFromOthers(asked.text)) return false; // by the person themselves
      const known = this.of(card);
      if (last.length === 0 && !known.told) known.worked = true; // its conversation, which nobody can read, does not show it
      return (await this.inform(workspace, leader.id)) !== 'deaf';
    }
    const isMaestro = nodeOf(workspace, card)?.terminal?.maestro === true;
    const recruits = isMaestro ? recruitsOf(workspace, card) : [];
    if (recruits.length === 0) return false;
    if ((await this.inform(workspace, card)) === 'told') return true;
    const doing = await Promise.all(recruits.map(({ id }) => this.options.messages.doing(id)));
    return doing.some((one) => one === 'working' || one === 'asking');
  }

  /** Tells a Maestro that rests what it has not heard yet. `later`: it waits for news, or comes to rest. */
  private async inform(workspace: Workspace, maestro: string): Promise<'told' | 'nothing new' | 'later' | 'deaf'> {
    const { messages } = this.options;
    if (this.hearing.has(maestro)) return 'later';
    this.hearing.add(maestro);
    try {
      const doing = await messages.doing(maestro);
      if (doing === null) return 'deaf';
      if (doing === 'working' || doing === 'asking') return 'later';
      const looks = await Promise.all(recruitsOf(workspace, maestro).map(({ id }) => this.look(id)));
      const finished = looks.filter((look) => typeof look === 'object').filter(({ what }) => what === 'has finished');
      for (const news of finished) {
        const { title } = nodeOf(workspace, news.card)!;
        await messages.tell(maestro, title, news.said || 'I have finished.', new AbortController().signal);
        this.tell(news);
      }
      return finished.length > 0 ? 'told' : 'nothing new';
    } catch {
      return 'deaf'; // its agent takes no messages from others, or not now
    } finally {
      this.hearing.delete(maestro);
    }
  }

  private tell(news: News): News {
    const known = this.of(news.card);
    Object.assign(known, { worked: false, told: stateOf(news.what, known) });
    return news;
  }

  private of(card: string): Known {
    const known = this.known.get(card) ?? { end: '', since: performance.now(), worked: false, told: '' };
    this.known.set(card, known);
    return known;
  }

  /** `busy`: it works, or will once the person has answered it. `rests`: its Maestro knows how it has ended. */
  private async look(card: string): Promise<News | 'busy' | 'rests'> {
    const { messages, workspaces } = this.options;
    const known = this.of(card);
    if (workspaces.workspaceOf(card) === null) return { card, what: 'was closed', said: '' };
    const doing = await messages.doing(card);
    if (doing === 'working') {
      known.worked = true;
      return 'busy';
    }
    const last = await messages.last(card);
    const end = last.at(-1);
    const said = end && !end.mine ? end.text : '';
    const conversation = JSON.stringify(last); // it may answer the same once more
    if (end && conversation !== known.end) Object.assign(known, { end: conversation, since: performance.now() });
    const isStarting = performance.now() - known.since < START_MS;
    const news = (what: News['what']): News | 'rests' =>
      known.told === stateOf(what, known) && !known.worked ? 'rests' : { card, what, said };
    if (doing === 'asking') {
      const isAnswered = performance.now() - known.since < ANSWERED_MS;
      const asks = news('waits for the person');
      return isAnswered || asks === 'rests' ? 'busy' : asks;
    }
    if (doing === null) return isStarting ? 'busy' : news('does not run');
    if (known.worked || said) return news('has finished');
    return isStarting ? 'busy' : news('has not begun: it may need the person');
  }
}

const stateOf = (what: News['what'], { end }: Known): string => `${what} ${end}`;
