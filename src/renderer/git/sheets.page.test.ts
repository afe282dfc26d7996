/*
 * Opens the commit, branches and stash sheets in a page and works them as a person would, by
 * clicks, typed text and keys. A made-up context takes the place of the window: `git` is the
 * report, `answers` the replies by method name, `failure` what a run gives back, and `ran`
 * collects the actions in order. A test sets these before it opens a sheet, acts, waits for the
 * sheet to close or to show something, and then compares `ran`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { repository } from '../../../test/file-trees.ts';
import type { GitAction } from '../../shared/git-actions.ts';
import type { GitReport } from '../../shared/git.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { currentSheet } from '../ui/sheet.ts';
import { openBranchesSheet } from './branches-sheet.ts';
import { openCommitSheet } from './commit-sheet.ts';
import type { GitSheetContext } from './git-sheet.ts';
import { openStashSheet } from './stash-sheet.ts';

// The sheets about a repository: what they offer, and the action that they hand to the tree.

let git: GitReport;
let ran: GitAction[];
/**
 * What `run` gives back: null for an action that worked, otherwise the output that the sheet
 * shows.
 */
let failure: string | null;
let answers: Record<string, () => EngineReply | Promise<EngineReply>>;

beforeEach(() => {
  ran = [];
  failure = null;
  const writers = [{ provider: 'codex', model: 'm', name: 'Mini' }];
  answers = { 'git.writers': () => ({ ok: { writers } }) }; // asked once in a window's life
});
// The sheet is found through currentSheet, shared by the tests, so one left open by a failed test
// would be in the way of the next.
afterEach(() => currentSheet()?.close());

const context: GitSheetContext = {
  // Read at each call, so a test may put another report into `git` without a new context.
  report: () => git,
  target: { kind: 'local' },
  machine: 'Este computador',
  tasks: null,
  // A method that a test has not prepared gets an error reply, so the sheets also have to open
  // without those details.
  request: async (method) => (await answers[method]?.()) ?? { err: { code: 'x', msg: 'não sei' } },
  run: async (action) => {
    // Recorded before the result is given, so a failed attempt stands in `ran` as well.
    ran.push(action);
    return failure;
  },
  // Goes into the same list as the actions of `run`, which makes the order of commit and push
  // visible.
  push: () => void ran.push({ kind: 'push' }),
};

const find = <T extends HTMLElement>(selector: string): T => currentSheet()!.el.querySelector<T>(selector)!;
const press = (name: string) => find(`[name=${name}]`).click();
function write(name: string, text: string): void {
  const field = find<HTMLInputElement>(`[name=${name}]`);
  // Setting the value fires no event; the one sent next is what tells the sheet about the text.
  field.value = text;
  field.dispatchEvent(new Event('input'));
}
const checks = () => [...currentSheet()!.el.querySelectorAll<HTMLInputElement>('.commit-row input')];
/**
 * Running an action is asynchronous, so the sheet closes some time after the click.
 */
const closed = () => vi.waitFor(() => expect(currentSheet()).toBeUndefined());

test('big files start out of a commit; what the person has decided stays', async () => {
  git = repository(
    { big: 'modified', old: 'deleted', to: 'renamed', x: 'untracked', log: 'ignored' },
    {},
    { renamedFrom: { to: 'from' } },
  );
  let arrive: (reply: EngineReply) => void;
  // The reply is held back until `arrive` is called, which leaves time to act on the sheet while
  // it is still loading.
  answers['git.commitRows'] = () => new Promise((resolve) => (arrive = resolve));
  const opened = openCommitSheet(context);
  // The fourth row: the ignored log has none. The click comes before the sizes and takes x out of
  // the commit.
  checks()[3]!.click(); // x
  arrive!({ ok: { counts: { to: [2, 1] }, sizes: { big: 60e6, x: 1 } } });
  await opened;
  // big is out because of its 60 MB, which came with the reply. x is small and stays out because
  // the person took it out first.
  expect(checks().map(({ checked }) => checked)).toEqual([false, true, true, false]);
  expect(find('.commit-row').textContent).toContain('60 MB · fora do commit');
  expect(find<HTMLButtonElement>('[name=commit]').disabled).toBe(true);
  write('message', ' Um ');
  press('commit-push');
  await closed();
  // A rename hands over both paths, to and from, so that the old name goes in the same commit. The
  // message has lost its blanks, and the push follows the commit.
  expect(ran).toEqual([{ kind: 'commit', paths: ['old', 'to', 'from'], message: 'Um', all: false }, { kind: 'push' }]);
});

test('without a remote the commit is all that is offered', async () => {
  git = repository({ a: 'modified' });
  answers['git.commitRows'] = () => ({ ok: { counts: {}, sizes: {}, remote: false } });
  await openCommitSheet(context);
  expect(find('[name=commit-push]').hidden).toBe(true);
  write('message', 'Um');
  // Ctrl+Enter in the message does what the commit button does.
  find('[name=message]').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true, bubbles: true }));
  await closed();
  expect(ran.map(({ kind }) => kind)).toEqual(['commit']);
});

test('a message that was not used is there again, until its commit is made', async () => {
  git = repository({ a: 'modified' });
  await openCommitSheet(context);
  write('message', 'Conta com centavos');
  failure = 'hook: não';
  press('commit');
  // The sheet stays open after a failure and shows the output.
  await vi.waitFor(() => expect(find('.git-output').textContent).toBe(failure));
  currentSheet()!.close(); // to mend it
  failure = null;
  await openCommitSheet(context);
  // The failed commit left its message behind, even though the sheet was closed in between.
  expect(find<HTMLTextAreaElement>('[name=message]').value).toBe('Conta com centavos');
  press('commit');
  await closed();
  await openCommitSheet(context);
  // This time the commit was made, so nothing is kept.
  expect(find<HTMLTextAreaElement>('[name=message]').value).toBe('');
});

