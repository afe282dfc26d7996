// Which cards wait for the person and which ones work. It follows what each agent does from one look to the next, and
// tells the window whenever something has changed.
import type { AttentionItem, Work, WorkStatus } from '../../shared/attention.ts';
import { report } from '../../shared/report.ts';
import { machineKey, type Target } from '../../shared/target.ts';
import type { Node } from '../../shared/workspace.ts';
import type { AgentInCard } from '../agents/running-agents.ts';
import type { Events } from '../method.ts';
import type { TerminalCard, TerminalCards } from '../sessions/terminal-cards.ts';
import { StateEvent } from '../state-event.ts';
import type { ViewState } from '../workspaces/view-state.ts';
import type { Judge } from './judge.ts';
import type { Alert, KeptAlerts, KeptSign } from './kept-alerts.ts';
import type { Reach } from './reach.ts';
import type { AgentSigns, Ending, Sign } from './signs.ts';
import { stepBetween } from './step.ts';

export interface AlertSettings {
  readonly enabled: boolean;
  readonly asking: boolean;
  readonly done: boolean;
  /** Also watches cards that have not been opened. */
  readonly background: boolean;
  /** "agent": an agent reads whether one that has stopped with a command behind it waits for the person. */
  readonly judge: 'agent' | 'rules';
}

export interface AttentionOptions {
  readonly signs: Pick<AgentSigns, 'read' | 'ending' | 'forget'>;
  readonly reach: Pick<Reach, 'keep'>;
  readonly cards: Pick<TerminalCards, 'get'>;
  readonly events: Events;
  readonly kept: Pick<KeptAlerts, 'read' | 'write' | 'settings'>;
  readonly judge: Judge;
  node(workspace: string, card: string): Node | undefined;
  screen(): ViewState | null;
  /** Since this program started. */
  wasOpened(card: string): boolean;
  /** Of a machine that is out of reach nothing is known. */
  isConnected(target: Target): boolean;
}

/** An agent, wherever it runs. */
interface Watched {
  readonly card: Pick<TerminalCard, 'id' | 'terminal'>;
  /** It tells by itself what it does; the others are looked at. */
  readonly tells: boolean;
  /** Of one that is looked at. */
  readonly pid?: number | undefined;
  ending(): Promise<Ending | null>;
  /** What it does now, as far as it tells. */
  readonly work?: WorkStatus;
}

interface Followed {
  readonly agent: Watched;
  readonly sign: Sign;
  /** Since when it has been doing this. */
  readonly since: string;
}

/** An alert that is about to be raised. */
interface Coming {
  readonly timer: NodeJS.Timeout | undefined;
  /** Nothing is waited for any more: it holds also when the agent ends now. */
  readonly hasStopped: boolean;
}

/** What an agent wants to do, and only the person may allow. */
interface Wish {
  readonly card: string;
  readonly text: string;
  /** Raised once, when the person is elsewhere; null when they have come. */
  alert?: Alert | null;
}

/** Its subagents go on after its turn. They wake it when they have finished. */
const hasHelpers = ({ agent, sign }: Pick<Followed, 'agent' | 'sign'>): boolean =>
  sign.doing === 'behind' && (agent.work?.kind === 'agents' || agent.work?.kind === 'workflow');

const KEPT_LINES = 40;
/** Longer than the next look at a terminal takes: an answer given just before the person left is noticed by then. */
const LEFT_MS = 5000;

export class Attention {
  /** Whether somebody else than the person goes on with what the card's agent has finished. */
  goesOn: (card: string) => Promise<boolean> = () => Promise.resolve(false);
  settings: AlertSettings;
  private readonly options: AttentionOptions;
  private readonly followed = new Map<string, Followed>();
  private readonly alerts = new Map<string, Alert>();
  /** What agents did when this program last ended, until they are seen again. */
  private readonly before = new Map<string, KeptSign>();
  /** By card. */
  private readonly coming = new Map<string, Coming>();
  /** They wait for an answer that only the window asks for. */
  private readonly wishes = new Set<Wish>();
  /** Cards whose question the person has seen: it still waits when they leave without an answer. */
  private readonly unanswered = new Set<string>();
  private readonly notes = new Map<string, string[]>();
  private readonly told: Record<'alerts' | 'work' | 'badge', StateEvent>;

