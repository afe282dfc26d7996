// A secret on the clipboard: marked so that clipboard managers leave it alone, and cleared after a while if it is
// still there. Only its digest is kept here.
import { createHash } from 'node:crypto';
import type { Environment } from '../shared/engine-place.ts';
import { UNRECORDED } from '../shell/index.ts';
import type { ClipboardAccess, ClipboardFormats, Log } from './desktop.ts';

const DEFAULT_SECONDS = 60;

export function clearDelay(env: Environment): number {
  const seconds = Number(env.KEST_CLIPBOARD_CLEAR_SECONDS || NaN);
  return (Number.isFinite(seconds) && seconds > 0 ? seconds : DEFAULT_SECONDS) * 1000;
}

function secretFormats(secret: string, platform: string): ClipboardFormats {
  return {
    'text/plain': secret,
    ...(platform === 'linux' && { 'x-kde-passwordManagerHint': 'secret' }),
    ...(platform === 'win32' && UNRECORDED),
  };
}

const digestOf = (text: string): string => createHash('sha256').update(text).digest('hex');

export class SecretClipboard {
  private ours: string | null = null;
  private timer: NodeJS.Timeout | undefined;
  private readonly clipboard: ClipboardAccess;
  private readonly platform: string;
  private readonly delay: number;
  private readonly log: Log;

  constructor(clipboard: ClipboardAccess, platform: string, delay: number, log: Log) {
    this.clipboard = clipboard;
    this.platform = platform;
    this.delay = delay;
    this.log = log;
  }

  async copy(secret: string): Promise<void> {
    try {
      await this.clipboard.write(secretFormats(secret, this.platform));
    } catch (error) {
      const reason = (error as Error).message;
      this.log('[cofre] a área de transferência recusou as marcas do segredo; só o texto:', reason);
      await this.clipboard.write({ 'text/plain': secret });
    }
    this.hold(digestOf(secret));
  }

  /** The engine has put a secret on the clipboard by itself. */
  async remember(): Promise<void> {
    const text = await this.clipboard.readText();
    this.hold(text ? digestOf(text) : null);
  }

  /** Leaves alone whatever was copied over the secret in the meantime. */
  async clearIfOurs(): Promise<void> {
    clearTimeout(this.timer);
    const { ours } = this;
    this.ours = null;
    if (ours && digestOf(await this.clipboard.readText()) === ours) await this.clipboard.clear();
  }

  private hold(digest: string | null): void {
    clearTimeout(this.timer);
    this.ours = digest;
    if (!digest) return;
    this.timer = setTimeout(() => {
      this.clearIfOurs().catch((error: unknown) => this.log('[cofre] área de transferência:', error));
    }, this.delay);
  }
}
