// Which files a chat takes as pictures, and how large they may be.

/** A larger one is no picture for the agent but a file. */
export const CHAT_IMAGE_BYTES = 5_000_000;
/** A larger file is not even read to be shrunk. */
export const CHAT_IMAGE_READ_BYTES = 50 * 1024 * 1024;

const TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
]);

export const chatImageType = (name: string): string | undefined =>
  TYPES.get(/\.([^.]*)$/.exec(name)?.[1]!.toLowerCase() ?? '');
