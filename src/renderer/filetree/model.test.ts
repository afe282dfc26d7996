/*
 * Checks TreeModel by feeding it listings and git reports by hand, with no window or machine
 * behind it. modelOf builds a model that has received its first listing, the tests send later ones
 * through receive and receiveGit, and rows turns the result into text to compare. What a call
 * returns depends on what came before it, so the steps within a test cannot be reordered.
 */
import { expect, test } from 'vitest';
import { listing, repository, tree } from '../../../test/file-trees.ts';
import type { FileTree } from '../../shared/card-specs.ts';
import type { Listing } from '../../shared/files.ts';
import { TreeModel } from './model.ts';

/**
 * null stands for a folder that does not open, an empty list for one that opens and holds nothing.
 */
type Folders = Readonly<Record<string, readonly string[] | null>>;

/**
 * An empty array is truthy in JavaScript, so it still becomes a listing; only null passes through
 * as null.
 */
const listings = (folders: Folders): Map<string, Listing | null> =>
  new Map(Object.entries(folders).map(([folder, names]) => [folder, names && listing(folder, ...names)]));

function modelOf(folders: Folders, spec: Partial<FileTree> = {}): TreeModel {
  const model = new TreeModel(tree(spec));
  model.receive(listings(folders));
  return model;
}

/** The rows as a person reads them: depth, an open folder's "v", what git says, a deleted file's "x". */
const rows = (model: TreeModel): string[] =>
  model.rows().map(({ item, level, expanded }) => {
    // This is null until a git report has come, so rows before that carry no word after the name.
    const change = model.change(item);
    return `${'  '.repeat(level)}${expanded ? 'v ' : ''}${item.entry.name}${change ? ` ${change}` : ''}${item.ghost ? ' x' : ''}`;
  });

// Each step is compared with the listing just before it, entry by entry at the same index. The
// last step sends the same two entries turned round, so the order alone makes the difference.
test('a folder counts as changed when one of its items, or their order, differs', () => {
  const model = modelOf({ '/p': ['a/', 'b.txt:1'] });
  const receive = (...names: string[]) => [...model.receive(listings({ '/p': names }))];
  expect(receive('a/', 'b.txt:1')).toEqual([]);
  expect(receive('a/', 'b.txt:2')).toEqual(['/p']);
  expect(receive('a', 'b.txt:2')).toEqual(['/p']);
  const turned = listing('/p', 'a', 'b.txt:2');
  const entries = turned.entries.toReversed();
  expect([...model.receive(new Map([['/p', { ...turned, entries }]]))]).toEqual(['/p']);
});

// Folder "/p/ab" begins with the text "/p/a" but does not lie in it, so it has to stay open in all
// three cases.
test('an open folder that is gone, or no longer opens, is forgotten with all it held', () => {
  const spec = { expanded: ['/p/a', '/p/a/b', '/p/ab'] };
  const open: Folders = { '/p': ['a/', 'ab/'], '/p/a': ['b/'], '/p/a/b': ['c'], '/p/ab': [] };
  // Three ways to lose "/p/a": its parent no longer lists it, it does not open, or a file now has
  // its name.
  const gone: Folders[] = [{ '/p': ['ab/'] }, { '/p/a': null }, { '/p': ['a', 'ab/'] }];
  for (const now of gone) {
    const model = modelOf(open, spec);
    expect(model.receive(listings(now))).toContain('/p');
    // Only the topmost folder is told of, though "/p/a/b" was open as well and goes with it.
    expect(model.forgotten).toEqual(['/p/a']);
    expect(model.spec.expanded).toEqual(['/p/ab']);
    expect([...model.children.keys()]).toEqual(['/p', '/p/ab']);
  }
  // A folder that was neither listed nor expanded held nothing, so its going is not reported.
  const model = modelOf({ '/p': ['closed/'] });
  model.receive(listings({ '/p': [] }));
  expect(model.forgotten).toEqual([]);
});