test('a merge takes every tracked file, once no conflict is left', async () => {
  // A conflict is possible with a merge under way and without one. Only the second case needs a
  // typed message, as the merge brings its own; that way the conflict alone is what keeps the
  // button disabled.
  for (const merging of [null, 'pix']) {
    git = repository({ a: 'conflicted', b: 'untracked' }, { merging, marked: ['a'] }); // without one: a stash that came back
    await openCommitSheet(context);
    if (merging === null) write('message', 'Um');
    expect(find('.git-output').textContent).toMatch(/^Ainda há conflito em 1 arquivo/);
    expect(find<HTMLButtonElement>('[name=commit]').disabled).toBe(true);
  }
  // Still listed as conflicted, but no longer in `marked`: the conflict in the file has been dealt
  // with, and the commit may go ahead.
  git = repository({ a: 'conflicted', b: 'untracked' }, { merging: 'pix' });
  await openCommitSheet(context);
  // The tracked file cannot be left out of a merge; the untracked one is still free to choose.
  expect(checks().map(({ disabled }) => disabled)).toEqual([true, false]);
  failure = 'hook: não';
  press('commit');
  await vi.waitFor(() => expect(find('.git-output').textContent).toBe(failure)); // and the sheet stays
  // `all` is true for a merge, and the message is the one that the sheet filled in itself.
  expect(ran).toEqual([{ kind: 'commit', paths: ['a', 'b'], message: 'Merge da branch pix', all: true }]);
});

/**
 * A fresh reply at each call. Fields are left out on purpose in places: main has neither isCurrent
 * nor isRemote.
 */
const branches = () => ({
  ok: {
    branches: [{ name: 'pix', isCurrent: true }, { name: 'main' }, { name: 'origin/dev', isRemote: true }],
  },
});

test('a remote branch is switched to under its short name', async () => {
  git = repository({}, {}, { branch: 'pix' });
  answers['git.branches'] = branches;
  await openBranchesSheet(context, 'checkout');
  const down = () =>
    find('[name=filter]').dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }));
  // The first arrow down lands on pix, which is already checked out, so there is nothing to switch
  // to.
  down(); // the current one
  expect(find<HTMLButtonElement>('[name=primary]').disabled).toBe(true);
  currentSheet()!.el.querySelectorAll<HTMLElement>('.branch-row')[1]!.click();
  expect(find('[name=primary]').textContent).toBe('Trocar para main');
  down();
  expect(find('[name=primary]').textContent).toBe('Trocar para dev');
  press('primary');
  await closed();
  // The button says dev, but the action carries the full remote name along with isRemote.
  expect(ran).toEqual([{ kind: 'checkout', branch: { name: 'origin/dev', isRemote: true } }]);
});

test('a branch of one’s own goes into main, and a suggestion goes with the merge that it is about', async () => {
  git = repository({}, {}, { branch: 'pix' });
  answers['git.branches'] = branches;
  answers['git.mergeCount'] = () => ({ ok: { count: 2 } });
  answers['git.suggest'] = () => ({ ok: { text: 'Traz o pix' } });
  await openBranchesSheet(context, 'merge');
  // Nothing was picked by hand: the sheet chose main by itself. The wait is for the count, which
  // comes after the first drawing.
  await vi.waitFor(() => expect(find('.sheet-message').textContent).toMatch(/^Leva os 2 commits de pix para main\./));
  press('sugerir');
  const text = () => find<HTMLTextAreaElement>('[name=merge-message]').value;
  await vi.waitFor(() => expect(text()).toBe('Traz o pix'));
  expect(find('[name=writer]').textContent).toBe('Codex · Mini');
  const noFastForward = find<HTMLInputElement>('[name=no-ff]');
  // The suggested text forces a merge commit, so the box is ticked and cannot be changed.
  expect([noFastForward.checked, noFastForward.disabled]).toEqual([true, true]);
  find('[data-value=bring]').click();
  // No branch is picked for bringing, so the ends have changed, and the untouched suggestion goes
  // with them.
  expect(text()).toBe('');
  find('[data-value=take]').click();
  press('primary');
  await closed();
  const into = { name: 'main', isRemote: false };
  // Back at taking, main is still the pick. The text does not return, and without it noFastForward
  // is false again, as the person never ticked it.
  expect(ran).toEqual([{ kind: 'merge', branch: 'pix', noFastForward: false, message: '', into }]);
});

test('a stash that was deleted leaves the list, and the sheet stays', async () => {
  git = repository({});
  // The reply holds this very array, so emptying it later changes what the next request gets.
  const stashes = [{ ref: 'stash@{0}', message: 'um' }];
  answers['git.stashes'] = () => ({ ok: { stashes } });
  await openStashSheet(context);
  // Without changes there is nothing to save.
  expect(find<HTMLButtonElement>('[name=save]').disabled).toBe(true);
  // Emptied before the click, so that the list asked for after the deletion is already without the
  // stash.
  stashes.length = 0;
  press('stashDrop');
  await vi.waitFor(() => expect(currentSheet()!.el.textContent).toContain('Nada guardado.'));
  expect(ran).toEqual([{ kind: 'stashDrop', ref: 'stash@{0}' }]);
});
