// Files of any machine, as paths that a terminal can use: those of another machine are copied to its own first.

import { FilePath } from '../../shared/file-paths.ts';
import { parsePaths, type FileRef } from '../../shared/files.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import { isRecord } from '../../shared/validate.ts';
import type { Toast } from '../app/toasts.ts';
import type { TerminalCard } from '../canvas/terminal.ts';
import type { EngineApi } from '../engine-api.ts';
import { has } from '../features.ts';
import { t } from '../i18n.ts';
import { refusedPathsWarning, typeRefused, type QuoteStyle } from '../uploads/typed-paths.ts';
import type { FileTreeHost } from './host.ts';

export interface ToTerminalHost {
  readonly api: EngineApi;
  readonly toast: Toast;
  readonly copy: FileTreeHost['copy'];
  quoteStyle(terminal: TerminalCard): QuoteStyle;
  /** Types the paths at the terminal's prompt, and gives it the keyboard. */
  type(terminal: TerminalCard, paths: readonly string[]): void;
  /** The card's chat takes the files. False: it shows none. */
  toChat?(terminal: TerminalCard, refs: readonly FileRef[]): boolean;
}

export async function toTerminal(
  host: ToTerminalHost,
  terminal: TerminalCard,
  refs: readonly FileRef[],
): Promise<void> {
  if (host.toChat?.(terminal, refs)) return;
  const style = host.quoteStyle(terminal);
  const refused = refs.filter(({ path }) => typeRefused(path, style));
  if (refused.length > 0) host.toast(refusedPathsWarning(refused.map(({ path }) => path)), 'error');
  const typed = refs.filter((ref) => !refused.includes(ref));
  if (typed.length === 0) return;
  const paths = await pathsThere(host, terminal, typed);
  if (paths && paths.length > 0) host.type(terminal, paths);
}

/** Where the files lie on the terminal's machine; null after a notice. */
async function pathsThere(
  host: ToTerminalHost,
  terminal: TerminalCard,
  refs: readonly FileRef[],
): Promise<readonly string[] | null> {
  const { target } = terminal;
  const near = refs.filter((ref) => sameTarget(ref.target, target));
  if (near.length === refs.length || !has('dropsFolder') || !has('copyProgress')) return resolve(host, terminal, refs);
  const resolved = await resolve(host, terminal, near);
  const folder = resolved && (await dropsFolder(host, target));
  if (!resolved || folder === null) return null;
  const paths: string[] = [];
  for (const ref of refs) {
    const at = near.indexOf(ref);
    const path = at >= 0 ? resolved[at] : await bring(host, ref, target, folder);
    if (path) paths.push(path);
  }
  return paths;
}

async function resolve(
  { api, toast }: ToTerminalHost,
  { id, workspaceId }: TerminalCard,
  items: readonly FileRef[],
): Promise<readonly string[] | null> {
  if (items.length === 0) return [];
  const reply = await api.request('files.toTerminal', { workspace: workspaceId, node: id, items });
  if ('ok' in reply) return parsePaths(reply.ok);
  toast(reply.err.msg, 'error');
  return null;
}

async function dropsFolder({ api, toast }: ToTerminalHost, target: Target): Promise<string | null> {
  const reply = await api.request('files.drops', { target });
  if ('ok' in reply && isRecord(reply.ok) && typeof reply.ok.path === 'string') return reply.ok.path;
  toast('err' in reply ? reply.err.msg : t('O motor não disse onde deixar os arquivos.'), 'error');
  return null;
}

/** null when the copy failed or was stopped, which its row has told. */
async function bring(host: ToTerminalHost, ref: FileRef, target: Target, folder: string): Promise<string | null> {
  const name = `${crypto.randomUUID().slice(0, 8)}-${FilePath.name(ref.path)}`;
  return (await host.copy(ref, target, folder, name, false)) ? FilePath.join(folder, name) : null;
}
