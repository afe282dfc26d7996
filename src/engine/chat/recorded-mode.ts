// The permission mode that an agent's own record of a conversation tells: in the terminal the person changes it without a word to
// this program.
import { CODEX_MODES } from '../agents/choices.ts';
import { machineFiles } from '../agents/local-files.ts';
import type { Machine } from '../terminals/machine.ts';

export interface RecordedMode {
  readonly mode: string;
  /** Milliseconds since 1970. */
  readonly at: number;
}

const CUT = {
  from: 'end',
  bytes: 262_144,
  lines: '"permissionMode":"|"type": ?"turn_context"',
  longest: 20_000,
} as const;

/** Oldest first, one for each of the last messages. */
export async function recordedModes(machine: Machine, path: string): Promise<RecordedMode[]> {
  const found = await machineFiles(machine).lines([path], CUT);
  return found.get(path)!.flatMap((line) => {
    const mode = /"permissionMode":"(\w+)"/.exec(line)?.[1] ?? codexMode(line);
    const at = Date.parse(/"timestamp": ?"([^"]+)"/.exec(line)?.[1] ?? '');
    return mode && at ? { mode, at } : [];
  });
}

function codexMode(line: string): string | undefined {
  const sandbox = /"sandbox_policy": ?\{"type": ?"([a-z-]+)"/.exec(line)?.[1];
  return Object.entries(CODEX_MODES).find(([, mode]) => mode.sandbox === sandbox)?.[0];
}
