// The sessions of one dictation at the speech service: the one that hears the microphone, and after a pause the one that
// finishes the last phrase. A session is let go before it is closed: it may report its end from within `close`.
import type { CloseReason, LiveEvent, LiveSession } from '../../shared/voice/live.ts';

/** How long a paused session may take to settle the last phrase. */
const CLOSE_LIMIT = 1500;

export interface LiveHandlers {
  heard(event: LiveEvent): void;
  /** The service or the way to it ended the session that hears. */
  ended(reason: CloseReason): void;
}

export class LiveSessions {
  private readonly make: () => LiveSession;
  private readonly handlers: LiveHandlers;
  private hearing: LiveSession | null = null;
  private finishing: LiveSession | null = null;

  constructor(make: () => LiveSession, handlers: LiveHandlers) {
    this.make = make;
    this.handlers = handlers;
  }

  /** In the place of the one that was open. */
  open(): void {
    this.close();
    const session = this.make();
    session.onEvent = (event) => {
      if (session === this.hearing || session === this.finishing) this.handlers.heard(event);
    };
    session.onClose = (reason) => {
      if (session !== this.hearing) return;
      this.hearing = null;
      this.handlers.ended(reason);
    };
    this.hearing = session;
    session.start();
  }

  sendAudio(chunk: Uint8Array): void {
    this.hearing?.sendAudio(chunk);
  }

  /** Settles when no more text comes. `expectsFinal`: something was said that the service has not settled yet. */
  async finish(expectsFinal: boolean): Promise<void> {
    const session = this.hearing;
    this.hearing = null;
    this.finishing = session;
    await session?.finish(expectsFinal, CLOSE_LIMIT);
    if (this.finishing === session) this.finishing = null;
  }

  close(): void {
    const open = [this.hearing, this.finishing];
    this.hearing = this.finishing = null;
    for (const session of open) session?.close();
  }
}
