// Copies between machines. Each has a row over the canvas that shows how far it is, stops it, and tells why it failed.

import { FilePath } from '../../shared/file-paths.ts';
import type { FileRef } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import { num, obj, str } from '../../shared/validate.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { TransferRow } from './transfer-row.ts';

/**
 * How long the row of a finished copy stays, in milliseconds.
 */
const DONE_MS = 1500;

export interface TransfersHost extends EngineApi {
  machineName(target: Target): string;
}

export interface Progress {
  readonly transfer: string;
  readonly bytes: number | null;
  readonly total: number | null;
}

/**
 * Whatever is no number, a missing value too, becomes null, which a row takes as nothing new.
 */
const amount = (value: unknown): number | null => (typeof value === 'number' ? num(value, 'event') : null);

export function parseProgress(value: unknown): Progress {
  const { transfer, bytes, total } = obj(value, 'event');
  return { transfer: str(transfer, 'event.transfer'), bytes: amount(bytes), total: amount(total) };
}

/**
 * One id ties a copy together: it goes out with `files.copy` and `files.cancel`, comes back in
 * progress events, and is the key of the row in `rows`.
 */
export class Transfers {
  readonly el = h('div', 'transfers glass');
  private readonly host: TransfersHost;
  private readonly rows = new Map<string, TransferRow>();
  private next = 0;

  constructor(parent: HTMLElement, host: TransfersHost) {
    this.host = host;
    this.el.role = 'group';
    this.el.ariaLabel = t('Cópias');
    this.el.hidden = true;
    parent.append(this.el);
  }

  /** True only when the copy has arrived whole. */
  async copy(item: FileRef, into: Target, folder: string, name: string, replace: boolean): Promise<boolean> {
    const { host } = this;
    const params = { item, into: { target: into, path: folder }, name, replace };
    // Without the feature there is no id and no row; only the reply tells how it went.
    if (!has('copyProgress')) return 'ok' in (await host.request('files.copy', params));
    // Copies begun in the same millisecond share the time part; the counter keeps their ids apart.
    const transfer = `copia-${Date.now().toString(36)}-${this.next++}`;
    const title = `${FilePath.name(item.path)} → ${host.machineName(into)}:${folder}`;
    const row = new TransferRow(title, {
      stop: () => void host.request('files.cancel', { transfer }).catch(report),
      close: () => this.remove(transfer),
    });
    // Entered before the request goes out, so that the first progress event already finds its row.
    this.rows.set(transfer, row);
    this.el.append(row.el);
    this.resized();
    const reply = await host.request('files.copy', { ...params, transfer });
    if ('ok' in reply) {
      row.finish();
      // Not awaited: the caller learns of the copy at once. If the row is closed before the time
      // is up, the second remove() finds nothing and only measures again.
      setTimeout(() => this.remove(transfer), DONE_MS);
      return true;
    }
    // A stopped copy goes without a word; any other failure stays until it is closed.
    if (reply.err.code === 'cancelled') this.remove(transfer);
    else {
      row.fail(reply.err.msg);
      // The message takes the place of the bar, which can change the height of the row.
      this.resized();
    }
    return false;
  }

  /** A copy of another window has no row here. */
  progress({ transfer, bytes, total }: Progress): void {
    this.rows.get(transfer)?.progress(bytes, total);
  }

  get state() {
    return [...this.rows.values()].map(({ state }) => state);
  }

  private remove(transfer: string): void {
    this.rows.get(transfer)?.el.remove();
    this.rows.delete(transfer);
    this.resized();
  }

  /** Other notices of the canvas stand above. */
  private resized(): void {
    // Set before the height is read, so that the measure fits what is shown now.
    this.el.hidden = this.rows.size === 0;
    this.el.parentElement?.style.setProperty('--transfers', `${this.el.offsetHeight}px`);
  }
}
