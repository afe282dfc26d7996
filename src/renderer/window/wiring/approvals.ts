/*
 * Keeps the approval sheets in step with the engine. Events add a request or mark it done, load
 * replaces the whole set with the engine's list, and an answer given in a sheet goes back as a
 * request of its own.
 */
import { parseApproval, parseApprovalDone, parseApprovalList } from '../../../shared/approvals.ts';
import { report } from '../../../shared/report.ts';
import { ApprovalSheets } from '../../approvals/approval-sheets.ts';
import { api } from '../../base/api.ts';
import { logged } from '../../base/logged.ts';
import type { Parts } from '../parts.ts';

/** Requests of agents in their window. */
export class Approvals {
  private readonly sheets = new ApprovalSheets({
    answer: (id, answer) => void this.answer(id, answer).catch(report),
  });

  constructor({ events }: Parts<'events'>) {
    events.on('approval.request', parseApproval, (approval) => this.sheets.add(approval));
    events.on('approval.done', parseApprovalDone, ({ id }) => this.sheets.done(id));
  }

  /** Those that began before this window was there. */
  async load(): Promise<void> {
    const reply = await api.request('approval.list', {});
    // A refused request makes this false, and the sheets stay as they are.
    const list = 'ok' in reply && logged('approval.list', () => parseApprovalList(reply.ok));
    if (list) this.sheets.replace(list);
  }

  /** The engine cannot be reached, and would not hear an answer. */
  park(): void {
    this.sheets.reset();
  }

  private async answer(id: string, answer: string): Promise<void> {
    const reply = await api.request('approval.answer', { id, answer });
    // An approval that the engine does not find is treated like an answered one, without a report.
    if (!('err' in reply) || reply.err.code === 'not_found') return;
    // A lost answer goes back to the sheets under its id; other errors are only reported.
    if (reply.err.code === 'lost') this.sheets.unheard(id);
    else report(new Error(`approval.answer: ${reply.err.msg}`));
  }
}
