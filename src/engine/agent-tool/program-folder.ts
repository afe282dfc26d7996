// The folder in which agents on this computer find our programs before its own.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { WithTools } from '../agents/agent-starts.ts';
import { quoted } from '../quoted.ts';

/** The shell's start-up files make up the path, so it is changed behind them. */
export const findingFirst = (folder: string, command: readonly string[]): WithTools => ({
  command: ['sh', '-c', 'PATH=$0:$PATH; export PATH; exec "$@"', folder, ...command],
  env: {},
});

export class ProgramFolder {
  readonly path: string;

  /** `data`: the engine's folder of data. */
  constructor(data: string) {
    this.path = join(data, 'agent-tools');
  }

  /** `line`: what the program runs, before the arguments that it is given. */
  write(name: string, line: readonly string[]): void {
    mkdirSync(this.path, { recursive: true, mode: 0o700 });
    const text = `#!/bin/sh\nexec ${line.map((word) => quoted(word, 'sh')).join(' ')} "$@"\n`;
    writeFileSync(join(this.path, name), text, { mode: 0o700 });
  }

  with(command: readonly string[]): WithTools {
    return findingFirst(this.path, command);
  }
}
