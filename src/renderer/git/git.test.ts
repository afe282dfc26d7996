/*
 * Checks the wording and the small decisions behind the git sheets as plain function calls,
 * without a page or a running git. Two tables feed explain and successText, one test for each row,
 * and the later tests build branches and merge plans from small factories. The expected texts are
 * in Portuguese, so they hold only while t gives that language.
 */
import { expect, test } from 'vitest';
import { repository } from '../../../test/file-trees.ts';
import type { GitAction } from '../../shared/git-actions.ts';
import type { GitBranch } from '../../shared/git.ts';
import { branchNameProblem } from './branch-names.ts';
import { explain, successText } from './git-texts.ts';
import { endsOf, explanation, mergeAction, mergeLabel, takeProblem, type MergePlan } from './merge-plan.ts';
import { relativeTime } from './relative-time.ts';

const push: GitAction = { kind: 'push' };
/**
 * The message has a body after its first line, so the success text can show that only “Um” is
 * quoted.
 */
const commit: GitAction = { kind: 'commit', paths: ['a'], message: 'Um\n\ndois', all: false };

/**
 * The texts are matched with toContain, so a row may give just the start of a long one. The first
 * output fits two reasons and pins their order; the second is in capitals; the empty ones reach
 * the fallback, where a branch that is also published counts as a network action.
 */
const failures: [output: string, action: GitAction, text: string][] = [
  ['ssh: connection timed out', push, 'Não deu para chegar ao servidor do git. Confira a rede e o endereço do remoto.'],
  ['FATAL: COULD NOT READ USERNAME', push, 'O git pediu usuário e senha (HTTPS)'],
  ['', push, 'Nada foi feito no remoto.'],
  ['', commit, 'O git recusou; nada mudou.'],
  ['', { kind: 'newBranch', name: 'a', switchTo: true, publish: true }, 'Nada foi feito no remoto.'],
];
for (const [output, action, text] of failures) {
  test(`“${output}” after ${action.kind} is explained`, () => expect(explain(output, action)).toContain(text));
}

/**
 * One status stands for both before and after, so the 3 commits ahead are still there when the
 * push text is made.
 */
const { status } = repository({}, {}, { ahead: 3, upstream: 'origin/main' });
/**
 * These texts are compared whole. The discard row names the same path in both lists and must count
 * it once.
 */
const successes: [action: GitAction, output: string, text: string][] = [
  [push, '', 'Push feito: 3 commits enviados para origin/main.'],
  [{ kind: 'pull' }, 'Already up to date.', 'Pull: main já estava em dia.'],
  [commit, '', 'Commit feito em main: “Um”.'],
  [
    { kind: 'newBranch', name: 'x', switchTo: true, publish: true },
    '',
    'Branch x criada e em uso, publicada no remoto.',
  ],
  [{ kind: 'discard', tracked: ['a'], new: ['a'] }, '', 'Mudanças descartadas em 1 arquivo.'],
];
for (const [action, output, text] of successes) {
  test(`a ${action.kind} tells what it did`, () => expect(successText(action, status, status, output)).toBe(text));
}

test('a discard does not count files that have stayed as they were', () => {
  // Of two files, one left gives a count of 1 and the singular; two left give the empty text.
  const told = (left: number) =>
    successText({ kind: 'discard', tracked: ['a', 'b'], new: [] }, status, status, '', left);
  expect([told(1), told(2)]).toEqual(['Mudanças descartadas em 1 arquivo.', '']);
});

const branch = (name: string, isRemote = false): GitBranch => ({
  name,
  isRemote,
  isCurrent: false,
  upstream: null,
  date: null,
});

test('names that git or the repository refuses', () => {
  const wrong = ['a b', 'a..b', '-a', 'a/', 'a.lock', 'a~', 'a^', 'a:b', 'a?', 'a*', 'a[', 'a\\b'];
  // The name is passed as the message of expect, so a failure says which of them got through.
  for (const name of wrong) expect(branchNameProblem(name, []), name).toMatch(/^Nome inválido/);
  const branches = [branch('main'), branch('origin/dev', true)];
  expect(branchNameProblem('main', branches)).toBe('Já existe uma branch main.');
  // An empty name gives an empty text and not null: it cannot be used, yet there is nothing to
  // complain about.
  expect(branchNameProblem('', branches)).toBe('');
  // A remote branch does not take the name: origin/dev is in the list and is still free for a
  // local one.
  for (const name of ['feature/a', 'origin/dev']) expect(branchNameProblem(name, branches)).toBeNull();
});

/**
 * A plan with nothing against it except that no other branch is chosen; a test overrides just the
 * fields that it is about.
 */
const plan = (fields: Partial<MergePlan>): MergePlan => ({
  way: 'take',
  current: 'pix',
  other: null,
  changes: 0,
  ...fields,
});

test('a branch is taken to a remote one, under the name that it has here', () => {
  const taken = plan({ other: branch('origin/dev', true) });
  const ends = endsOf(taken)!;
  expect(mergeLabel(taken)).toBe('Levar para dev');
  expect(explanation(taken, ends, 1)).toMatch(/^Leva o commit de pix para origin\/dev\. O app troca para dev,/);
  // noFastForward goes in as false and comes out as true, because a message needs a merge commit
  // to hold it. The action keeps the full remote name, while the label shows dev.
  expect(mergeAction(taken, ends, 'Pix', false)).toEqual({
    kind: 'merge',
    branch: 'pix',
    noFastForward: true,
    message: 'Pix',
    into: { name: 'origin/dev', isRemote: true },
  });
});

test('without a branch, or with changes, nothing is taken elsewhere; others may still come', () => {
  const other = branch('main');
  expect(takeProblem(plan({ other, current: null }))).toMatch(/^Sem branch atual/);
  expect(endsOf(plan({ other, current: null }))).toBeNull();
  expect(takeProblem(plan({ other, changes: 1 }))).toMatch(/^Você tem 1 mudança sem commit/);
  const brought = plan({ way: 'bring', other, current: null, changes: 1 });
  // Bringing a branch in is stopped neither by a detached HEAD nor by the uncommitted change; HEAD
  // then stands in for the missing branch name.
  expect([takeProblem(brought), endsOf(brought)]).toEqual([null, { from: 'main', into: 'HEAD' }]);
  expect(explanation(brought, endsOf(brought)!, 0)).toMatch(/^HEAD já tem tudo de main\. Se houver/);
});

test('half a day counts up', () => {
  const now = 1e9;
  // 36 hours are 1.5 days, and Math.round takes halves upwards: -1.5 becomes -1, yesterday, while
  // 1.5 becomes 2, the day after tomorrow.
  expect([-36, 36].map((hours) => relativeTime(now + hours * 3600, now))).toEqual(['ontem', 'depois de amanhã']);
  expect(relativeTime(null)).toBe('');
});