  constructor(options: AttentionOptions) {
    const { events, kept } = options;
    this.options = options;
    this.settings = kept.settings ?? { enabled: true, asking: true, done: true, background: true, judge: 'agent' };
    this.told = {
      alerts: new StateEvent(events, 'attention.changed'),
      work: new StateEvent(events, 'work.changed'),
      badge: new StateEvent(events, 'effect'),
    };
    for (const { card, alert, sign } of kept.read()) {
      if (alert) this.alerts.set(card, alert);
      if (sign) this.before.set(card, sign);
    }
  }

  get items(): AttentionItem[] {
    const called = [...this.wishes].flatMap(({ card, alert }) => (alert ? [[card, alert] as const] : []));
    return [...new Map([...this.alerts, ...called])].flatMap(([node, alert]) => {
      const card = this.options.cards.get(node);
      return card ? [{ node, workspace: card.workspace, ...alert }] : [];
    });
  }

  /** Whether an agent may change what it does without anybody touching its card. */
  get isBusy(): boolean {
    const isActive = ({ sign }: Followed): boolean => sign.doing === 'working' || sign.doing === 'behind';
    const active = [...this.followed].flatMap(([card, one]) => (isActive(one) ? card : []));
    return [...this.coming.keys(), ...active].some((card) => this.options.cards.get(card));
  }

  /** Runs before the machines are looked at. */
  prepare(): void {
    if (this.settings.enabled && this.settings.background) this.options.reach.keep();
  }

  /** `all`: the agents that run in the cards of a machine now. */
  async follow(target: Target, all: readonly AgentInCard[]): Promise<void> {
    const agents = all.filter(({ card }) => this.settings.background || this.options.wasOpened(card.id));
    const signs = await this.options.signs.read(agents);
    const running = new Map(agents.map((agent) => [agent.card.id, agent]));
    for (const [card, { agent }] of this.followed) {
      const isHere = machineKey(agent.card.terminal.target) === machineKey(target);
      if (isHere && !agent.tells && !running.has(card)) this.left(card);
    }
    for (const [card, agent] of running) {
      if (this.followed.get(card)?.agent.tells) continue; // it is about to leave the terminal
      const ending = (): Promise<Ending | null> => this.options.signs.ending(agent);
      const [pid] = agent.running.pids;
      this.see({ card: agent.card, tells: false, pid, ending }, signs.get(card)!);
    }
    this.tell();
  }

  /** An agent that speaks with this program tells what it does. */
  followChat(card: TerminalCard, sign: Sign, ending: () => Ending | null, work: WorkStatus): void {
    this.see({ card, tells: true, work, ending: () => Promise.resolve(ending()) }, sign);
    this.tell();
  }

  /** Such an agent has ended. Its card may be gone. */
  leaveChat(card: string): void {
    if (this.followed.get(card)?.agent.tells) this.left(card);
    this.tell();
  }

  /** What was wanted of the card's agent has not reached it. */
  missed(card: string, reason: string, text: string): void {
    if (!this.isSeen(card)) this.show(card, { kind: 'asking', reason, text, since: new Date().toISOString() });
  }

  /**
   * Calls the person to their window, which asks them something for the card's agent, also when they leave without an answer.
   * Answers what to call afterwards.
   */
  request(card: string, text: string): () => void {
    const wish: Wish = { card, text };
    this.wishes.add(wish);
    this.call(wish);
    return () => {
      this.wishes.delete(wish);
      this.tell();
    };
  }

  /** The person uses the card. */
  clear(card: string): void {
    for (const wish of this.wishes) if (wish.card === card && wish.alert) wish.alert = null;
    this.silence(card);
    this.tell();
  }

  /** The person looks at something else. */
  looked(): void {
    for (const wish of this.wishes) this.call(wish);
    for (const [card, { agent, sign }] of this.followed) {
      if (sign.doing !== 'asking') continue;
      if (this.isSeen(card)) this.unanswered.add(card);
      else if (this.unanswered.delete(card) && !this.alerts.has(card))
        this.announce(agent, 'asking', agent.tells ? 0 : LEFT_MS);
    }
  }

  set(settings: AlertSettings): void {
    this.settings = this.options.kept.settings = settings;
    for (const [card, { kind }] of this.alerts) if (!this.allows(kind)) this.alerts.delete(card);
    this.tell();
  }

