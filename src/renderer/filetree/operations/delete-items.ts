/*
 * Deletes items of a tree and then refreshes the folders they lay in. Local items go to the trash
 * without a question first, while a server's need consent. If the trash refuses, the person is
 * asked again about what is left.
 */
import { FilePath } from '../../../shared/file-paths.ts';
import type { FileRef } from '../../../shared/files.ts';
import type { ErrorRecord } from '../../../shared/protocol.ts';
import { t } from '../../base/i18n.ts';
import type { FileTreeCard } from '../card.ts';
import { openAmong, settled } from '../pane/open-file-moves.ts';
import { confirmDeletion } from './file-questions.ts';
import { ask, failureOf } from './operation.ts';

/** To the trash here; for good on a server, and where the trash refuses, once the person has agreed. */
export async function deleteItems(card: FileTreeCard, refs: readonly FileRef[]): Promise<void> {
  const { host } = card;
  const { target } = card.spec;
  // Open files among the items are settled before anything else; a refusal there ends it.
  if (refs.length === 0 || !(await settled(card, refs))) return;
  const paths = refs.map(({ path }) => path);
  const agreed = (items: readonly string[], noTrash?: boolean) =>
    confirmDeletion(items.map(FilePath.name), host.machineName(target), noTrash);

  const isLocal = target.kind === 'local';
  if (!isLocal && !(await agreed(paths))) return;
  let failure = failureOf(await ask(card, { op: isLocal ? 'trash' : 'delete', paths }, target));
  let cancelled = false;
  if (isLocal && failure?.code === 'notrash') {
    const left = leftBy(failure, paths);
    cancelled = !(await agreed(left, true));
    // A cancelled question is no failure: clearing it avoids the error message, and the flag keeps
    // the open file from being closed.
    failure = cancelled ? null : failureOf(await ask(card, { op: 'delete', paths: left }, target));
  }
  if (failure) host.toast(t('Não consegui excluir: %@', failure.msg), 'error');
  else if (!cancelled) openAmong(card, refs)?.close();
  // This runs after a failure or a cancel too, as the trash may have taken some of the items.
  host.refreshTrees([...new Set(paths.map(FilePath.parent))], target);
}

/** The items that the trash has not taken. */
const leftBy = ({ paths }: ErrorRecord, asked: readonly string[]): readonly string[] =>
  paths && paths.length > 0 ? paths : asked;
