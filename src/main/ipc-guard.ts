// The only door between pages and the main process. What a page asks or tells gets through when it comes from the
// window's own page. A frame in that page is refused, although its window is trusted.
import type { Sender, ShellWindow } from '../shell/index.ts';
import type { Log } from './desktop.ts';
import { Recent } from './recent.ts';

type Asked = (...args: never[]) => unknown;
type Told = (...args: never[]) => void;

export class IpcGuard {
  readonly refusals = new Recent<{ channel: string; at: string }>();
  log: Log = () => {};
  private readonly trusted = new WeakSet<ShellWindow>();
  private readonly questions = new Map<string, (sender: Sender, args: unknown[]) => unknown>();
  private readonly messages = new Map<string, Told>();

  trust(window: ShellWindow): void {
    this.trusted.add(window);
  }

  handle(channel: string, run: Asked): void {
    this.questions.set(channel, (_, args) => run(...(args as never[])));
  }

  /** For the few answers that depend on who asks. */
  handleFrom(channel: string, run: (sender: Sender, ...args: never[]) => unknown): void {
    this.questions.set(channel, (sender, args) => run(sender, ...(args as never[])));
  }

  listen(channel: string, run: Told): void {
    this.messages.set(channel, run);
  }

  /** A failure here, and the refusal too, rejects the page's promise. */
  ask(sender: Sender, channel: string, args: unknown[]): unknown {
    if (!this.passes(sender, channel)) throw new Error('refused: the sender is no page of the app');
    const run = this.questions.get(channel);
    if (!run) throw new Error(`${channel}: there is no such channel`);
    return run(sender, args);
  }

  tell(sender: Sender, channel: string, args: unknown[]): void {
    if (this.passes(sender, channel)) this.messages.get(channel)?.(...(args as never[]));
  }

  private passes({ window, place }: Sender, channel: string): boolean {
    if (place.main && this.trusted.has(window)) return true;
    this.refusals.add({ channel, at: new Date().toISOString() });
    this.log(`[ipc] pedido em ${channel} recusado: o remetente não é a tela do app`);
    return false;
  }
}
