// Shows what is new when the person has a calm moment, and once.
import {
  announcementLocale,
  parseAnnouncementsState,
  type Announcement,
  type AnnouncementAction,
  type AnnouncementPage,
  type AnnouncementsState,
} from '../../shared/announcements.ts';
import { report } from '../../shared/report.ts';
import type { EngineApi } from '../base/api.ts';
import { currentLanguage } from '../base/i18n.ts';
import { ARM_MS, msSinceKey, watchTyping } from '../base/typing-watch.ts';
import { menuOpen } from '../ui/menu.ts';
import { currentSheet, type Sheet } from '../ui/sheet.ts';
import { showAnnouncement } from './sheet.ts';

const QUIET_MS = 4000;
const TICK_MS = 1000;

/**
 * Places where the focus means that the person may be typing, the terminal included, even though
 * they lie inside the viewport.
 */
const WRITTEN_IN = 'input, textarea, select, iframe, .xterm, .xterm *';

export interface AnnouncementsHost {
  readonly request: EngineApi['request'];
  /** Something stands over the whole window. */
  covered(): boolean;
  openSettings(page: AnnouncementPage): void;
  openExternal(address: string): void;
  /** Left out where no page tells what has changed. */
  changelog?(): void;
  changed(): void;
}

/**
 * State comes from the first request, from the engine's messages and from the replies to its own
 * reports. While something is pending and no sheet is open, an interval looks for a calm moment,
 * asks the engine once more and then shows the announcement. Closing that sheet reports it as
 * seen, and the reply may start the next round.
 */
export class AnnouncementsController {
  enabled = false;
  private readonly host: AnnouncementsHost;
  private state: AnnouncementsState | null = null;
  /**
   * `live` marks a sheet that came up by itself: it closes when withdrawn and counts as seen,
   * unlike one the person opened.
   */
  private shown: { readonly sheet: Sheet; readonly id: string; readonly live: boolean } | null = null;
  private timer: ReturnType<typeof setInterval> | undefined;
  private isAsking = false;

  constructor(host: AnnouncementsHost) {
    this.host = host;
    watchTyping();
  }

  get latest(): Announcement | null {
    return this.state?.latest ?? null;
  }

  async connected(): Promise<void> {
    if (this.enabled) await this.ask('announcements.state', {});
  }

  changed(payload: unknown): void {
    this.apply('announcements.changed', payload);
  }

  /** At the person's wish: it counts neither as pending nor as seen. */
  showLatest(): void {
    if (this.latest && !this.shown) this.show(this.latest, false);
  }

  summary(announcement: Announcement): string {
    const language = currentLanguage();
    const { title } = announcementLocale(announcement, language);
    const date = new Date(announcement.publishedAt);
    // Without a readable date the title stands alone, since formatting an invalid date would
    // throw.
    if (Number.isNaN(date.getTime())) return title;
    return `${title} · ${new Intl.DateTimeFormat(language, { dateStyle: 'medium' }).format(date)}`;
  }

  private async ask(method: string, params: object): Promise<void> {
    const reply = await this.host.request(method, params);
    if ('err' in reply) console.warn(`${method}:`, reply.err.msg);
    else this.apply(method, reply.ok);
  }

  /**
   * Gives null for a malformed value, so that callers keep the state they had.
   */
  private read(source: string, value: unknown): AnnouncementsState | null {
    try {
      return parseAnnouncementsState(value);
    } catch (error) {
      console.warn(`${source} inválido:`, (error as Error).message);
      return null;
    }
  }

  private apply(source: string, value: unknown): void {
    const state = this.read(source, value);
    if (!state) return;
    this.state = state;
    const { shown } = this;
    // Also true when nothing is pending any more. A sheet the person opened is left alone.
    if (shown?.live && state.pending?.id !== shown.id) shown.sheet.close();
    this.host.changed();
    this.schedule();
  }

  private schedule(): void {
    // A running timer is kept, so repeated messages neither add a second interval nor restart the
    // first.
    if (!this.state?.pending || this.shown || this.timer) return;
    this.timer = setInterval(() => void this.tick().catch(report), TICK_MS);
  }

  private rest(): void {
    clearInterval(this.timer);
    // Cleared as well as stopped, because schedule takes any value here for a running timer.
    this.timer = undefined;
  }

  /**
   * Within the viewport the focus is free unless it rests on something written in; elsewhere only
   * the body, or no focus at all, will do. A key pressed 3 seconds ago still holds the
   * announcement back, as 4 are needed.
   */
  private isCalm(): boolean {
    if (!document.hasFocus() || currentSheet() || menuOpen() || this.host.covered()) return false;
    const { activeElement: focused, body } = document;
    const isFree =
      !focused ||
      focused === body ||
      (focused.closest('#viewport') !== null &&
        !focused.matches(WRITTEN_IN) &&
        !(focused as HTMLElement).isContentEditable);
    return isFree && msSinceKey() >= QUIET_MS;
  }

  /** It may have been seen elsewhere, or withdrawn, since it was told. */
  private async tick(): Promise<void> {
    // A reply may take longer than the second between ticks, and without isAsking the requests
    // would pile up.
    if (this.isAsking || this.shown || !this.isCalm()) return;
    this.isAsking = true;
    try {
      const reply = await this.host.request('announcements.state', { fresh: true });
      const state = 'ok' in reply ? this.read('announcements', reply.ok) : null;
      if (!state) return;
      this.state = state;
      // With nothing pending the timer stops. If the calm ended while the reply was on its way, it
      // keeps running and a later tick asks again.
      if (!state.pending) this.rest();
      else if (this.isCalm()) {
        this.rest();
        this.show(state.pending, true);
      }
    } finally {
      // Runs on the early return and on a failed request too; otherwise one bad reply would block
      // all later ticks.
      this.isAsking = false;
    }
  }

  private show(announcement: Announcement, live: boolean): void {
    const { id } = announcement;
    const sheet = showAnnouncement(announcement, {
      ...(live && { armMs: ARM_MS }),
      openLink: (address) => this.host.openExternal(address),
      // An action that leads to the changelog counts as leading nowhere when the host has none.
      leads: ({ kind }) => kind !== 'changelog' || this.host.changelog !== undefined,
      act: (action) => this.act(action),
      closed: () => {
        // Comes first, because schedule does nothing while a sheet is still noted as shown.
        this.shown = null;
        // The reply goes through apply, which starts the timer again if another announcement is
        // pending. The other branch has no reply to wait for and schedules directly.
        if (live) void this.ask('announcements.seen', { id }).catch(report);
        else this.schedule();
      },
    });
    this.shown = { sheet, id, live };
  }

  private act(action: AnnouncementAction): void {
    if (action.kind === 'settings') this.host.openSettings(action.page);
    else if (action.kind === 'url') this.host.openExternal(action.url);
    else this.host.changelog?.();
  }
}
