import type { DiffLine, FileDiff } from '../../../shared/git.ts';
import { t } from '../../base/i18n.ts';

/** What git would tell of a file that it does not know yet; null for an empty one. */
export function allAdded(text: string): FileDiff | null {
  const texts = text.split('\n');
  if (texts.at(-1) === '') texts.pop();
  const added = texts.length;
  if (added === 0) return null;
  const lines = texts.map((line, index): DiffLine => ({ k: 'a', n: index + 1, t: line }));
  const header = `@@ -0,0 +1,${added} @@ ${t('arquivo novo')}`;
  return { hunks: [{ header, lines }], binary: false, added, removed: 0 };
}
