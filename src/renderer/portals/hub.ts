// The window's one service for web pages in cards: it makes them, tells them what is seen of them, and takes the requests
// of agents to them.
import { parseSendingJob, parseSendingJobs, type SendingJob } from '../../shared/messenger.ts';
import { reasonOf } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import { fieldsOf, obj, str } from '../../shared/validate.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { saidText } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { keepLast } from '../base/keep-last.ts';
import { native } from '../base/native.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { CardView } from '../cards/card.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import type { MenuEntry } from '../ui/menu.ts';
import type { Toast } from '../ui/toasts.ts';
import { runForAgent } from './agent-calls.ts';
import { PortalCard } from './card.ts';
import { isMessenger, learnTestHost } from './messenger.ts';
import { messengerEntries } from './messenger-menu.ts';
import { pageActions } from './page-actions.ts';
import { manageProfiles, PortalProfiles } from './profiles.ts';
import { addShortcut } from './shortcuts.ts';

export interface PortalHubHost {
  readonly api: EngineApi;
  readonly canvas: Canvas;
  readonly toast: Toast;
  ready(): boolean;
  /** The open board of the workspace, loaded unseen when it is not open. */
  board(workspace: string): Promise<Board | null>;
}

const LOOK_MS = 120;
const KEEP = 200;
const LONGEST_WAIT = 30_000;
/** A deletion can be taken back for a moment. */
const FORGET_MS = 1000;

export class PortalHub {
  readonly profiles: PortalProfiles;
  readonly stats = {
    calls: [] as string[],
    replies: 0,
    errors: [] as string[],
    /** Presses that selected a card and went on to its page. */
    forwarded: 0,
    hostRequests: 0,
    hostRefused: [] as string[],
    notifications: [] as { node: string; title: string; body: string }[],
  };
  isHosted = false;
  private readonly host: PortalHubHost;
  /** The ids of all portals that this window has shown. */
  readonly seen = new Set<string>();
  /** By their ids. */
  private readonly sending = new Map<string, SendingJob>();
  private lookSoon: number | null = null;
  private hosting = 0;

  constructor(host: PortalHubHost) {
    this.host = host;
    this.profiles = new PortalProfiles(host.api, host.toast);
    learnTestHost().catch(report);
    this.profiles.changed.on(() => this.cards().forEach((card) => card.updated()));
    native().onPortalNotificationClick(({ node, id }) => this.find(node)?.noticeClicked(Number(id)));
  }

  cards(): PortalCard[] {
    const boards = [...this.host.canvas.boards.values()];
    return boards.flatMap(({ openCards }) => openCards.filter((card) => card instanceof PortalCard));
  }

  find(id: string): PortalCard | null {
    return this.cards().find((card) => card.id === id) ?? null;
  }

  pageNotification(card: PortalCard, notice: { title: string; body: string; id: string }): void {
    const { guestId: guest, id: node, workspace } = card;
    keepLast(this.stats.notifications, { node, title: notice.title, body: notice.body }, KEEP);
    native().portalNotify({ node, workspace, ...notice, card: card.node.title || t('Portal'), guest });
  }

  // ---- the canvas

  /** The view or the selection changed. Runs on every frame of a camera move. */
  selectionChanged(board: Board | null): void {
    if (board) {
      const alone = board.chosen.selection.size <= 1;
      for (const card of board.cards.values()) if (card instanceof PortalCard) card.setAlone(alone);
    }
    if (this.lookSoon !== null) return;
    this.lookSoon = window.setTimeout(() => {
      this.lookSoon = null;
      for (const card of this.cards()) card.look();
    }, LOOK_MS);
  }

  menuItems(card: CardView): MenuEntry[] {
    if (!(card instanceof PortalCard)) return [];
    const { address } = card;
    const { reload, device } = pageActions(card);
    const shortcut = () => addShortcut({ title: card.node.title, url: address });
    return [
      { ...reload, disabled: !address },
      ...(has('whatsapp') && isMessenger(address) ? messengerEntries(card.node, (fields) => card.set(fields)) : []),
      device,
      ...(address ? [{ label: t('Adicionar aos atalhos'), icon: cardIcon(CardIcon.shortcut), run: shortcut }] : []),
    ];
  }

  /** Their cookies and site data go once the deletion stands. */
  forget(ids: readonly string[]): void {
    const gone = ids.filter((id) => this.seen.delete(id));
    setTimeout(() => {
      for (const id of gone) if (!this.find(id)) native().portalForget(id).catch(report);
    }, FORGET_MS);
  }

  manageProfiles(): void {
    manageProfiles(this.profiles);
  }

  // ---- the engine

  /** Asks to serve the agents' requests, again and again while another window does. */
  async rehost(wait = 1000): Promise<void> {
    clearTimeout(this.hosting);
    if (!has('portals') || !this.host.ready()) return;
    this.stats.hostRequests++;
    const reply = await this.host.api.request('portal.host', {});
    this.isHosted = 'ok' in reply;
    if ('ok' in reply) return;
    this.stats.hostRefused.push(reply.err.code);
    this.hosting = window.setTimeout(() => void this.rehost(Math.min(2 * wait, LONGEST_WAIT)).catch(report), wait);
  }

  /** Messages that agents are sending to many chats. */
  async loadWhatsAppJobs(): Promise<void> {
    if (!has('whatsapp')) return;
    const reply = await this.host.api.request('whatsapp.jobs', {});
    if ('err' in reply) return;
    for (const { id, node } of this.sending.values()) this.find(node)?.sending.drop(id); // another engine knows none of them
    this.sending.clear();
    for (const job of parseSendingJobs(reply.ok)) this.whatsAppJob(job);
  }

  whatsAppJob(payload: unknown): void {
    const job = parseSendingJob(payload, 'job');
    if (job.state === 'running') this.sending.set(job.id, job);
    else this.sending.delete(job.id);
    this.find(job.node)?.sending.show(job);
  }

  /** The card has come into the window. */
  greet(card: PortalCard): PortalCard {
    this.seen.add(card.id);
    for (const job of this.sending.values()) if (job.node === card.id) card.sending.show(job);
    return card;
  }

  engineLost(): void {
    clearTimeout(this.hosting);
    this.isHosted = false;
  }

  /** An agent's request, answered once. */
  async call(payload: unknown): Promise<void> {
    const { id, ...call } = obj(payload, 'call');
    const answer = await this.answer(call).then(
      (ok) => ({ ok: ok ?? null }),
      (error: unknown) => ({ err: { msg: reasonOf(error) } }),
    );
    if ('err' in answer) keepLast(this.stats.errors, saidText(answer.err.msg), KEEP);
    this.stats.replies++;
    await this.host.api.request('portal.reply', { id, ...answer });
  }

  private async answer(call: Readonly<Record<string, unknown>>): Promise<unknown> {
    const [workspace, node, op] = [call.workspace, call.node, call.op].map((value) => str(value, 'call'));
    keepLast(this.stats.calls, op!, KEEP);
    const board = await this.host.board(workspace!);
    const card = board?.openCards.find(({ id }) => id === node);
    if (!(card instanceof PortalCard)) throw new Error('the portal is not on the canvas any more');
    return runForAgent(card, op!, fieldsOf(call.args), call.cleared === true);
  }
}
