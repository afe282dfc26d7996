// What Maestros learn of the agents that they have recruited: that one has finished or needs the person, and its last words.
// Each of these once. A Maestro hears of it while it waits ("kest team wait"), or by a message when it rests.
//
// A recruit at work for its Maestro is followed here until that one has heard how it ended: alerts stop where the person looks,
// and without a window.
import { setTimeout as pause } from 'node:timers/promises';
import type { ServiceFault } from '../../shared/chat-status.ts';
import { nodeOf } from '../../shared/folders.ts';
import { leaderOf, recruitsOf } from '../../shared/maestro.ts';
import { report } from '../../shared/report.ts';
import type { Workspace } from '../../shared/workspace.ts';
import type { Messages } from '../agents/messages.ts';
import { isFromOthers } from '../chat/from-agent.ts';
import type { Workspaces } from '../workspaces/index.ts';
import type { KeptTasks } from './kept-tasks.ts';

export interface TeamsOptions {
  readonly workspaces: Pick<Workspaces, 'find' | 'workspaceOf'>;
  readonly messages: Pick<Messages, 'doing' | 'isInReach' | 'last' | 'lastTurn' | 'tell'>;
  readonly kept: Pick<KeptTasks, 'read' | 'write'>;
  /** A recruit has not even begun: it asks whether it may trust the folder, or its service refuses it. */
  callPerson(news: News): void;
}

export interface News {
  readonly card: string;
  readonly what:
    | 'has finished'
    | 'was stopped before it had finished'
    | 'could not go on'
    | 'waits for the person'
    | 'was closed'
    | 'does not run'
    | 'has not begun: it may need the person';
  readonly said: string;
  /** Why it could not go on. */
  readonly fault?: ServiceFault;
}

/** What a Maestro knows of a recruit. */
interface Known {
  /** The last messages of its conversation, and since when they stand there. */
  end: string;
  since: number;
  /** When its agent was last seen to run. */
  ran: number;
  /** It has been seen at work since its Maestro heard of it last. */
  worked: boolean;
  /** What its Maestro heard last. */
  told: string;
  /** The person was called to it. */
  called?: true;
}

/** `later`: it waits for news, or comes to rest. */
type Heard = 'told' | 'nothing new' | 'later' | 'deaf';

/** The commands of agents have a limit of their own, mostly two minutes. */
const PATIENCE_MS = 100_000;
const LOOK_MS = 1500;
/** An agent needs a while to start, also when the person has it start anew. */
const START_MS = 60_000;
/** One that has just been answered still looks as if it asked. */
const ANSWERED_MS = 1000;

const FOLLOW_MS = 3000;
/** While nobody works whose end could be told. */
const CALM_MS = 30_000;

export class Teams {
  private readonly options: TeamsOptions;
  private readonly known = new Map<string, Known>();
  /** Maestros that wait for their recruits. */
  private readonly waiting = new Set<string>();
  /** Those that are being told of them, which takes long while the person writes there. */
  private readonly hearing = new Map<string, Promise<Heard>>();
  /** Recruits at work for their Maestros. */
  private readonly followed: Set<string>;
  private timer: NodeJS.Timeout | undefined;

  constructor(options: TeamsOptions) {
    this.options = options;
    this.followed = new Set(options.kept.read().filter((card) => options.workspaces.workspaceOf(card) !== null));
    for (const card of this.followed) this.of(card).called = true; // by the last engine
    if (this.followed.size > 0) this.lookIn(FOLLOW_MS);
  }

  /** An agent has got something to do from another one. */
  follow(card: string): void {
    const workspace = this.options.workspaces.find(this.options.workspaces.workspaceOf(card) ?? '');
    if (!workspace || !leaderOf(workspace, card)) return;
    this.followed.add(card);
    this.keep();
    this.lookIn(FOLLOW_MS);
  }

  /** Resolves when one of them has news; with null when all rest, and with none when they still go on after a while. */
  async wait(maestro: string, cards: readonly string[], signal: AbortSignal): Promise<readonly News[] | null> {
    this.waiting.add(maestro);
    try {
      for (const end = performance.now() + PATIENCE_MS; ; await pause(LOOK_MS, null, { signal })) {
        const looks = await Promise.all(cards.map((card) => this.look(card)));
        signal.throwIfAborted(); // what nobody reads has not been told
        const news = looks.flatMap((look) => (typeof look === 'object' ? this.tell(look) : []));
        const goesOn = looks.some((look) => look === 'works' || look === 'waits');
        if (news.length === 0 && !goesOn) return null;
        if (news.length > 0 || performance.now() >= end) return news;
      }
    } finally {
      this.waiting.delete(maestro);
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
      if ((await this.look(card)) !== 'rests') this.follow(card);
      return (await this.inform(workspace, leader.id)) !== 'deaf';
    }
    const isMaestro = nodeOf(workspace, card)?.terminal?.maestro === true;
    const recruits = isMaestro ? recruitsOf(workspace, card) : [];
    if (recruits.length === 0) return false;
    const heard = await this.inform(workspace, card);
    if (heard === 'told' || heard === 'later') return true;
    const doing = await Promise.all(recruits.map(({ id }) => this.options.messages.doing(id)));
    return doing.some((one) => one === 'working' || one === 'asking');
  }

  /** Tells a Maestro that rests what it has not heard yet. */
  private async inform(workspace: Workspace, maestro: string): Promise<Heard> {
    if (this.waiting.has(maestro)) return 'later';
    const hearing =
      this.hearing.get(maestro) ?? this.tellNews(workspace, maestro).finally(() => this.hearing.delete(maestro));
    this.hearing.set(maestro, hearing);
    return hearing;
  }

