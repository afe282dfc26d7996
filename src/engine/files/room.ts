// How many items fit into one answer to the window, which is one frame, with the report of a repository beside them.
import { FilePath } from '../../shared/file-paths.ts';
import { say, type Said } from '../../shared/said.ts';

const MOST_TEXT = 9 * 1024 * 1024;
const AROUND_ENTRY = 90;

export class Room {
  private left = MOST_TEXT;

  /** Whether one more item of the folder fits. */
  take(folder: string, name: string): boolean {
    this.left -= Buffer.byteLength(name) + Buffer.byteLength(FilePath.join(folder, name)) + AROUND_ENTRY;
    return this.left >= 0;
  }
}

export const tooMany = (folder: string): Said => say('A pasta %@ tem itens demais para aparecer aqui.', folder);
