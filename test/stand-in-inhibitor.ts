// A program in place of the one that asks the login manager for locks: a lock is a file, which stands as long as the
// program that asked for it runs.
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const script = (folder: string): string => `#!/bin/sh
cd '${folder}'
if [ "$1" = --list ]; then cat *.lock; exit; fi
if [ -f refusal ]; then cat refusal >&2; exit 1; fi
what=\${1#--what=}
while [ "\${1#--}" != "$1" ]; do shift; done
trap 'rm -f $$.lock; exit' TERM
echo "Kestrun 1000 ana $$ app $what agents block" > $$.lock
"$@" &
wait
rm -f $$.lock
`;

export class StandInInhibitor {
  readonly folder = mkdtempSync('/tmp/kest-locks-');
  readonly program = join(this.folder, 'inhibit');

  constructor() {
    writeFileSync(this.program, script(this.folder), { mode: 0o755 });
  }

  /** What each lock keeps from happening. */
  get locks(): string[] {
    const files = readdirSync(this.folder).filter((name) => name.endsWith('.lock'));
    return files.map((name) => readFileSync(join(this.folder, name), 'utf8').split(' ')[5] ?? '');
  }

  /** From now on the system refuses, with this text; null lets it grant locks again. */
  refuse(text: string | null): void {
    const file = join(this.folder, 'refusal');
    if (text === null) rmSync(file, { force: true });
    else writeFileSync(file, text);
  }

  dispose(): void {
    rmSync(this.folder, { recursive: true, force: true });
  }
}
