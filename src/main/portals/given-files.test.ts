/*
 * Takes one `GivenFiles` through a press, a question and a refusal, with `give` playing the
 * browser and real files in a temporary folder. Each `ask` stays open until the test calls its
 * stored resolver, so the test decides when the person answers.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, assert, test } from 'vitest';
import { GivenFiles } from './given-files.ts';

const home = mkdtempSync(join(tmpdir(), 'kest-given-'));
afterAll(() => rmSync(home, { recursive: true }));

test('a page gives one file for each press, and asks before it gives more', async () => {
  const [arrivals, folder] = [join(home, 'arrivals'), join(home, 'folder')];
  mkdirSync(arrivals);
  const cancelled: string[] = [];
  const files = new GivenFiles({
    ...{ arrivals, folder, show() {}, cancel: (id) => cancelled.push(id) },
    failed: (error) => assert.fail(String(error)),
  });
  const questions: ((allowed: boolean) => void)[] = [];
  const give = (id: string, state: 'running' | 'done') => {
    if (state === 'done') writeFileSync(join(arrivals, id), id);
    files.take({ id, name: `${id}.zip`, state, received: 1, total: 1 }, () => new Promise((ok) => questions.push(ok)));
  };
  // A timer runs after the pending promise callbacks, so the answer has reached the files and
  // `asking` is null again.
  const settled = () => new Promise((resolve) => setTimeout(resolve));

  files.invite();
  for (const id of ['a', 'b', 'c']) give(id, 'running');
  for (const id of ['a', 'b']) give(id, 'done');
  // The press was spent on a; b is whole but stays in arrivals until the question is answered.
  assert.deepEqual(readdirSync(folder), ['a.zip']);
  questions[0]!(true);
  await settled();
  assert.deepEqual(readdirSync(folder), ['a.zip', 'b.zip']);

  give('d', 'running');
  questions[1]!(false);
  await settled();
  assert.deepEqual(cancelled, ['d']);
  give('d', 'done'); // it was faster
  assert.deepEqual(readdirSync(arrivals), []);
  assert.lengthOf(questions, 2);

  for (let index = 0; index < 200; index++) give(`flood-${index}`, 'running');
  // Ten of the flood wait and 190 are cancelled at once; with d that makes 191. The unfinished c
  // is allowed, so it takes no waiting place.
  assert.lengthOf(cancelled, 191);
});
