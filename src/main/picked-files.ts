// Files that the person chooses for a chat: pictures as pictures, everything else as files.
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { PickedFile, PickedFiles } from '../shared/bridge.ts';
import { CHAT_IMAGE_BYTES, CHAT_IMAGE_READ_BYTES, chatImageType } from '../shared/chat-files.ts';
import { MAX_UPLOAD_BYTES } from '../shared/protocol.ts';
import { fitChatImage, toChatImage } from './chat-image.ts';

/**
 * Null sends the path on to be treated as a plain file. That happens to what is no chat picture,
 * and also to pictures that are too big.
 */
async function pickedImage(path: string, size: number): Promise<PickedFile | null> {
  const mediaType = chatImageType(path);
  // The size is checked before reading, so a huge picture is never loaded into memory.
  if (!mediaType || size > CHAT_IMAGE_READ_BYTES) return null;
  const picture = await fitChatImage({ mediaType, bytes: await readFile(path) });
  if (picture.bytes.length > CHAT_IMAGE_BYTES) return null;
  return { kind: 'image', path, name: basename(path), ...toChatImage(picture) };
}

/** Folders are dropped. With data, files count towards the upload limit; pictures do not. */
export async function readPicked(paths: readonly string[], withData: boolean): Promise<PickedFiles> {
  const files: PickedFile[] = [];
  let total = 0;
  for (const path of paths) {
    // A path that has vanished or cannot be examined is skipped like a folder, without failing the
    // others.
    const status = await stat(path).catch(() => null);
    if (!status?.isFile()) continue;
    const { size } = status;
    const image = await pickedImage(path, size);
    if (image) {
      files.push(image);
      continue;
    }
    const file = { kind: 'file' as const, path, name: basename(path), size };
    if (!withData) {
      files.push(file);
      continue;
    }
    total += size;
    // Checked before this file is read. One file too many drops the whole choice, pictures
    // included, and `total` covers only the files up to this one.
    if (total > MAX_UPLOAD_BYTES) return { files: [], tooBig: total };
    files.push({ ...file, data: await readFile(path, 'base64') });
  }
  return { files };
}
