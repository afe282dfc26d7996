// A terminal card's channel to the engine, from asking for it to losing it:
//
//   idle, lost, error ── attach ──▶ attaching ── port ──▶ live ── exit ──▶ exited
//                                       │                   └── link lost ──▶ lost
//                                       └── refused ──▶ error (and perhaps another attempt)
//
// `state` tells how the channel stands, `phase` what the card shows of it. Answers, timers and port messages come late:
// each first checks that the card still waits for it.

import type { HostKey } from '../../shared/answers.ts';
import type { Disposer } from '../../shared/disposers.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { attachTerminal, type AttachOutcome } from '../base/native.ts';
import { listen } from '../ui/element.ts';
import type { TerminalPhase } from './phase.ts';
import { channels, slotFree, takeSlot } from './slots.ts';

/** A session that prints nothing counts as open after this time. */
const OPENING_MS = 6000;

export type ChannelState = 'idle' | 'attaching' | 'live' | 'exited' | 'lost' | 'error';

const isComing = ({ kind }: TerminalPhase): boolean => kind === 'connecting' || kind === 'engine';

export interface TerminalSize {
  readonly cols: number;
  readonly rows: number;
}

/** What a channel needs of its card. */
export interface ChannelHost {
  readonly workspace: string;
  readonly node: string;
  target(): Target;
  /** False until the emulator can measure itself, and while the card shows something else. */
  canAttach(): boolean;
  /** The card's workspace is on the screen. */
  onScreen(): boolean;
  size(): TerminalSize;
  /** The lines in view. */
  shown(): string;
  beforeCursor(): string;
  phaseChanged(): void;
  attached(): void;
  output(bytes: Uint8Array): void;
  /** The channel is gone; output that waits is worth nothing any more. */
  dropOutput(): void;
  /** A session that was shown before will draw its whole screen again. */
  restart(): void;
}

/** The host keys that wait for the person, and the question about them; filled by the window's controller. */
export const terminalHooks: {
  pendingKey?: (alias: string) => HostKey | null | undefined;
  trustKey?: (key: HostKey) => Promise<boolean>;
  /** Whether anything comes back from the server now. */
  answers?: (alias: string) => Promise<boolean>;
} = {};

export interface AttachOptions {
  /** The engine first drops its connection to a server that stopped answering. */
  readonly retry?: boolean;
  /** Takes the slot of the terminal that was focused longest ago. */
  readonly force?: boolean;
}

/** After so long a pause nobody expects any more what they typed before it. */
export const EARLY_MS = 10_000;

/** Who has rested for so long has looked at the screen, and knows what is there. */
const REST_MS = 2000;

/** So many bytes travel together: any answer shows that they have arrived, and they never arrive in part. */
const AT_ONCE = 1000;

const PASTE_BEGIN = '\x1b[200~';
const PASTE_END = '\x1b[201~';
/** A program that has heard only the beginning of a paste takes all that follows for more of it. This ends the paste, and is
 *  nothing to others. */
const EMPTY_PASTE = PASTE_BEGIN + PASTE_END;
/** To a shell its beginning is text, when the paste before it was still open. */
const AS_TEXT = '^[[200~';

/** A program begins to ask where pastes begin and end. The last lines of an older session may have asked too, and end it. */
function asksForPastes(bytes: Uint8Array): boolean {
  const text = new TextDecoder().decode(bytes);
  return text.lastIndexOf('2004h') > text.lastIndexOf('2004l');
}

/** It can break off in its middle. */
const isLongPaste = (bytes: Uint8Array): boolean =>
  bytes.length > AT_ONCE && new TextDecoder().decode(bytes.subarray(-PASTE_END.length)) === PASTE_END;

/** 1, 2, 4, 8, then always 15 seconds. */
const reconnectDelay = (attempt: number): number => Math.min(15, 2 ** (attempt - 1)) * 1000;

export class TerminalChannel {
  state: ChannelState = 'idle';
  phase: TerminalPhase = { kind: 'connecting' };
  /** On the monotonic clock; the smallest yields its slot first. */
  lastFocusAt = 0;
  attaches = 0;
  resizes = 0;

