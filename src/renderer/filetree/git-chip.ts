/*
 * Turns a git report into the look of the chip: a merge in progress gives a fixed warning look,
 * otherwise the parts grow with what the status holds.
 */
import type { GitReport } from '../../shared/git.ts';
import { t } from '../base/i18n.ts';
import type { ChipLook, ChipPart } from './chip.ts';

const SHORT_ID = 7;

/** The branch, and what waits in it. `busy` tells of the git action that runs now. */
export function gitChipLook({ merging, status }: GitReport, busy: string | null): ChipLook {
  const { branch, oid, ahead, behind } = status;
  // A detached HEAD goes by the first seven characters of its commit, and without a commit by
  // `HEAD`.
  const name = branch ?? oid?.slice(0, SHORT_ID) ?? 'HEAD';
  const running = busy !== null;
  if (merging !== null) {
    const help = busy ?? t('Merge de %@ em andamento: abortar ou concluir', merging);
    return {
      symbol: 'warning',
      parts: [
        { text: name, tone: 'removed' },
        { text: '· merge', tone: 'removed' },
      ],
      help,
      danger: true,
      busy: running,
    };
  }
  const count = Object.keys(status.changes).length;
  const parts: ChipPart[] = [{ text: name }];
  // On `main` with one change and two commits ahead, the parts read `main`, `1`, `↑2`; a running
  // action's text replaces this help altogether.
  const help = [`${t('Branch %@', name)}: ${count} ${count === 1 ? t('mudança') : t('mudanças')}`];
  if (count > 0) parts.push({ text: String(count), tone: 'count' });
  if (ahead > 0) {
    parts.push({ text: `↑${ahead}`, tone: 'secondary' });
    help.push(t('%lld para enviar', ahead));
  }
  if (behind > 0) {
    parts.push({ text: `↓${behind}`, tone: 'secondary' });
    help.push(t('%lld para trazer', behind));
  }
  return { symbol: 'branch', parts, help: busy ?? help.join(', '), busy: running };
}
