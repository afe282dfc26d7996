// The files of a conversation on this computer, where it has no shell that could hand them over as `record.ts` asks for them.
import { createReadStream } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** The last so many bytes; nothing of a file that is not there. */
export async function* endHere(path: string, bytes: number): AsyncGenerator<Buffer> {
  const facts = await stat(path).catch(() => null);
  if (facts) yield* createReadStream(path, { start: Math.max(facts.size - bytes, 0) });
}

/** What began each subagent, and after it the subagent's own lines. */
export async function* subagentsHere(folder: string, most: number): AsyncGenerator<Buffer> {
  const names = await readdir(folder).catch(() => []);
  for (const name of names.filter((one) => /^agent-.*\.meta\.json$/.test(one)).toSorted()) {
    yield* endHere(join(folder, name), most);
    yield Buffer.from('\n');
    yield* endHere(join(folder, name.replace(/\.meta\.json$/, '.jsonl')), most);
    yield Buffer.from('\n');
  }
}