  private async tellNews(workspace: Workspace, maestro: string): Promise<Heard> {
    const { messages } = this.options;
    let isOld = false;
    try {
      const doing = await messages.doing(maestro);
      if (doing === null) return 'deaf';
      if (doing === 'working' || doing === 'asking') return 'later';
      const recruits = recruitsOf(workspace, maestro).filter(({ id }) => this.followed.has(id));
      const looks = await Promise.all(recruits.map(({ id }) => this.look(id)));
      const ended = looks.filter((look) => typeof look === 'object').filter(hasEnded);
      const known = ended.map(({ card }) => this.standOf(card));
      for (const [index, news] of ended.entries()) {
        const { title } = nodeOf(workspace, news.card)!;
        const mustBeNew = (): void => {
          isOld = this.standOf(news.card) !== known[index];
          if (isOld) throw new Error('this is no news any more');
        };
        await messages.tell(maestro, title, messageOf(news), new AbortController().signal, mustBeNew);
        this.tell(news);
      }
      return ended.length > 0 ? 'told' : 'nothing new';
    } catch {
      return isOld ? 'later' : 'deaf'; // deaf: its agent takes no messages from others, or not now
    }
  }

  /** Changes when the Maestro hears of it by waiting, or the recruit goes on: it may, while the person writes to the Maestro. */
  private standOf(card: string): string {
    const { end, told, worked } = this.of(card);
    return JSON.stringify([end, told, worked]);
  }

  private tell(news: News): News {
    const known = this.of(news.card);
    Object.assign(known, { worked: false, told: stateOf(news.what, known) });
    if (hasEnded(news) && this.followed.delete(news.card)) this.keep();
    return news;
  }

  private keep(): void {
    this.options.kept.write([...this.followed]);
  }

  private lookIn(milliseconds: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.lookAround().catch(report), milliseconds).unref();
  }

  /** Has the Maestros hear how those have ended that are followed. */
  private async lookAround(): Promise<void> {
    const { callPerson, workspaces } = this.options;
    const teams = new Map<string, Workspace>();
    let isAnyAtWork = false;
    for (const card of this.followed) {
      const workspace = workspaces.find(workspaces.workspaceOf(card) ?? '');
      const leader = workspace && leaderOf(workspace, card);
      if (!leader) continue; // the person may take back what parted them
      const look = await this.look(card).catch(() => 'waits' as const); // its server has just been lost
      if (look === 'works') isAnyAtWork = true;
      if (typeof look !== 'object') continue;
      if (hasEnded(look)) teams.set(leader.id, workspace);
      const known = this.of(card);
      const needsPerson = look.fault || look.what === 'has not begun: it may need the person';
      if (!needsPerson || known.worked || known.called) continue;
      known.called = true;
      callPerson(look);
    }
    // not only when all have heard: that takes long while the person writes there
    if (this.followed.size > 0) this.lookIn(isAnyAtWork ? FOLLOW_MS : CALM_MS);
    const heard = await Promise.all([...teams].map(([maestro, workspace]) => this.inform(workspace, maestro)));
    if (heard.includes('later')) this.lookIn(FOLLOW_MS);
  }

  private of(card: string): Known {
    const now = performance.now();
    const known = this.known.get(card) ?? { end: '', since: now, ran: now, worked: false, told: '' };
    this.known.set(card, known);
    return known;
  }

  /** `waits`: for the person's answer, or for its server to be in reach. `rests`: its Maestro knows how it has ended. */
  private async look(card: string): Promise<News | 'works' | 'waits' | 'rests'> {
    const { messages, workspaces } = this.options;
    const known = this.of(card);
    if (workspaces.workspaceOf(card) === null) return { card, what: 'was closed', said: '' };
    if (!messages.isInReach(card)) {
      known.ran = performance.now(); // for all that is known
      return 'waits';
    }
    const doing = await messages.doing(card);
    if (doing !== null) known.ran = performance.now();
    if (doing === 'working') {
      known.worked = true;
      return 'works';
    }
    const last = await messages.last(card);
    const turn = doing === null || doing === 'asking' ? null : await messages.lastTurn(card);
    const fault = turn?.fault ?? undefined;
    const end = last.at(-1);
    const said = fault ? turn!.text : end && !end.mine ? end.text : '';
    const conversation = JSON.stringify(last); // it may answer the same once more
    if (end && conversation !== known.end) Object.assign(known, { end: conversation, since: performance.now() });
    const hasJust = (time: number): boolean => performance.now() - time < START_MS;
    const news = (what: News['what']): News | 'rests' =>
      known.told === stateOf(what, known) && !known.worked ? 'rests' : { card, what, said, ...(fault && { fault }) };
    if (doing === 'asking') {
      const isAnswered = performance.now() - known.since < ANSWERED_MS;
      const asks = news('waits for the person');
      return isAnswered || asks === 'rests' ? 'waits' : asks;
    }
    if (doing === null) return hasJust(known.ran) ? 'works' : news('does not run');
    if (fault) return news('could not go on');
    if (known.worked || said) {
      return news(turn?.state === 'aborted' ? 'was stopped before it had finished' : 'has finished');
    }
    return hasJust(known.since) ? 'works' : news('has not begun: it may need the person');
  }
}

/** It does nothing more for its Maestro by itself, nor when the person has answered it. */
const hasEnded = ({ what }: News): boolean => what === 'has finished' || what === 'does not run';

const messageOf = ({ what, said }: News): string =>
  what === 'does not run' ? `(this agent does not run any more)\n\n${said}`.trim() : said || 'I have finished.';

const stateOf = (what: News['what'], { end }: Known): string => `${what} ${end}`;
