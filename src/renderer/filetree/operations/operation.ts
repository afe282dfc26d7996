/*
 * Sends file operations and folder listings to the engine and turns its replies into something the
 * callers can act on. ask is the bare request, for callers that gather failures themselves;
 * operate adds the notice and the refresh. listNow reads one folder and reports its own failure,
 * so a caller that gets null has nothing left to say.
 */
import { parseFilesList, type Listing } from '../../../shared/files.ts';
import type { EngineReply, ErrorRecord } from '../../../shared/protocol.ts';
import type { Target } from '../../../shared/target.ts';
import { parsed, saidText } from '../../base/engine-text.ts';
import { t } from '../../base/i18n.ts';
import type { FileTreeCard } from '../card.ts';

export type Operation =
  | { readonly op: 'rename'; readonly path: string; readonly name: string }
  | { readonly op: 'mkdir' | 'touch'; readonly folder: string; readonly name: string }
  | { readonly op: 'trash' | 'delete'; readonly paths: readonly string[] }
  | { readonly op: 'move'; readonly path: string; readonly into: string; readonly name: string };

export async function ask(card: FileTreeCard, operation: Operation, target: Target): Promise<EngineReply> {
  const reply = await card.host.request('files.op', { target, ...operation });
  // Set on success only: a refused operation does not mark the card.
  if ('ok' in reply) card.filesChanged = true;
  return reply;
}

export const failureOf = (reply: EngineReply): ErrorRecord | null => ('err' in reply ? reply.err : null);

/** Carries it out, tells of a failure, and has every tree list the folders again. True when it was done. */
export async function operate(
  card: FileTreeCard,
  operation: Operation,
  folders: readonly string[],
  target: Target = card.spec.target,
): Promise<boolean> {
  const failure = failureOf(await ask(card, operation, target));
  if (failure) card.host.toast(failure.msg, 'error');
  // Runs after a failure too, so the trees show what the disk holds and not what was hoped for.
  card.host.refreshTrees(folders, target);
  return failure === null;
}

/** What the folder holds now; null after the person was told that it does not open. */
export async function listNow({ host }: FileTreeCard, folder: string, target: Target): Promise<Listing | null> {
  const reply = await host.request('files.list', { target, paths: [folder] });
  const answer = read(reply, folder);
  if (typeof answer !== 'string') return answer;
  host.toast(t('Não consegui abrir %@ em %@: %@', folder, host.machineName(target), answer), 'error');
  return null;
}

/**
 * A string is the reason for a failure, an object the listing; listNow tells them apart by typeof.
 * The reply as a whole can succeed while this folder has its entry under errors, and without a
 * listing or a reason a general text is used.
 */
function read(reply: EngineReply, folder: string): Listing | string {
  const answer = parsed(reply, parseFilesList);
  if ('err' in answer) return answer.err.msg;
  const { folders, errors } = answer.ok;
  const reason = errors?.[folder];
  return folders[folder] ?? (reason ? saidText(reason) : t('Não consegui abrir %@.', folder));
}
