/*
 * Runs isBegun against an imitation shell whose line changes only 300 ms after a press, once empty
 * and once with a command begun. It checks the answer, and that the line ends as it was.
 */
import { expect, test } from 'vitest';
import { isBegun } from './begun-line.ts';

/** A shell that shows late what was pressed, as on a busy computer. */
function slowShell(line: string) {
  let taken = '';
  const keys: Record<string, () => string> = {
    'C-e': () => line,
    Space: () => `${line} `,
    'C-u': () => ((taken = line), ''),
    'C-y': () => line + taken,
    BSpace: () => line.slice(0, -1),
  };
  const press = (...names: readonly string[]): Promise<void> => {
    // The promise resolves before the keys work, so isBegun has to watch the screen.
    setTimeout(() => names.forEach((name) => (line = keys[name]!())), 300);
    return Promise.resolve();
  };
  const look = () => Promise.resolve({ rows: [`$ ${line}`.trimEnd(), ''], written: [], x: 2 + line.length, y: 0 });
  return { look, press, line: () => line };
}

test.each(['', 'rm -r build'])('at the prompt of a slow shell stands %j, and stays there', async (line) => {
  const shell = slowShell(line);
  expect(await isBegun(shell)).toBe(line !== '');
  // The keys that give the line back are late too.
  await expect.poll(shell.line).toBe(line);
});
