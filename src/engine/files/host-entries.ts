// Reads what the list script has printed of a server's folders.
import type { EntryKind } from '../../shared/files.ts';
import { say } from '../../shared/said.ts';
import { fromBytes } from '../path-bytes.ts';
import type { FoundEntry, FoundFolder } from './disk.ts';
import { FOLDER_GONE } from './problems.ts';
import { tooMany } from './room.ts';

/** Fields that end in a zero byte. */
export class FieldReader {
  last = '';
  private readonly bytes: Buffer;
  private at = 0;

  constructor(bytes: Buffer) {
    this.bytes = bytes;
  }

  next(): string {
    const end = this.bytes.indexOf(0, this.at);
    this.last = fromBytes(this.bytes.subarray(this.at, end < 0 ? this.bytes.length : end));
    this.at = end < 0 ? this.bytes.length : end + 1;
    return this.last;
  }

  get rest(): Buffer {
    return this.bytes.subarray(this.at);
  }
}

/** By the letters of `find` for an item and for what a link leads to. */
function kindOf(type: string, goal: string): EntryKind {
  if (type === 'l') return goal === 'd' ? 'folderLink' : 'link';
  return type === 'd' ? 'folder' : 'file';
}

/** An empty field and a folder stand before the items of each, or before "many"; two empty ones end the list. */
function printedEntries(fields: FieldReader): Map<string, FoundFolder> {
  const folders = new Map<string, FoundFolder>();
  let entries: FoundEntry[] = [];
  let folder = '';
  for (;;) {
    const [, type, goal, size, modified, name] = /^(.)(.) (\d+) ([\d.-]+) (.+)$/s.exec(fields.next()) ?? [];
    if (name) entries.push({ name, kind: kindOf(type!, goal!), size: Number(size), modified: Number(modified) * 1000 });
    if (fields.last === 'many') folders.set(folder, tooMany(folder));
    if (fields.last !== '') continue;
    if (fields.next() === '') return folders;
    folder = fields.last.slice(0, -'/.'.length);
    folders.set(folder, (entries = []));
  }
}

const FILE_TYPE = 0xf000;
const FOLDER = 0x4000;
const LINK = 0xa000;

/** Lines `MODE SIZE TIME ./NAME`, then the folders and links to folders as `./NAME`. Only "/" is never in a name. */
function plainEntries(fields: FieldReader): FoundEntry[] {
  const pieces = fields.next().split('/');
  const folders = new Set(`\n${fields.next().replace(/\n$/, '')}`.split('\n./'));
  let facts = pieces[0]!;
  return pieces.slice(1).flatMap((piece): FoundEntry[] => {
    const [, mode, size, time] = /(?:^|\n)([0-9a-f]+) (\d+) (-?\d+) \.$/i.exec(facts) ?? [];
    const end = piece.search(/\n[0-9a-f]+ \d+ -?\d+ \.$/i);
    const name = end < 0 ? piece.replace(/\n$/, '') : piece.slice(0, end);
    facts = piece;
    if (!mode) return [];
    const type = parseInt(mode, 16) & FILE_TYPE;
    const leadsToFolder = folders.has(name);
    const kind = type === LINK ? (leadsToFolder ? 'folderLink' : 'link') : type === FOLDER ? 'folder' : 'file';
    return [{ name, kind, size: Number(size), modified: Number(time) * 1000 }];
  });
}

const CLOSED: Readonly<Record<string, string>> = {
  missing: FOLDER_GONE,
  file: '%@ não é uma pasta.',
  denied: 'Sem permissão para mexer em %@.',
};

export function readFolders(folders: readonly string[], fields: FieldReader): FoundFolder[] {
  const words = folders.map(() => fields.next());
  const way = fields.next();
  const printed = way === 'printed' ? printedEntries(fields) : null;
  return folders.map((folder, at) => {
    const word = words[at]!;
    if (word !== 'open') return say(CLOSED[word] ?? 'O servidor não respondeu sobre %@.', folder);
    return printed ? (printed.get(folder) ?? say(FOLDER_GONE, folder)) : plainEntries(fields);
  });
}