test('deleted files show among the others, until they are back', () => {
  const model = modelOf({ '/p': ['src/', 'c.ts'], '/p/src': ['z.ts'] }, { expanded: ['/p/src'] });
  // Two of these never become rows: ".env" is hidden, and "gone" is no listed folder, so the walk
  // does not reach it.
  const git = repository({ 'b.ts': 'deleted', 'src/a.ts': 'deleted', '.env': 'deleted', 'gone/x.ts': 'deleted' });
  expect(model.receiveGit(git)).toBe(true);
  // Reports are compared by their JSON text, so an equal copy is no news even though it is another
  // object.
  expect(model.receiveGit(structuredClone(git))).toBe(false);
  expect(rows(model)).toEqual(['v src modified', '  a.ts deleted x', '  z.ts', 'b.ts deleted x', 'c.ts']);
  // The report still says deleted, but a listed file takes the place of the ghost with its name,
  // so the "x" goes.
  model.receive(listings({ '/p': ['src/', 'b.ts', 'c.ts'] }));
  expect(rows(model)).toContain('b.ts deleted');
});

test('a file that is deleted while only changes show is one that git misses', () => {
  const model = modelOf({ '/p': ['a.ts'] }, { viewMode: 'changed' });
  model.receiveGit(repository({ 'a.ts': 'modified' }));
  // The listing comes first, while git still says modified. The later report must then bring the
  // file back as a ghost.
  model.receive(listings({ '/p': [] }));
  model.receiveGit(repository({ 'a.ts': 'deleted' }));
  expect(rows(model)).toEqual(['a.ts deleted x']);
});

// Only "b/two.ts" is marked as still holding conflict markers. So "a/one.ts" and its folder fall
// back to modified, while "b" stays conflicted through the marked file inside it.
test('a conflict whose markers are gone is a modification, for its folders too', () => {
  const changes = { 'a/one.ts': 'conflicted', 'b/two.ts': 'conflicted' } as const;
  const model = modelOf({ '/p': ['a/', 'b/'], '/p/a': ['one.ts'] }, { expanded: ['/p/a'] });
  model.receiveGit(repository(changes, { marked: ['b/two.ts'], merging: 'x' }));
  expect(rows(model)).toEqual(['v a modified', '  one.ts modified', 'b conflicted']);
});

test('the changed files show alone, with the folders that lead to them, listed or not', () => {
  const changes = { 'app/src/deep/new.ts': 'untracked', 'app/.env': 'deleted', 'app/lib/': 'untracked' } as const;
  const git = repository({ ...changes, 'other/x.ts': 'modified', 'app/log': 'ignored' }, { prefix: 'app/' });
  // The same folder in several spellings: with a separator at its end, as a Windows path, and as
  // the home folder.
  for (const root of ['/p/app', '/p/app/', 'C:\\app', '~']) {
    const model = new TreeModel(tree({ root, viewMode: 'changed' }));
    // Only "readme.md" is listed, so the rows for "src", "deep" and "new.ts" can come from the
    // report alone.
    model.receive(new Map([[root, listing(root, 'readme.md')]]));
    expect(rows(model)).toEqual(['readme.md']); // without a report everything shows
    model.receiveGit(git);
    const all = ['v src modified', '  v deep modified', '    new.ts untracked', '.env deleted x'];
    // The "lib" row is taken out before comparing, so its look is not fixed here. The row for
    // ".env" shows although it is a hidden name.
    expect(rows(model).filter((row) => !row.startsWith('lib'))).toEqual(all);
    const [folder] = model.rows();
    model.collapsed.add(folder!.item.entry.path);
    expect(rows(model)[0]).toBe('src modified');
  }
});

// "Item1" is found although its folder "B" is closed. Case and outer spaces do not count, and 2
// sorts before 10.
test('the filter finds every listed item by its name, in one list', () => {
  const model = modelOf({ '/p': ['B/', 'item10', 'item2', '.item'], '/p/B': ['Item1'] });
  model.filter = ' ITEM ';
  expect(rows(model)).toEqual(['Item1', 'item2', 'item10']);
  // The sorted list is kept from the first call; hidden names are filtered after it, so this works
  // without a new listing.
  model.spec = { ...model.spec, showsHidden: true };
  expect(rows(model)).toContain('.item');
});
