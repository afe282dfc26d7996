// Pictures of pages that agents have asked for. An agent gets the path of a file, and looks at it right away.
import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../shared/report.ts';
import { fieldsOf } from '../../shared/validate.ts';

const KEPT_MS = 24 * 3600_000;

export class Pictures {
  private readonly folder: string;

  /** `folder`: the engine's folder of data. */
  constructor(folder: string) {
    this.folder = join(folder, 'portal-pictures');
  }

  /** Answers the path. */
  save(answer: unknown): string {
    const { png } = fieldsOf(answer);
    if (typeof png !== 'string' || png === '') throw new Error('the page gave no picture');
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    attempt(() => this.dropOld());
    const path = join(this.folder, `${randomUUID()}.png`);
    writeFileSync(path, Buffer.from(png, 'base64'), { mode: 0o600 });
    return path;
  }

  private dropOld(): void {
    for (const name of readdirSync(this.folder)) {
      const path = join(this.folder, name);
      if (Date.now() - statSync(path).mtimeMs > KEPT_MS) rmSync(path);
    }
  }
}
