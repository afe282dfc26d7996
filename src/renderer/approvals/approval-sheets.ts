// Requests of agents, one at a time. A request waits while another sheet is open, and for a pause in the person's typing, so
// that no keystroke meant for something else answers it.

import { answerOfClosing, type Approval } from '../../shared/approvals.ts';
import { typingNow, watchTyping } from '../base/typing-watch.ts';
import { claim, listen } from '../ui/element.ts';
import { currentSheet, type Sheet } from '../ui/sheet.ts';
import { requestSheet } from './request-sheet.ts';

export interface ApprovalSheetsHost {
  answer(id: string, answer: string): void;
}

const SHEET_CHECK_MS = 400;
const TYPING_CHECK_MS = 150;
const FOCUS_MS = 80;

export class ApprovalSheets {
  private readonly host: ApprovalSheetsHost;
  /** The shown one is the first. */
  private queue: readonly Approval[] = [];
  private shown: { readonly id: string; readonly sheet: Sheet } | null = null;
  /** Answered here, or ended while it was shown: an older list must not bring it back. */
  private readonly ended = new Set<string>();
  private retry = 0;

  constructor(host: ApprovalSheetsHost) {
    this.host = host;
    watchTyping();
  }

  add(approval: Approval): void {
    if (this.ended.has(approval.id) || this.queue.some(({ id }) => id === approval.id)) return;
    this.queue = [...this.queue, approval];
    this.pump();
  }

  /** All that the engine has waiting. */
  replace(approvals: readonly Approval[]): void {
    const wanted = new Set(approvals.map(({ id }) => id));
    this.drop(({ id }) => !wanted.has(id));
    for (const approval of approvals) this.add(approval);
    this.pump();
  }

  /** The request has ended, here or elsewhere. */
  done(id: string): void {
    if (this.shown?.id === id) this.ended.add(id);
    this.drop((approval) => approval.id === id);
    this.pump();
  }

  /** The engine cannot be reached. What still waits then comes again with its list. */
  reset(): void {
    this.drop(() => true);
  }

  /** The engine has not heard the answer, so it still waits for one. */
  unheard(id: string): void {
    this.ended.delete(id);
  }

  private drop(which: (approval: Approval) => boolean): void {
    const { shown } = this;
    const isGone = this.queue.some((approval) => approval.id === shown?.id && which(approval));
    this.queue = this.queue.filter((approval) => !which(approval));
    if (!isGone) return;
    this.shown = null;
    shown!.sheet.close();
  }

  private reply({ id }: Approval, answer: string): void {
    if (this.ended.has(id)) return;
    this.ended.add(id);
    this.host.answer(id, answer);
    this.done(id);
  }

  private pump(): void {
    const [next] = this.queue;
    if (this.shown || !next) return;
    if (currentSheet()) return this.again(SHEET_CHECK_MS);
    if (typingNow()) return this.again(TYPING_CHECK_MS);
    const sheet = requestSheet(
      next,
      (answer) => this.reply(next, answer),
      () => this.closed(next),
    );
    sheet.el.dataset.approval = next.id;
    this.shown = { id: next.id, sheet };
    keepKeys(sheet);
  }

  /** Closed by the person without a button: that is an answer too. What only gave way to another sheet comes again. */
  private closed(approval: Approval): void {
    if (this.shown?.id !== approval.id) return;
    const { sheet } = this.shown;
    this.shown = null;
    if (sheet.gaveWay) this.again(SHEET_CHECK_MS);
    else this.reply(approval, answerOfClosing(approval));
  }

  private again(ms: number): void {
    clearTimeout(this.retry);
    this.retry = window.setTimeout(() => this.pump(), ms);
  }
}

/** Enter outside the sheet belongs to whatever the person was typing, and must not reach it either. */
function keepKeys(sheet: Sheet): void {
  const stop = listen(
    sheet.window,
    'keydown',
    (event) => {
      if (!sheet.isOpen) return stop();
      if (sheet.el.contains(event.target as Node) || (event.key !== 'Escape' && event.key !== 'Enter')) return;
      claim(event);
      if (event.key === 'Escape' && !sheet.arming) sheet.close();
    },
    true,
  );
  setTimeout(() => {
    if (sheet.isOpen && !sheet.el.contains(sheet.window.document.activeElement))
      sheet.el.focus({ preventScroll: true });
  }, FOCUS_MS);
}
