import { parseReopened, type HistoryCard, type MaestroRound } from '../../shared/history.ts';
import { t } from '../base/i18n.ts';
import { logged } from '../base/logged.ts';
import type { Board } from '../canvas/board.ts';
import { whenWhole } from '../ui/half-typed.ts';
import { hicon } from '../ui/icons.ts';
import { askText } from '../ui/sheet.ts';
import { TypeAhead } from '../ui/type-ahead.ts';
import type { HistoryHost } from './host.ts';

const LOOK_MS = 50;
const LOOKS = 60;

/** Brings closed cards back: to their old place, or to another workspace. */
export class Reopening {
  private readonly host: HistoryHost;
  /** A card is about to be shown: nothing of the history may lie over it. */
  private readonly makeWay: () => void;
  private readonly ahead = new TypeAhead();

  constructor(host: HistoryHost, makeWay: () => void) {
    this.host = host;
    this.makeWay = makeWay;
  }

  /** What is typed from now on is meant for the card that comes, not for the one that was in use. */
  expect(): void {
    this.ahead.begin(this.host.parent);
  }

  /** No card comes. */
  giveUp(): void {
    this.ahead.end();
  }

  /** `focus` false leaves the view as it is. */
  async reopen(source: string, nodes: readonly string[], into: string | null = null, focus = true): Promise<void> {
    const { host } = this;
    const elsewhere = into !== null && into !== source ? into : null;
    const shown = elsewhere !== null && elsewhere === host.current() ? host.board(elsewhere) : null;
    const reply = await host.api.request('history.reopen', {
      workspace: source,
      nodes,
      ...(elsewhere !== null && { into: elsewhere }),
      ...(shown && { visible: host.visible(shown) }),
    });
    const reopened = 'err' in reply ? null : logged('history.reopen', () => parseReopened(reply.ok));
    if (reopened && focus) await this.goTo(reopened.workspace, reopened.nodes[0]);
    else this.giveUp();
    if ('err' in reply) host.toast(t('Não deu para reabrir: %@', reply.err.msg), 'error');
  }

  /** A Maestro comes back with those that it had recruited. */
  reopenRound(workspace: string, { maestro, recruits }: MaestroRound): Promise<void> {
    return this.reopen(
      workspace,
      [maestro, ...recruits].map((card) => card.node.id),
    );
  }

  async goTo(workspace: string, card: string | undefined): Promise<void> {
    this.makeWay();
    const board = await this.host.open(workspace);
    if (board && card !== undefined) this.whenShown(board, card);
    else this.giveUp();
  }

  /** The engine's answer may come before the change that brings the card. */
  whenShown(board: Board, card: string, looks = LOOKS): void {
    if (board.store.view.nodes.some((node) => node.id === card)) whenWhole(() => this.show(board, card));
    else if (looks > 1) setTimeout(() => this.whenShown(board, card, looks - 1), LOOK_MS);
    else this.giveUp();
  }

  private show(board: Board, card: string): void {
    const typed = this.ahead.end();
    this.host.focus(board, card);
    if (typed) board.cards.get(card)?.goOnTyping(typed);
  }

  async rename(workspace: string, { node }: HistoryCard): Promise<void> {
    const title = await askText({
      title: t('Renomear'),
      message: t('O cartão volta com este nome quando for reaberto.'),
      value: node.title,
      name: 'history-rename',
      icon: hicon('archive', 20, 1.6),
    });
    if (!title) return;
    const reply = await this.host.api.request('history.rename', { workspace, node: node.id, title });
    if ('err' in reply) this.host.toast(t('Não deu para renomear: %@', reply.err.msg), 'error');
  }
}