  private readonly host: ChannelHost;
  private engine = false;
  private disposed = false;
  private port: MessagePort | undefined;
  /** The session's size. */
  private told: TerminalSize | undefined;
  private stopListening: Disposer | undefined;
  /** The attach that the card waits for; an answer to an older one is let go. */
  private request = 0;
  /** The engine came back while an attach was under way. */
  private engineCameBack = false;
  /** Typed while the session was on its way, the last of it `at` that time. */
  private early: { readonly at: number; readonly pieces: readonly Uint8Array[] } | undefined;
  /** When something typed was last let go. What follows it may belong to it, and must not run alone. */
  private missedAt: number | undefined;
  /** So many bytes of what the person typed may not have arrived: less has come since. */
  private unanswered = 0;
  /** What the person typed last was a long paste. */
  private pasted = false;
  /** The connection may have ended in the middle of a paste. */
  private pasteIsOpen = false;
  /** An empty paste has ended it, and nothing was typed since. */
  private pasteIsEnded = false;
  private attempt = 0;
  private refused = false;
  private released = false;
  private reconnectTimer: ReturnType<typeof setTimeout> | undefined;
  private openingTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(host: ChannelHost) {
    this.host = host;
    channels.add(this);
  }

  get needsAttach(): boolean {
    return this.state === 'idle' || this.state === 'lost' || this.state === 'error';
  }

  attach({ retry = false, force = false }: AttachOptions = {}): void {
    if (this.disposed || this.state === 'attaching' || this.state === 'live' || !this.host.canAttach()) return;
    this.released = false;
    const target = this.host.target();
    if (target.kind === 'host' && !takeSlot(this, target.alias, force)) {
      this.attempt = 0;
      this.setPhase({ kind: 'waiting' });
      return;
    }
    this.attaches++;
    const mayBeGone = retry || this.attempt > 0 || this.state === 'lost'; // without tmux it ends with the engine
    this.state = 'attaching';
    this.engineCameBack = false;
    clearTimeout(this.reconnectTimer);
    if (this.attempt === 0 || this.phase.kind !== 'reconnecting') this.setPhase({ kind: 'connecting' });
    void this.ask(retry || this.attempt > 0, mayBeGone);
  }

  private async ask(retry: boolean, mayBeGone: boolean): Promise<void> {
    const request = ++this.request;
    if (this.attaches === 1) await new Promise((done) => setTimeout(done)); // a new card gets its size only now if it is a tab
    if (this.disposed || request !== this.request) return;
    const size = this.host.size();
    const { workspace, node } = this.host;
    const outcome = await attachTerminal({
      workspace,
      node,
      ...size,
      ...(retry && has('terminalState') && { retry: true }),
      ...(mayBeGone && has('terminalState') && { shown: this.host.shown() }),
    }).catch((error: unknown): AttachOutcome => {
      report(error);
      return { error: { code: 'failed', msg: '' } };
    });
    const wanted = !this.disposed && request === this.request;
    if ('error' in outcome) {
      if (wanted) this.failed(outcome.error);
    } else if (wanted) {
      this.opened(outcome.port, size);
    } else {
      outcome.port.postMessage({ t: 'detach' });
      outcome.port.close();
    }
  }

  private opened(port: MessagePort, sent: TerminalSize): void {
    const { expected } = this;
    if (this.attaches > 1) this.host.restart(); // not before: until then the person reads what came last
    this.port = port;
    this.state = 'live';
    this.attempt = 0;
    this.refused = false;
    this.lastFocusAt = performance.now();
    this.host.attached();
    this.setPhase({ kind: 'opening' });
    this.openingTimer = setTimeout(() => this.setPhase({ kind: 'live' }), OPENING_MS);
    this.stopListening = listen(port, 'message', ({ data }) => this.message(data));
    port.start();
    this.told = sent;
    this.resized();
    for (const bytes of expected) port.postMessage(bytes);
  }

  private failed({ code, msg }: { code: string; msg: string }): void {
    this.state = 'error';
    if (code === 'lost') {
      this.attempt = 0;
      this.setPhase({ kind: 'engine' });
      if (this.engineCameBack) this.attach(); // nobody will tell of the engine again
      return;
    }
    this.refused = code === 'refused';
    const hostKey = this.pendingKey(); // no other attempt gets past it
    if (!this.refused && !hostKey && (code === 'unreachable' || code === 'timeout' || this.attempt > 0)) {
      this.scheduleReconnect(this.attempt + 1, msg);
      return;
    }
    this.attempt = 0;
    this.setPhase({ kind: 'failed', message: msg || t('Não foi possível conectar'), ...(hostKey && { hostKey }) });
  }

  private pendingKey(): HostKey | undefined {
    const target = this.host.target();
    return (target.kind === 'host' && terminalHooks.pendingKey?.(target.alias)) || undefined;
  }

  /** Asks the person about the server's key while that waits for them. */
  async trustsServer(): Promise<boolean> {
    const hostKey = this.pendingKey();
    return !hostKey || (await terminalHooks.trustKey?.(hostKey)) === true;
  }

