// The lid's action in the power plans of Windows, which a person may change without being an administrator. Each plan has
// one action for mains power and one for the battery; 0 does nothing. The steps say which command comes next, and whoever
// runs them may wait for it or not.
import type { RunResult } from './run-program.ts';

export interface LidAction {
  ac: number;
  dc: number;
}

type Command = readonly [flag: string, ...args: string[]];
export type Steps<T> = Generator<Command, T, RunResult>;

const LID = ['SUB_BUTTONS', 'LIDACTION'] as const;
const GUID = /[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}/i;

export const UNREADABLE = 'powercfg: não deu para ler a ação da tampa';

export const parseActiveScheme = (output: string): string | null => GUID.exec(output)?.[0].toLowerCase() ?? null;

/** The labels are in the system's language, so only the values at the line ends count; the lid's come last. */
export function parseLidAction(output: string): LidAction | null {
  const values = [...output.matchAll(/0x([\da-f]{8})[^\S\n]*$/gim)].map(([, digits]) => parseInt(digits!, 16));
  const [ac, dc] = values.slice(-2);
  return ac === undefined || dc === undefined ? null : { ac, dc };
}

export async function run<T>(steps: Steps<T>, ask: (command: Command) => Promise<RunResult>): Promise<T> {
  let step = steps.next();
  while (!step.done) step = steps.next(await ask(step.value));
  return step.value;
}

export function runSync<T>(steps: Steps<T>, ask: (command: Command) => RunResult): T {
  let step = steps.next();
  while (!step.done) step = steps.next(ask(step.value));
  return step.value;
}

export function* activeScheme(): Steps<string | null> {
  const { code, stdout } = yield ['/getactivescheme'];
  return code === 0 ? parseActiveScheme(stdout) : null;
}

export function* lidAction(scheme: string): Steps<LidAction | null> {
  const { code, stdout } = yield ['/qh', scheme, ...LID];
  return code === 0 ? parseLidAction(stdout) : null;
}

/** A side that is left out keeps its action. Answers what went wrong, or null. */
export function* setLidAction(scheme: string, { ac, dc }: Partial<LidAction>): Steps<string | null> {
  const commands: Command[] = [];
  if (ac !== undefined) commands.push(['/setacvalueindex', scheme, ...LID, String(ac)]);
  if (dc !== undefined) commands.push(['/setdcvalueindex', scheme, ...LID, String(dc)]);
  if ((yield* activeScheme()) === scheme.toLowerCase()) commands.push(['/setactive', scheme]); // it takes effect only so
  for (const command of commands) {
    const { code, stdout, stderr } = yield command;
    if (code !== 0) return (stdout + stderr).trim() || `powercfg ${command[0]} (${code})`;
  }
  return null;
}

/** A side that the person has changed meanwhile keeps what they chose. Answers what went wrong, or null. */
export function* giveBack(scheme: string, before: LidAction): Steps<string | null> {
  const now = yield* lidAction(scheme);
  if (!now) {
    const active = yield* activeScheme();
    return active && active !== scheme ? null : UNREADABLE; // a deleted plan has taken its action with it
  }
  const ac = now.ac === 0 && before.ac !== 0;
  const dc = now.dc === 0 && before.dc !== 0;
  if (!ac && !dc) return null;
  return yield* setLidAction(scheme, { ...(ac && { ac: before.ac }), ...(dc && { dc: before.dc }) });
}
