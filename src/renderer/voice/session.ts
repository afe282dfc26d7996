// The page's end of a live transcription. The session itself runs in the main process, which alone has the person's key.
import { reasonOf } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import type { CloseReason, LiveEvent, LiveOptions, LiveSession } from '../../shared/voice/live.ts';
import { native } from '../base/native.ts';

/** By the number that the main process gave them. */
const sessions = new Map<number, RemoteLiveSession>();
let listening = false;

function listen(): void {
  if (listening) return;
  listening = true;
  native().onVoiceEvent(({ id, event }) => sessions.get(id)?.heard(event));
  native().onVoiceClosed(({ id, reason }) => sessions.get(id)?.ended(reason));
}

export class RemoteLiveSession implements LiveSession {
  onEvent: LiveSession['onEvent'] = null;
  onClose: LiveSession['onClose'] = null;
  /** No key of the speech service is saved. The session closes right after it. */
  onNoKey: (() => void) | null = null;
  isReady = false;
  isClosed = false;
  private readonly options: LiveOptions;
  private id: number | null = null;
  /** What was heard before the session had its number. */
  private queued: Uint8Array[] = [];
  private finishing: { expectFinal: boolean; done: Promise<void>; settle(): void } | null = null;

  constructor(options: LiveOptions) {
    this.options = options;
  }

  start(): void {
    listen();
    this.open().catch((error: unknown) => this.ended({ kind: 'network', message: reasonOf(error) }));
  }

  sendAudio(pcm: Uint8Array): void {
    if (this.isClosed || !pcm.length) return;
    if (this.id === null) this.queued.push(pcm);
    else native().voiceAudio(this.id, pcm);
  }

  /** The main process has a limit of its own for the last phrase. */
  finish(expectFinal: boolean): Promise<void> {
    if (this.isClosed) return Promise.resolve();
    if (!this.finishing) {
      let settle = (): void => {};
      const done = new Promise<void>((resolve) => (settle = resolve));
      this.finishing = { expectFinal, done, settle };
      this.askToFinish();
    }
    return this.finishing.done;
  }

  close(): void {
    if (this.isClosed) return;
    if (this.id !== null) native().voiceClose(this.id);
    this.end({ kind: 'normal' });
  }

  heard(event: LiveEvent): void {
    if (this.isClosed) return;
    if (event.kind === 'setupComplete') this.isReady = true;
    this.onEvent?.(event);
  }

  /** Also after the page closed the session itself: only now does the main process no longer speak of it. */
  ended(reason: CloseReason): void {
    if (this.id !== null) sessions.delete(this.id);
    if (!this.isClosed) this.end(reason);
  }

  private async open(): Promise<void> {
    const answer = await native().voiceOpen(this.options);
    if ('error' in answer) {
      if (!this.isClosed) this.onNoKey?.();
      return this.ended({ kind: 'invalidKey', message: 'sem chave' });
    }
    const { id } = answer;
    this.id = id;
    sessions.set(id, this);
    if (this.isClosed) return native().voiceClose(id);
    for (const pcm of this.queued) native().voiceAudio(id, pcm);
    this.queued = [];
    this.askToFinish();
  }

  private askToFinish(): void {
    const { id, finishing } = this;
    if (id === null || !finishing) return;
    native().voiceFinish(id, finishing.expectFinal).catch(report).finally(finishing.settle);
  }

  private end(reason: CloseReason): void {
    this.isClosed = true;
    this.queued = [];
    if (this.id === null) this.finishing?.settle();
    this.onClose?.(reason);
  }
}
