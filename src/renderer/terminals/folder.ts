import { parseCwd } from '../../shared/answers.ts';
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
