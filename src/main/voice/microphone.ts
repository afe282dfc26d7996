// The browser lets the app's own page open the microphone only while a dictation goes on, and never asks the person.
import type { MicrophoneAccess } from '../../shared/bridge.ts';
import type { Log } from '../desktop.ts';
import { Recent } from '../recent.ts';

/** From the page's question to its live session, and from one session of a dictation to the next. */
const PATIENCE = 10_000;

export interface MicrophoneWindow {
  allowMicrophone(allowed: boolean): Promise<void>;
}

export class Microphone {
  /** Stands in for the system's own answer, for inspection. */
  pretended: MicrophoneAccess | null = null;
  readonly answers = new Recent<string>(20);
  private readonly log: Log;
  private window: MicrophoneWindow | null = null;
  private withdrawal: NodeJS.Timeout | undefined;

  constructor(log: Log) {
    this.log = log;
  }

  /** No system that this runs on tells beforehand whether it lets the app hear: only the capture itself shows it. */
  async ask(window: MicrophoneWindow): Promise<MicrophoneAccess> {
    const allowed = this.pretended !== 'denied';
    this.answers.add(`${allowed ? 'sim' : 'não'}:audio`);
    this.window = window;
    this.release();
    await this.allow(allowed);
    return this.pretended ?? 'unknown';
  }

  /** A live session is open. */
  hold(): void {
    clearTimeout(this.withdrawal);
  }

  /** None is, and perhaps none follows. */
  release(): void {
    clearTimeout(this.withdrawal);
    this.withdrawal = setTimeout(() => void this.allow(false), PATIENCE);
    this.withdrawal.unref();
  }

  private async allow(allowed: boolean): Promise<void> {
    await this.window?.allowMicrophone(allowed).catch((error: unknown) => this.log('[voz] microfone:', error));
  }
}
