/*
 * Checks the wording of steps from end to end: tools go through the engine's `stepsDone` and
 * `activityOf`, and the page's words are compared in three languages.
 */
import { expect, test, vi } from 'vitest';
import { activityOf, stepsDone } from '../src/engine/chat/steps.ts';
import type { ChatTool } from '../src/shared/chat.ts';

const tool = (name: string, input: ChatTool['input']): ChatTool => ({ name, input, status: 'done' });
const read = (file_path: string) => tool('Read', { file_path });
const run = tool('Bash', { command: 'make test' });

test.each([
  ['en', 'Read 2 files, ran 1 command and edited sal e ovo.txt', 'Running make test'],
  ['es', 'Leyó 2 archivos, ejecutó 1 comando y editó sal e ovo.txt', 'Ejecutando make test'],
  ['pt-BR', 'Leu 2 arquivos, rodou 1 comando e editou sal e ovo.txt', 'Rodando make test'],
])('the page tells an agent’s steps in its own language: %s', async (lang, done, now) => {
  // The language comes from the address when the modules load. So they are forgotten, `location`
  // is replaced, and only then is `steps.ts` imported.
  vi.resetModules();
  vi.stubGlobal('location', { search: `?lang=${lang}` });
  const { activityWords, doneWords } = await import('./steps.ts');
  // 'a.ts' is read twice, yet the expected text counts 2 files.
  const steps = [read('a.ts'), read('b.ts'), read('a.ts'), run, tool('Edit', { file_path: 'sal e ovo.txt' })];
  expect([doneWords(stepsDone(steps)), activityWords(activityOf(run))]).toEqual([done, now]);
});
