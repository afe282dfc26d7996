import { parseCwd } from '../../shared/answers.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { parsePaths } from '../../shared/files.ts';
import type { EngineApi } from '../base/api.ts';
import { has } from '../base/features.ts';
import type { TerminalCard } from './card.ts';

/** Where the terminal's session is now; when the engine cannot tell, where it was opened. */
export async function terminalFolder(api: EngineApi, card: TerminalCard): Promise<string | null> {
  const opened = card.node.terminal?.directory ?? null;
  if (!has('terminal.cwd')) return opened;
  const answer = await api.request('terminal.cwd', { workspace: card.workspaceId, node: card.id });
  try {
    return ('ok' in answer && parseCwd(answer.ok)) || opened;
  } catch {
    return opened;
  }
}

/** A server that is away takes much longer, and the person waits for the new card. */
const PATIENCE_MS = 2000;

/**
 * The same as a new card is to show it: the home folder is `~` there. Of a server that does not answer soon it is the folder in
 * which the engine last saw the session.
 */
export async function folderForCopy(api: EngineApi, card: TerminalCard): Promise<string | null> {
  const last = card.node.terminal?.directory ?? null;
  const late = new Promise<typeof last>((resolve) => setTimeout(() => resolve(last), PATIENCE_MS));
  const folder = await Promise.race([terminalFolder(api, card), late]);
  if (!folder?.startsWith('/') || folder === last) return folder;
  const answer = await api.request('files.resolve', { target: card.target, paths: ['~'] });
  return 'ok' in answer ? FilePath.fromHome(folder, parsePaths(answer.ok)) : folder;
}
