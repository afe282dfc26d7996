// One live transcription with the speech service. It never connects again by itself: whoever wants to go on after a close
// opens another.
import { setTimeout as pause } from 'node:timers/promises';
import { reasonOf } from '../../shared/protocol.ts';
import type { CloseReason, LiveEvent, LiveOptions, LiveSession } from '../../shared/voice/live.ts';
import { keyHeader } from './endpoints.ts';
import type { LiveSocket, OpenSocket } from './live-socket.ts';
import { AUDIO_STREAM_END, audioMessage, closeReason, parseLive, setupMessage } from './protocol.ts';
import { TIMED_OUT } from './service-call.ts';

const CONNECT_TIMEOUT = 15_000;
const FINISH_TIMEOUT = 3000;
/** Bytes of 30 seconds, for what is said before the service is ready. */
const MOST_HELD = 16_000 * 2 * 30;
/** How often a finish looks, and how many times, whether the service has become ready for the audio that is held. */
const READY = { pause: 100, looks: 60 } as const;
/** The service may correct its last phrase right after it. */
const AFTER_FINAL = 400;
/** When a send fails, the close that follows it tells why. */
const AFTER_FAILED_SEND = 400;

export interface LiveSessionOptions extends LiveOptions {
  apiKey: string;
  endpoint: string;
  socket: OpenSocket;
}

export class GeminiLiveSession implements LiveSession {
  onEvent: LiveSession['onEvent'] = null;
  onClose: LiveSession['onClose'] = null;
  isReady = false;
  isClosed = false;
  private readonly options: LiveSessionOptions;
  private socket: LiveSocket | null = null;
  private opened = false;
  /** Texts for a socket that is not open yet. */
  private outbox: string[] = [];
  private held: Uint8Array[] = [];
  private heldBytes = 0;
  /** Something was said since the last final text. */
  private pendingSpeech = false;
  private endSent = false;
  /** Ends the wait of `finish`. */
  private release: (() => void) | null = null;
  private connecting: NodeJS.Timeout | undefined;

  constructor(options: LiveSessionOptions) {
    this.options = options;
  }

  start(): void {
    if (this.socket) return;
    const { apiKey, endpoint, socket: open } = this.options;
    const socket = (this.socket = open(endpoint, keyHeader(apiKey)));
    socket.onopen = () => {
      this.opened = true;
      clearTimeout(this.connecting);
      for (const text of this.outbox) this.send(text);
      this.outbox = [];
    };
    socket.onmessage = (text) => {
      for (const event of parseLive(text)) if (!this.isClosed) this.heard(event);
    };
    socket.onclose = (...how) => this.end(closeReason(...how));
    this.connecting = setTimeout(() => this.end({ kind: 'network', message: TIMED_OUT }), CONNECT_TIMEOUT);
    this.send(setupMessage(this.options));
  }

  sendAudio(pcm: Uint8Array): void {
    if (this.isClosed || !pcm.length) return;
    if (this.isReady) return this.send(audioMessage(pcm));
    if (this.heldBytes >= MOST_HELD) return;
    this.held.push(pcm);
    this.heldBytes += pcm.length;
  }

  async finish(expectFinal: boolean, timeoutMs = FINISH_TIMEOUT): Promise<void> {
    for (let looks = 0; this.held.length && looks < READY.looks && !this.isClosed; looks++) await pause(READY.pause);
    if (!this.isReady || this.isClosed) return this.close();
    this.endSent = true;
    this.send(AUDIO_STREAM_END);
    if (expectFinal || this.pendingSpeech) await this.lastWords(timeoutMs);
    this.close();
  }

  close(): void {
    this.end({ kind: 'normal' });
  }

  private lastWords(timeoutMs: number): Promise<void> {
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, timeoutMs);
      this.release = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }

  private send(text: string): void {
    if (this.isClosed) return;
    if (!this.opened) return void this.outbox.push(text);
    try {
      this.socket?.send(text);
    } catch (error) {
      const reason: CloseReason = { kind: 'network', message: reasonOf(error) };
      setTimeout(() => this.end(reason), AFTER_FAILED_SEND);
    }
  }

  private heard(event: LiveEvent): void {
    if (event.kind === 'setupComplete') this.becomeReady();
    if (event.kind === 'interim' || event.kind === 'activityStart') this.pendingSpeech = true;
    if (event.kind === 'final') this.pendingSpeech = false;
    this.onEvent?.(event);
    if (!this.endSent) return;
    if (event.kind === 'final') setTimeout(() => this.release?.(), AFTER_FINAL);
    if (event.kind === 'generationComplete' && !this.pendingSpeech) this.release?.();
  }

  private becomeReady(): void {
    this.isReady = true;
    for (const pcm of this.held) this.send(audioMessage(pcm));
    this.held = [];
  }

  /** Whatever ended it first is what is told. */
  private end(reason: CloseReason): void {
    if (this.isClosed) return;
    this.isClosed = true;
    clearTimeout(this.connecting);
    this.held = [];
    this.release?.();
    this.socket?.close();
    this.onClose?.(reason);
  }
}
