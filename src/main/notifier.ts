// One system notification for each card, so that a card's newest notice replaces its earlier one. They are shown here
// and not by the page, because they must also come while the window is hidden.
import type { Log, Notices } from './desktop.ts';
import { Recent } from './recent.ts';

export interface NoticeRequest {
  title: string;
  body: string;
  /** Null when the notice belongs to no card; it then never replaces another. */
  node: string | null;
  workspace: string | null;
  /** The page's own id of it, when a web page shows it. Each of those stands for itself. */
  page?: string;
}

export interface NoticeEntry extends NoticeRequest {
  at: number;
  supported: boolean;
  closed: boolean;
  clicked: boolean;
}

interface Live {
  entry: NoticeEntry;
  close?(): void;
}

export class Notifier {
  onClick: ((place: Pick<NoticeRequest, 'node' | 'workspace' | 'page'>) => void) | null = null;
  readonly history = new Recent<NoticeEntry>();
  private readonly live = new Map<string, Live>();
  private withoutCard = 0;
  private readonly notices: Notices;
  private readonly log: Log;

  constructor(notices: Notices, log: Log) {
    this.notices = notices;
    this.log = log;
  }

  async show(request: NoticeRequest): Promise<void> {
    const { node, page } = request;
    const key = page === undefined ? (node ?? `sem-cartão-${++this.withoutCard}`) : `${node} ${page}`;
    this.forget(key);
    const entry: NoticeEntry = { ...request, at: Date.now(), supported: false, closed: false, clicked: false };
    const live: Live = { entry };
    this.live.set(key, live);
    this.history.add(entry);
    const { title, body } = request;
    try {
      const shown = await this.notices.show({
        title,
        body,
        silent: page === undefined, // the app window plays the sound of an agent's alert
        onClick: () => this.clicked(key, live),
        onClose: () => this.closed(key, live),
      });
      if (!shown) return this.log('[notificação] este sistema não mostra notificações:', title);
      entry.supported = true;
      if (entry.closed)
        shown.close(); // it was replaced before the system had shown it
      else live.close = () => shown.close();
    } catch (error) {
      this.log('[notificação] não deu para mostrar:', error);
    }
  }

  /** Removes the notifications of every card that no longer waits for the person. */
  keepOnly(waiting: ReadonlySet<string>): void {
    for (const [key, { entry }] of this.live) {
      if (entry.node !== null && entry.page === undefined && !waiting.has(entry.node)) this.forget(key);
    }
  }

  /** What a click on the notification does; a negative number counts from the newest. False when none is there. */
  click(index: number): boolean {
    const entry = this.history.entries.at(index);
    const found = [...this.live].find(([, live]) => live.entry === entry);
    if (found) this.clicked(...found);
    return found !== undefined;
  }

  private forget(key: string): void {
    const live = this.live.get(key);
    if (!live) return;
    this.closed(key, live);
    live.close?.();
  }

  private closed(key: string, live: Live): void {
    live.entry.closed = true;
    if (this.live.get(key) === live) this.live.delete(key);
  }

  private clicked(key: string, live: Live): void {
    const { entry } = live;
    if (entry.clicked) return;
    entry.clicked = true;
    if (this.live.get(key) === live) this.forget(key);
    const { node, workspace, page } = entry;
    this.onClick?.({ node, workspace, ...(page !== undefined && { page }) });
  }
}