  get onScreen(): boolean {
    return this.host.onScreen();
  }

  usesSlot(alias: string): boolean {
    const target = this.host.target();
    const attached = this.state === 'attaching' || this.state === 'live';
    return attached && target.kind === 'host' && target.alias === alias;
  }

  waitsFor(alias: string): boolean {
    const target = this.host.target();
    const waits = this.phase.kind === 'waiting' && this.host.canAttach();
    return waits && target.kind === 'host' && target.alias === alias;
  }

  /** Gives the channel up for another terminal: visibly, or until the card's workspace shows again. */
  release(waiting: boolean): void {
    this.cancelReconnect();
    this.detach();
    this.close('idle');
    this.released = !waiting;
    this.setPhase({ kind: waiting ? 'waiting' : 'connecting' });
  }

  private detach(): void {
    this.port?.postMessage({ t: 'detach' });
  }

  private close(state: ChannelState): void {
    this.closePort();
    this.request++;
    this.state = state;
    this.host.dropOutput();
  }

  private closePort(): void {
    if (!this.goesOnMissing) this.missedAt = undefined;
    this.pasteIsOpen ||= this.pasted && this.unanswered > 0;
    this.unanswered = 0;
    this.stopListening?.();
    this.stopListening = undefined;
    this.port?.close();
    this.port = undefined;
  }

  /** A session that is on its way gets what the person types meanwhile; one whose server was lost does not. */
  input(bytes: Uint8Array, byPerson: boolean): boolean {
    if (bytes.length === 0) return false;
    const isLive = this.state === 'live';
    if (byPerson && (this.goesOnMissing || !(isLive || isComing(this.phase)))) {
      this.missedAt = performance.now();
      return false;
    }
    if (byPerson) {
      this.unanswered += bytes.length;
      this.pasted = isLongPaste(bytes);
      this.pasteIsEnded = false;
    }
    if (isLive) this.port?.postMessage(bytes);
    else if (byPerson) this.early = { at: performance.now(), pieces: [...this.expected, bytes] };
    return isLive || byPerson;
  }

  /** Something that was typed will not reach the session. */
  get hasMissed(): boolean {
    return this.missedAt !== undefined;
  }

  private get goesOnMissing(): boolean {
    return this.missedAt !== undefined && (this.state !== 'live' || !this.hasRested);
  }

  private get hasRested(): boolean {
    return performance.now() - (this.missedAt ?? -Infinity) >= REST_MS;
  }

  private get expected(): readonly Uint8Array[] {
    const { early } = this;
    return early && performance.now() - early.at < EARLY_MS ? early.pieces : [];
  }

  flow(order: 'pause' | 'resume'): void {
    this.port?.postMessage({ t: order });
  }

  resized(): void {
    if (this.state !== 'live' || !this.port) return;
    const { cols, rows } = this.host.size();
    if (cols === this.told?.cols && rows === this.told.rows) return;
    this.told = { cols, rows };
    this.resizes++;
    this.port.postMessage({ t: 'resize', cols, rows });
  }

  private message(data: unknown): void {
    if (data instanceof Uint8Array || data instanceof ArrayBuffer) {
      const bytes = data instanceof Uint8Array ? data : new Uint8Array(data);
      this.answered(bytes);
      if (this.phase.kind === 'opening') this.setPhase({ kind: 'live' });
      this.host.output(bytes);
      return;
    }
    const told = data as { t?: unknown; code?: unknown; reason?: unknown } | null;
    if (told?.t === 'exit') this.exited(told.reason, told.code);
    if (told?.t === 'lost') {
      this.close('lost');
      this.cancelReconnect();
      this.setPhase({ kind: 'engine' });
    }
  }

  private answered(bytes: Uint8Array): void {
    this.unanswered = this.unanswered > AT_ONCE ? Math.max(0, this.unanswered - bytes.length) : 0;
    if (!this.pasteIsOpen || !asksForPastes(bytes)) return;
    this.pasteIsOpen = false;
    this.pasteIsEnded = true;
    this.port?.postMessage(new TextEncoder().encode(EMPTY_PASTE));
  }

  /** What has arrived is on the screen. */
  drawn(): void {
    if (!this.pasteIsEnded || !this.host.beforeCursor().endsWith(AS_TEXT)) return;
    this.pasteIsEnded = false;
    this.port?.postMessage(new TextEncoder().encode('\x7f'.repeat(PASTE_BEGIN.length)));
  }