  tell(): void {
    const { items } = this;
    this.told.alerts.tell({ items });
    this.told.work.tell(this.work());
    this.told.badge.tell({ kind: 'badge', count: items.length });
    this.keep();
  }

  /** A client that has just come knows nothing yet. */
  greet(): void {
    for (const event of Object.values(this.told)) event.forget();
    this.tell();
  }

  /** What was seen of the card's agent, for whoever wonders about an alert. */
  diagnostic(card: string): string {
    const sign = this.followed.get(card)?.sign;
    const now = { settings: this.settings, sign, alert: this.alerts.get(card), comes: this.coming.has(card) };
    return [...(this.notes.get(card) ?? []), JSON.stringify(now)].join('\n');
  }

  dispose(): void {
    for (const { timer } of this.coming.values()) clearTimeout(timer);
  }

  private see(agent: Watched, sign: Sign): void {
    const card = agent.card.id;
    const last = this.followed.get(card);
    if (last && last.agent.pid !== agent.pid) this.left(card); // another one has begun in its place
    const before = this.followed.get(card);
    const step = stepBetween(before?.sign ?? this.takeBefore(agent), sign);
    const since = before?.sign.doing === sign.doing ? before.since : new Date().toISOString();
    this.followed.set(card, { agent, sign, since });
    if (!step) return;
    this.note(card, `${sign.doing} ${JSON.stringify(step)}`);
    this.drop(card);
    if (step.kind === 'ask') this.announce(agent, 'asking', 0);
    if (step.kind === 'end') this.announce(agent, 'done', hasHelpers({ agent, sign }) ? null : step.after);
    if (step.kind === 'end' && sign.doing === 'behind') void this.consult(agent).catch(report);
  }

  /** What it did when this program last ended. The computer may have been off since, and another one began in its place. */
  private takeBefore({ card, pid }: Watched): Sign | undefined {
    const before = this.before.get(card.id);
    this.before.delete(card.id);
    return before?.pid === undefined || before.pid === pid ? before : undefined;
  }

  /** The agent has ended. What it asked is void, but that it had stopped before still holds. */
  private left(card: string): void {
    const wasAsking = this.followed.get(card)?.sign.doing === 'asking';
    this.followed.delete(card);
    this.options.signs.forget(card);
    const coming = this.coming.get(card);
    if (wasAsking || (coming && !coming.hasStopped)) this.drop(card);
  }

  private drop(card: string): void {
    this.unanswered.delete(card);
    this.silence(card);
  }

  private silence(card: string): void {
    clearTimeout(this.coming.get(card)?.timer);
    this.coming.delete(card);
    this.alerts.delete(card);
  }

  /** `after`: null when time alone does not raise it. */
  private announce(agent: Watched, kind: Alert['kind'], after: number | null): void {
    const raise = (): void => void this.raise(agent, kind, coming).catch(report);
    const timer = after === null ? undefined : setTimeout(raise, after).unref();
    const coming: Coming = { timer, hasStopped: kind === 'done' && after === 0 };
    this.coming.set(agent.card.id, coming);
  }

  /** Whom an agent with a command behind it waits for. Without an answer the rules hold: it alerts after its time. */
  private async consult(agent: Watched): Promise<void> {
    const { id: card } = agent.card;
    const coming = this.coming.get(card);
    if (!coming || this.settings.judge === 'rules' || !this.allows('done') || this.isSeen(card)) return;
    const { message, text = '' } = (await agent.ending()) ?? {};
    const waits = message || text ? await this.options.judge(message || text) : null;
    if (waits === null || this.coming.get(card) !== coming) return;
    this.note(card, waits ? 'waits for the person' : 'waits for its command');
    clearTimeout(coming.timer);
    if (waits) await this.raise(agent, 'done', coming);
    else this.coming.delete(card); // that command's end is the next step
  }

