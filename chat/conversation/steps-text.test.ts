/*
 * Checks that the engine's step words become one phrase in three languages, once for finished
 * steps and once for the step under way.
 */
import { expect, test, vi } from 'vitest';
import { stepsLabel, stepNow } from '../../src/engine/chat/step-words.ts';
import type { ChatTool } from '../../src/shared/chat.ts';

const tool = (name: string, input: object): ChatTool => ({ name, input, status: 'done' }) as unknown as ChatTool;
const read = (file_path: string) => tool('Read', { file_path });
const run = tool('Bash', { command: 'make test' });

test.each([
  ['en', 'read 2 files, ran 1 command and edited sal e ovo.txt', 'running make test'],
  ['es', 'leyó 2 archivos, ejecutó 1 comando y editó sal e ovo.txt', 'ejecutando make test'],
  ['pt-BR', 'leu 2 arquivos, rodou 1 comando e editou sal e ovo.txt', 'rodando make test'],
])('the page tells an agent’s steps in its own language: %s', async (lang, done, now) => {
  // The module is loaded afresh for each case, after `location` is stubbed, so that what reads the
  // language while loading finds this one.
  vi.resetModules();
  vi.stubGlobal('location', { search: `?lang=${lang}` });
  const { stepsText } = await import('./steps-text.ts');
  const steps = [read('a.ts'), read('b.ts'), run, tool('Edit', { file_path: 'sal e ovo.txt' })];
  // Only the first phrase is lowered, as it starts with a capital.
  expect([stepsText(stepsLabel(steps)).toLowerCase(), stepsText(stepNow(run))]).toEqual([done, now]);
});
