/*
 * Gives the two slowest size checks their names and amounts; the helpers do the work and fail by
 * throwing.
 */
import { test } from 'vitest';
import { echoBesideLargeFolder } from './large-folder.ts';
import { showLargeFiles } from './large-files.ts';

test('a terminal answers as quickly beside a tree of 200,000 files', () => echoBesideLargeFolder(200_000));
test('a PDF of 90 MB, a film of 500 MB and 150 MB of copied text do not cut the window off', () => showLargeFiles());
