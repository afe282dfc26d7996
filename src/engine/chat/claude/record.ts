// Reads a conversation again from the file in which Claude Code keeps it.
import { fieldsOf, isRecord, type Fields } from '../../../shared/validate.ts';
import type { Machine } from '../../terminals/machine.ts';
import { LineReader } from '../line-reader.ts';
import { ClaudeItems, type Items } from './items.ts';

/** What lies before the last of so many bytes is not shown. */
const MOST_BYTES = 24 * 1024 * 1024;

export function readRecord(machine: Machine, path: string, items: Items): Promise<void> {
  const reader = new ClaudeItems(items);
  const lines = new LineReader((line) => take(line, reader, items));
  const child = machine.pipe(['tail', '-c', String(MOST_BYTES), path]);
  child.stdin.on('error', () => {}).end();
  child.stderr.resume();
  // piece by piece: terminals go on while a long conversation is read
  child.stdout.on('data', (piece: Buffer) => lines.push(piece));
  return new Promise((resolve, reject) => {
    child.on('error', reject).on('close', () => {
      lines.finish();
      resolve();
    });
  });
}

function take(line: string, reader: ClaudeItems, items: Items): void {
  const record = parsed(line);
  if (!record || record.isSidechain === true) return;
  const uuid = typeof record.uuid === 'string' ? record.uuid : '';
  const spoken = { message: fieldsOf(record.message), uuid, result: record.toolUseResult };
  if (record.type === 'assistant') reader.assistant(spoken);
  else if (record.type === 'user' && record.isMeta !== true && record.isCompactSummary !== true) reader.user(spoken);
  else if (record.type === 'system' && record.subtype === 'compact_boundary') items.put(summarized(uuid));
}

export const summarized = (id: string) => ({ kind: 'divider', id, text: 'Conversa resumida' }) as const;

/** The first line may be cut, and the last one may be half written. */
function parsed(line: string): Fields | null {
  try {
    const value: unknown = JSON.parse(line);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
