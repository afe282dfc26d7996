// What the person's own shell finds on this computer: many programs stand in folders that only its start-up files name.
import { runProgram, type RunOptions } from './run-program.ts';
import { startCommand } from './terminals/start-command.ts';

/**
 * `look` prints lines that begin with `kestrun:`. A shell whose start-up files wait for something, end it or start another
 * one never comes to that; then the answer is what is found without them.
 */
export async function askShell(shell: string, look: readonly string[], options: RunOptions): Promise<string> {
  const answer = await runProgram(startCommand(shell, look), options).catch(() => null);
  if (answer && /^kestrun:/m.test(answer.stdout)) return answer.stdout;
  return (await runProgram(look, options)).stdout;
}