  /** The last output stays on the screen, also what the emulator has not processed yet. */
  private exited(reason: unknown, code: unknown): void {
    const isCut = this.unanswered > 0;
    this.closePort();
    this.state = 'exited';
    const lost = reason === 'lost' || (!reason && code === 255 && this.host.target().kind === 'host');
    if (lost && isCut) this.missedAt = performance.now();
    if (lost) return this.scheduleReconnect(1);
    this.setPhase({ kind: reason === 'detached' ? 'detached' : 'ended' });
    this.offerSlot();
  }

  private offerSlot(): void {
    const target = this.host.target();
    if (target.kind === 'host') slotFree(target.alias);
  }

  private scheduleReconnect(attempt: number, message = ''): void {
    this.attempt = attempt;
    this.setPhase({ kind: 'reconnecting', attempt, ...(message && { message }) });
    clearTimeout(this.reconnectTimer);
    this.reconnectTimer = setTimeout(() => {
      if (this.engine) {
        this.attach({ retry: true });
        return;
      }
      this.attempt = 0;
      this.state = 'lost';
      this.setPhase({ kind: 'engine' });
    }, reconnectDelay(attempt));
  }

  private cancelReconnect(): void {
    clearTimeout(this.reconnectTimer);
    this.attempt = 0;
  }

  /** The person asks for a fresh channel, whatever the old one does. */
  reconnect(): void {
    if (this.disposed || !this.engine || this.state === 'attaching') return;
    this.cancelReconnect();
    this.detach();
    this.close('lost');
    this.attach({ retry: true, force: true });
  }

  networkChanged(): void {
    if (this.disposed || !this.engine || this.state === 'attaching' || !this.host.canAttach()) return;
    const { kind } = this.phase;
    if (kind !== 'reconnecting' && (kind !== 'failed' || this.refused)) return;
    this.cancelReconnect();
    this.attach({ retry: true });
  }

  woken(): void {
    if (this.engine && this.phase.kind === 'ended') this.attach();
  }

  /** What the server refused may work now: the person has trusted its key, or changed its settings. */
  serverChanged(alias: string): void {
    const target = this.host.target();
    if (this.engine && this.phase.kind === 'failed' && target.kind === 'host' && target.alias === alias) this.attach();
  }

  /** A host key came or went: the question about it follows. */
  serverKeyChanged(): void {
    if (this.phase.kind !== 'failed' || this.host.target().kind !== 'host') return;
    const hostKey = this.pendingKey();
    if (hostKey?.fingerprint === this.phase.hostKey?.fingerprint) return;
    this.setPhase({ kind: 'failed', message: this.phase.message, ...(hostKey && { hostKey }) });
  }

  setEngine(ready: boolean): void {
    this.engine = ready;
    if (this.state === 'attaching') this.engineCameBack = ready;
    if (ready) this.resume();
    else if (this.needsAttach) this.setPhase({ kind: 'engine' });
  }

  /** The card can attach now: it does when it should have before. */
  resume(): void {
    if (this.engine && (this.needsAttach || this.phase.kind === 'reconnecting')) this.attach();
  }

  /** The card's workspace came to the screen. */
  shown(): void {
    if (this.released && this.engine) this.attach();
  }

  /** The button of the overlay. */
  async act(): Promise<void> {
    if (this.disposed || !this.engine || this.state === 'attaching') return;
    const { phase } = this;
    if (phase.kind !== 'reconnecting' && this.hasRested) this.missedAt = undefined; // the person has read how it stands
    switch (phase.kind) {
      case 'ended':
        return this.attach();
      case 'waiting':
        return this.attach({ retry: true, force: true });
      case 'detached':
        return this.attach({ retry: true });
      case 'failed':
        if (phase.hostKey) {
          if (!(await terminalHooks.trustKey?.(phase.hostKey))) return;
          this.missedAt = undefined; // the person has read why
        }
        break;
      case 'reconnecting':
        break;
      default:
        return;
    }
    this.cancelReconnect();
    this.attach({ retry: true });
  }

  private setPhase(phase: TerminalPhase): void {
    if (phase.kind !== 'opening') clearTimeout(this.openingTimer);
    if (!isComing(phase)) {
      if (this.state !== 'live') this.missedAt = this.early?.at ?? this.missedAt;
      this.early = undefined;
    }
    this.phase = phase;
    this.host.phaseChanged();
  }

  dispose(): void {
    this.disposed = true;
    channels.delete(this);
    clearTimeout(this.reconnectTimer);
    clearTimeout(this.openingTimer);
    this.detach();
    this.closePort();
    this.offerSlot();
  }
}
