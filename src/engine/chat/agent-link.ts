// The hold that a card's chat has on its agent:
//
//   off ── open ──▶ connecting (its machine) ──▶ starting ──▶ live ── ended ──▶ off
//
// One agent at a time: the next one starts when the one before has ended, since both would write in the same conversation.
import { setTimeout as pause } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { ChatConnection } from '../../shared/chat.ts';
import { reasonOf } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import { say, type Said } from '../../shared/said.ts';
import { EngineError, told } from '../method.ts';
import type { Place } from '../terminals/places.ts';
import { AgentError, type ChatDriver, type DriverEvents } from './driver.ts';
import type { Hold } from './surroundings.ts';

export interface LinkHost {
  agentName(): string;
  /** The card shows its chat: only then may the agent be taken out of its terminal. */
  isWanted(): boolean;
  place(retry: boolean): Promise<Place>;
  /** Takes the conversation over from the card's terminal. Answers false when it is no longer to. */
  prepare(held: (why: Hold) => void, isCurrent: () => boolean): Promise<boolean>;
  open(place: Place, events: DriverEvents): Promise<ChatDriver>;
  /** The conversation so far is read while the agent starts. Never fails. */
  read(isCurrent: () => boolean): Promise<void>;
  connected(connection: ChatConnection): void;
  /** It takes messages now. */
  live(): void;
  turnBegan(): void;
  turnEnded: DriverEvents['turnEnded'];
  /** By itself, or lost with its server. */
  exited(code: number, isLost: boolean): void;
}

/** The code of an ssh whose connection has broken. */
const BROKEN = 255;
const LONGEST_WAIT_MS = 15_000;

const SERVER_LOST = say('A conexão com o servidor caiu. Conectando de novo…');

export class AgentLink {
  connection: ChatConnection = { state: 'connecting' };
  driver: ChatDriver | null = null;
  private readonly host: LinkHost;
  /** The attempt that counts; what comes of an older one is let go. */
  private attempt = 0;
  isOpening = false;
  private lastEnd: Promise<void> = Promise.resolve();
  private broken = 0;

  constructor(host: LinkHost) {
    this.host = host;
  }

  get isLive(): boolean {
    return this.connection.state === 'live' && this.driver !== null;
  }

  open(retry = false): void {
    if (this.driver || this.isOpening || !this.host.isWanted()) return;
    this.isOpening = true;
    const attempt = ++this.attempt;
    const isCurrent = (): boolean => attempt === this.attempt;
    this.run(isCurrent, retry)
      .catch((error: unknown) => isCurrent() && this.failed(error))
      .finally(() => {
        if (isCurrent()) this.isOpening = false;
      });
  }

  /** Resolves when no agent of the card runs any more. */
  close(): Promise<void> {
    this.attempt++;
    this.isOpening = false;
    const { driver } = this;
    this.driver = null;
    if (driver) this.lastEnd = driver.end();
    this.tell({ state: 'connecting' }); // a page that comes again must not take the agent for one that is there
    return this.lastEnd;
  }

  /** After `close`, until somebody opens it again. */
  rest(why: Said): void {
    this.tell({ state: 'offline', message: why });
  }

  reopen(): void {
    void this.close();
    this.broken = 0;
    this.open(true);
  }

  private async run(isCurrent: () => boolean, retry: boolean): Promise<void> {
    if (this.broken === 0) this.tell({ state: 'connecting' }); // else the page says why, until it is over
    await this.lastEnd;
    const place = await this.host.place(retry);
    const held = (why: Hold): void => this.tell({ state: 'starting', held: why });
    if (!isCurrent() || !(await this.host.prepare(held, isCurrent)) || !isCurrent()) return;
    this.tell({ state: 'starting' });
    const read = this.host.read(isCurrent);
    let errors = '';
    const driver = await this.host.open(place, {
      turnBegan: () => isCurrent() && this.host.turnBegan(),
      turnEnded: (how) => isCurrent() && this.host.turnEnded(how),
      conversation: () => {},
      kept: () => isCurrent() && this.tell({ state: 'starting', held: 'kept' }),
      exited: (code, said) => {
        errors = said;
        if (isCurrent() && this.isLive) this.ended(code, code === BROKEN && place.machine.connected !== undefined);
      },
    });
    driver.ready.catch(() => {}); // told below, if somebody still waits for it
    if (!isCurrent()) {
      this.lastEnd = driver.end();
      return;
    }
    this.driver = driver;
    await driver.ready.catch((error: unknown) => {
      throw this.whyNot(errors, error);
    });
    await read;
    if (!isCurrent()) return;
    this.broken = 0;
    this.tell({ state: 'live' });
    this.host.live();
  }

  private whyNot(printed: string, error: unknown): EngineError {
    const name = this.host.agentName();
    const line = printed.split('\n').findLast((text) => text.trim() !== '') ?? '';
    if (/not found|ENOENT|command not/i.test(line))
      return told('failed', 'O %@ não foi encontrado nesta máquina.', name);
    const reason = line.trim() || (error instanceof AgentError && reasonOf(error));
    return reason ? told('failed', 'O %@ não abriu: %@', name, reason) : told('failed', 'O %@ não abriu.', name);
  }

  private failed(error: unknown): void {
    const { driver } = this;
    this.driver = null;
    if (driver) this.lastEnd = driver.end();
    if (!(error instanceof EngineError)) report(error);
    const code = error instanceof EngineError ? error.code : 'refused';
    const isAway = code === 'unreachable' || code === 'timeout' || (this.broken > 0 && code !== 'refused');
    if (isAway) this.again(reasonOf(error));
    else this.tell({ state: 'offline', message: reasonOf(error) });
  }

  private ended(code: number, isLost: boolean): void {
    this.driver = null;
    this.attempt++;
    this.host.exited(code, isLost);
    if (isLost) this.again(SERVER_LOST);
  }

  /** Its server is away, not the agent. */
  private again(why: Said): void {
    const wait = Math.min(1000 * 2 ** this.broken++, LONGEST_WAIT_MS);
    const { attempt } = this;
    this.tell({ state: 'connecting', message: why });
    void pause(wait, null, { ref: false }).then(() => {
      if (this.attempt !== attempt) return;
      this.isOpening = false;
      this.open(true);
    });
  }

  private tell(connection: ChatConnection): void {
    if (isDeepStrictEqual(connection, this.connection)) return;
    this.connection = connection;
    this.host.connected(connection);
  }
}
