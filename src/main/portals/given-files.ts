// Files that the pages of a card give. Each press in a page invites one; before it gives more the person is asked, as in any
// browser. Until then they wait where nobody sees them.
import { rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { PortalDownload } from '../../shared/portal-bridge.ts';
import type { GuestDownload } from '../../shell/index.ts';
import { keepDownload } from './downloads.ts';

/** More than these are refused while the person has not answered. */
const MOST_WAITING = 10;

export interface GivenFilesHost {
  /** Where the browser leaves them, each under its id. */
  readonly arrivals: string;
  /** Where the person has them. */
  readonly folder: string;
  show(download: Omit<PortalDownload, 'guest'>): void;
  cancel(id: string): void;
  failed(error: unknown): void;
}

interface Given {
  latest: GuestDownload;
  leave: 'waits' | 'allowed' | 'refused';
}

export class GivenFiles {
  private readonly host: GivenFilesHost;
  private readonly files = new Map<string, Given>();
  private invited = false;
  private asking: Promise<boolean> | null = null;

  constructor(host: GivenFilesHost) {
    this.host = host;
  }

  /** The person has done something that may bring a file. */
  invite(): void {
    this.invited = true;
  }

  /** `ask`: whether the page may give files by itself. */
  take(latest: GuestDownload, ask: () => Promise<boolean>): void {
    const known = this.files.get(latest.id);
    if (known) {
      known.latest = latest;
      return this.tell(known);
    }
    const waiting = [...this.files.values()].filter(({ leave }) => leave === 'waits').length;
    const file: Given = { latest, leave: this.invited ? 'allowed' : waiting < MOST_WAITING ? 'waits' : 'refused' };
    this.invited = false;
    this.files.set(latest.id, file);
    this.tell(file);
    if (file.leave !== 'waits') return;
    const answer = (allowed: boolean) => {
      file.leave = allowed ? 'allowed' : 'refused';
      this.tell(file);
    };
    this.asking ??= ask().finally(() => (this.asking = null)); // one question for all that wait
    this.asking.then(answer, () => answer(false));
  }

  private tell({ latest, leave }: Given): void {
    const { arrivals, cancel, failed, folder, show } = this.host;
    const arrived = join(arrivals, latest.id);
    if (leave === 'waits') return;
    if (latest.state !== 'running') this.files.delete(latest.id);
    if (leave === 'refused') return latest.state === 'running' ? cancel(latest.id) : rmSync(arrived, { force: true });
    const shown = { ...latest, path: '' };
    if (latest.state === 'done') {
      try {
        shown.path = keepDownload(arrived, folder, latest.name);
        shown.name = basename(shown.path);
      } catch (error) {
        failed(error);
        shown.state = 'failed';
      }
    }
    show(shown);
  }
}
