// Pictures for an agent's chat, as small as the agents take them.

import type { ChatImage } from '../../shared/bridge.ts';
import { CHAT_IMAGE_BYTES, chatImageType } from '../../shared/chat-files.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { parseViewerContent, type FileRef } from '../../shared/files.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { native } from '../base/native.ts';
import { base64Bytes } from './upload-files.ts';

/** Null for one that stays too large however it is shrunk. */
export async function fitPicture(image: ChatImage): Promise<ChatImage | null> {
  const fitted =
    (await native()
      .fitChatImage(image)
      .catch(() => null)) ?? image;
  return base64Bytes(fitted.data) <= CHAT_IMAGE_BYTES ? fitted : null;
}

/** A file of any machine; null when it is no picture for a chat. */
export async function chatPicture(api: EngineApi, { isFolder, path, target }: FileRef): Promise<ChatImage | null> {
  if (isFolder || !chatImageType(FilePath.name(path))) return null;
  const reply = await api.request('files.read', { target, path });
  if ('err' in reply) return null;
  const { image = '' } = parseViewerContent(reply.ok);
  const [, kind = ''] = /^data:image\/([a-z]+);base64,/.exec(image) ?? [];
  const mediaType = chatImageType(`.${kind}`); // by its content: agents refuse a picture whose name tells another kind
  return mediaType ? fitPicture({ mediaType, data: image.slice(image.indexOf(',') + 1) }) : null;
}
