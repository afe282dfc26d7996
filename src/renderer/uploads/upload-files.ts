// Files on their way to the engine, in base64. Sizes are those of the files themselves.
import type { FileData } from '../../shared/bridge.ts';

export interface UploadFile extends FileData {
  /** Where it lies on this computer. */
  readonly path?: string;
}

/** A call is one frame of at most 16 MiB, and base64 makes four bytes of three. */
export const MAX_CALL_BYTES = 11 * 1024 * 1024;

export function base64Bytes(text: string): number {
  const padding = text.endsWith('==') ? 2 : Number(text.endsWith('='));
  return Math.max(0, Math.floor((text.length * 3) / 4) - padding);
}

export function megabytes(bytes: number): string {
  return `${(bytes / (1024 * 1024)).toFixed(1).replace('.', ',')} MB`;
}

/** The files in their order, as many in each call as it takes; null when one alone is too large. */
export function uploadBatches(files: readonly UploadFile[], limit = MAX_CALL_BYTES): UploadFile[][] | null {
  const batches: UploadFile[][] = [];
  let room = 0;
  for (const file of files) {
    const size = base64Bytes(file.data);
    if (size > limit) return null;
    if (batches.length === 0 || size > room) {
      batches.push([]);
      room = limit;
    }
    batches.at(-1)!.push(file);
    room -= size;
  }
  return batches;
}

export function fileToBase64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onerror = () => reject(reader.error ?? new Error(file.name));
    reader.onload = () => {
      const address = String(reader.result);
      resolve(address.slice(address.indexOf(',') + 1));
    };
    reader.readAsDataURL(file);
  });
}