  private async raise(agent: Watched, kind: Alert['kind'], coming: object): Promise<void> {
    const { id: card } = agent.card;
    if (this.isSeen(card)) {
      this.coming.delete(card);
      if (kind === 'asking') this.unanswered.add(card);
      return this.note(card, 'seen');
    }
    const ending = await agent.ending().catch((error: unknown) => {
      report(error); // its machine is out of reach: what the agent said is not known, but it has stopped
      return { reason: 'Terminou', text: '' };
    });
    const isTakenUp = kind === 'done' && ending?.reason === 'Terminou' && (await this.goesOn(card));
    if (this.coming.get(card) !== coming) return; // the person was faster, or the agent goes on
    this.coming.delete(card);
    if (isTakenUp) return this.note(card, 'taken up');
    const sign = this.followed.get(card)?.sign;
    const reason = kind === 'asking' ? (sign?.reason ?? '') : ending?.reason;
    if (reason === undefined) return this.note(card, 'broken off');
    // an agent that could not go on needs the person like one that asks
    const alert: Alert = {
      kind: reason === 'Terminou' ? 'done' : 'asking',
      reason,
      text: ending?.text ?? '',
      since: new Date().toISOString(),
    };
    this.show(card, alert);
  }

  private show(card: string, alert: Alert): void {
    if (!this.allows(alert.kind)) return;
    this.alerts.set(card, alert);
    this.tell(); // the window shows notices only of cards that it knows to wait
    this.notify(card, alert);
  }

  private call(wish: Wish): void {
    if (wish.alert !== undefined || this.options.screen()?.frontmost === true || !this.allows('asking')) return;
    const { card, text } = wish;
    wish.alert = { kind: 'asking', reason: 'Pediu permissão', text, since: new Date().toISOString() };
    this.tell();
    this.notify(card, wish.alert);
  }

  private notify(node: string, { reason, text }: Alert): void {
    const { cards, events } = this.options;
    const card = cards.get(node);
    if (!card) return;
    const body = text ? `${reason}: ${text}` : reason;
    events.send('effect', { kind: 'notify', title: card.title, body, node, workspace: card.workspace });
    events.send('effect', { kind: 'sound' });
  }

  private allows(kind: Alert['kind']): boolean {
    return this.settings.enabled && this.settings[kind];
  }

  /** A card that the person is looking at does not alert. */
  private isSeen(card: string): boolean {
    const screen = this.options.screen();
    return (
      screen?.frontmost === true && [screen.lifted, screen.standard, screen.selection].some((ids) => ids.includes(card))
    );
  }

  private work(): Work {
    const { cards, node, isConnected } = this.options;
    const begun = [...this.followed].flatMap(([id, followed]) => {
      const card = cards.get(id);
      const isAtWork = followed.sign.doing === 'working' || hasHelpers(followed);
      return card && (isAtWork || followed.sign.doing === 'asking') && isConnected(card.terminal.target)
        ? [{ ...card, isAtWork, since: followed.since, work: followed.agent.work }]
        : [];
    });
    const working = begun.filter(({ isAtWork }) => isAtWork);
    const groups = working.flatMap(({ workspace, id }) => node(workspace, id)?.group ?? []);
    return {
      cards: working.map(({ id }) => id),
      groups: [...new Set(groups)],
      workspaces: [...new Set(working.map(({ workspace }) => workspace))],
      asking: begun.flatMap(({ id, isAtWork }) => (isAtWork ? [] : id)),
      since: Object.fromEntries(working.map(({ id, since }) => [id, since])),
      status: Object.fromEntries(begun.flatMap(({ id, work }) => (work ? [[id, work]] : []))),
    };
  }

  /** Who asks is found again by its question. */
  private keep(): void {
    const { cards, kept } = this.options;
    const seen = [...this.followed].map(([card, { agent, sign }]) => [card, { ...sign, pid: agent.pid }] as const);
    const signs = new Map<string, KeptSign>([...this.before, ...seen]);
    const known = [...new Set([...this.alerts.keys(), ...signs.keys()])].filter((card) => cards.get(card));
    kept.write(
      known.flatMap((card) => {
        const alert = this.alerts.get(card);
        const sign = signs.get(card);
        const stopped = alert && sign?.doing !== 'asking' ? alert : null;
        const atWork = sign?.doing === 'working' || sign?.doing === 'behind' ? sign : null;
        return stopped || atWork ? [{ card, alert: stopped, sign: atWork }] : [];
      }),
    );
  }

  private note(card: string, text: string): void {
    const notes = this.notes.get(card) ?? [];
    this.notes.set(card, [...notes, `${new Date().toISOString()} ${text}`].slice(-KEPT_LINES));
  }
}
