// The recycle bin of Windows, which only the system itself can fill.
import { win32 } from 'node:path';
import { promisify } from 'node:util';

/** Of what the system is told; the item's name follows. */
const SIZE = 56;
const DELETE = 3;
/** Can be brought back; without any window, unless the item is too large for the bin: then the system asks the person. */
const HOW = 0x40 + 0x4 + 0x10 + 0x400 + 0x4000;

/** Answers false when the item did not go there. */
export async function toRecycleBin(path: string): Promise<boolean> {
  const { address, load } = await import('koffi');
  const run = load('shell32.dll').func('int SHFileOperationW(_Inout_ uint8_t *operation)');
  const name = Buffer.from(`${win32.normalize(path)}\0\0`, 'utf16le');
  const operation = Buffer.concat([Buffer.alloc(SIZE), name]); // in one piece, which stays as long as the call
  operation.writeUInt32LE(DELETE, 8);
  operation.writeBigUInt64LE(address(operation) + BigInt(SIZE), 16);
  operation.writeUInt16LE(HOW, 32);
  const code = await promisify<Uint8Array, number>(run.async)(operation); // a folder takes its time
  const isBrokenOff = operation.readUInt32LE(36) !== 0;
  return code === 0 && !isBrokenOff;
}
