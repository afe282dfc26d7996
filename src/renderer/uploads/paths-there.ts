// Files of any machine, as paths on another one: what does not lie there is copied to it first.

import { FilePath } from '../../shared/file-paths.ts';
import { parsePaths, type FileRef } from '../../shared/files.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import { isRecord } from '../../shared/validate.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { TerminalCard } from '../terminals/card.ts';
import type { Toast } from '../ui/toasts.ts';

export interface CopyHost {
  readonly api: EngineApi;
  readonly toast: Toast;
  /** True only when the copy has arrived whole. */
  copy(item: FileRef, into: Target, folder: string, name: string, replace: boolean): Promise<boolean>;
}

/** Where the files lie on the terminal's machine; null after a notice. */
export async function pathsThere(
  host: CopyHost,
  terminal: TerminalCard,
  refs: readonly FileRef[],
): Promise<readonly string[] | null> {
  const { target } = terminal;
  const near = refs.filter((ref) => sameTarget(ref.target, target));
  if (near.length === refs.length || !has('dropsFolder') || !has('copyProgress')) return resolve(host, terminal, refs);
  const resolved = await resolve(host, terminal, near);
  const brought = resolved && (await bring(host, refs, target));
  return brought && brought.flatMap((path, index) => path ?? resolved![near.indexOf(refs[index]!)] ?? []);
}

async function resolve(
  { api, toast }: CopyHost,
  { id, workspaceId }: TerminalCard,
  items: readonly FileRef[],
): Promise<readonly string[] | null> {
  if (items.length === 0) return [];
  const reply = await api.request('files.toTerminal', { workspace: workspaceId, node: id, items });
  if ('ok' in reply) return parsePaths(reply.ok);
  toast(reply.err.msg, 'error');
  return null;
}

/**
 * Copies those of other machines, one after another, and answers where the copies lie, in the order of the files. An entry is
 * null for a file that lies there anyway, and for a copy that failed or was stopped, which its row has told. Null after a notice.
 */
export async function bring(
  host: CopyHost,
  refs: readonly FileRef[],
  target: Target,
): Promise<(string | null)[] | null> {
  const folder = await dropsFolder(host, target);
  if (folder === null) return null;
  const paths: (string | null)[] = [];
  for (const ref of refs) {
    const name = `${crypto.randomUUID().slice(0, 8)}-${FilePath.name(ref.path)}`;
    const came = !sameTarget(ref.target, target) && (await host.copy(ref, target, folder, name, false));
    paths.push(came ? FilePath.join(folder, name) : null);
  }
  return paths;
}

async function dropsFolder({ api, toast }: CopyHost, target: Target): Promise<string | null> {
  const reply = await api.request('files.drops', { target });
  if ('ok' in reply && isRecord(reply.ok) && typeof reply.ok.path === 'string') return reply.ok.path;
  toast('err' in reply ? reply.err.msg : t('O motor não disse onde deixar os arquivos.'), 'error');
  return null;
}
