// Files and folders on their way to somewhere else: over the clipboard, or dragged.

import { parseFileRef, parsePaths, type FileRef } from '../../shared/files.ts';
import { LOCAL, type Target } from '../../shared/target.ts';
import { isRecord, ProtocolError } from '../../shared/validate.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { native } from '../base/native.ts';
import { fileClipboard } from './operations/file-clipboard.ts';
import { DRAG_TYPE, treeDrag } from './tree-drag.ts';

/** What a paste would bring now. */
export const pasteRefs = (): Promise<readonly FileRef[]> =>
  fileClipboard.current({ files: () => native().clipboardFiles(), text: () => native().readClipboard() });

/** What a drop carries. The data can be read only while the drop is handled, so that happens before anything waits. */
export async function dropRefs(data: DataTransfer): Promise<readonly FileRef[]> {
  const payload = data.getData(DRAG_TYPE);
  if (payload) return treeDrag.owns(payload) ? itemsIn(payload) : [];
  const items = [...data.items].filter(({ kind }) => kind === 'file').map((item) => item.webkitGetAsEntry());
  const refs = [...data.files].map(async (file, index) => ({
    target: LOCAL,
    path: await native().pathForFile(file),
    isFolder: items[index]?.isDirectory === true,
  }));
  return (await Promise.all(refs)).filter(({ path }) => path !== '');
}

function itemsIn(payload: string): FileRef[] {
  let items: unknown;
  try {
    items = JSON.parse(payload);
  } catch {
    return [];
  }
  if (!Array.isArray(items)) return [];
  return items.flatMap((item: unknown) => {
    if (!isRecord(item)) return [];
    try {
      return [parseFileRef(item, 'item')];
    } catch (error) {
      if (error instanceof ProtocolError) return [];
      throw error;
    }
  });
}

/** From the top of the machine on; as they are when the engine cannot tell. */
export async function wholePaths(api: EngineApi, target: Target, paths: readonly string[]): Promise<readonly string[]> {
  const reply = await api.request('files.resolve', { target, paths });
  if ('err' in reply) return paths;
  const whole = parsePaths(reply.ok);
  return whole.length === paths.length ? whole : paths;
}
