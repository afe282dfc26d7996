/*
 * Gathers the undo entries and the paste entry, each only if available, and opens the menu if
 * there is at least one. The menu waits for `canPaste`, so it opens after that answer.
 */
import { report } from '../../../shared/report.ts';
import type { Point } from '../../../shared/workspace.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import { showMenu, type MenuEntry } from '../../ui/menu.ts';
import type { Parts } from '../parts.ts';

/** The menu of the empty canvas. */
export async function emptyMenu(
  { canvas, copies, undo }: Parts<'canvas' | 'copies' | 'undo'>,
  at: Point,
): Promise<void> {
  const entries: MenuEntry[] = has('undo') ? undo.menu() : [];
  if (copies.available) {
    if (entries.length > 0) entries.push('separator');
    entries.push({
      label: t('Colar'),
      hint: 'Ctrl\u2009V',
      disabled: !(await copies.canPaste()),
      // The board is read at the click, so pasting goes to the one current then.
      run: () => canvas.current && void copies.paste(canvas.current).catch(report),
    });
  }
  if (entries.length > 0) showMenu(entries, { at, name: 'canvas' });
}
