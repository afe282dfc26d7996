// Pictures that are still being read. A message that is sent meanwhile takes them along, and later messages wait for it.
import type { ChatImage } from '../../shared/bridge.ts';

/** A message waits no longer: a server may have fallen silent. */
const LONGEST_WAIT_MS = 5000;

interface Coming {
  readonly read: Promise<readonly ChatImage[]>;
  /** By a message. */
  isTaken: boolean;
}

export class ComingPictures {
  private readonly coming = new Set<Coming>();
  /** The last message is on its way until then. */
  lastSent: Promise<void> | null = null;

  /** Answers them, unless a message has taken them along. */
  async add(pictures: Promise<readonly ChatImage[]>): Promise<readonly ChatImage[]> {
    const coming: Coming = { read: pictures.catch(() => []), isTaken: false };
    this.coming.add(coming);
    const images = await coming.read;
    this.coming.delete(coming);
    return coming.isTaken ? [] : images;
  }

  /** `post` gets what the message takes along. */
  async send(post: (images: readonly ChatImage[]) => Promise<void>): Promise<void> {
    const free = [...this.coming].filter(({ isTaken }) => !isTaken);
    if (free.length === 0 && !this.lastSent) return post([]);
    for (const coming of free) coming.isTaken = true;
    const along = Promise.all(free.map(taken));
    const sent = Promise.resolve(this.lastSent).then(async () => post((await along).flat()));
    const settled = sent.catch(() => {});
    this.lastSent = settled;
    await sent.finally(() => {
      if (this.lastSent === settled) this.lastSent = null;
    });
  }
}

async function taken(coming: Coming): Promise<readonly ChatImage[]> {
  const late = new Promise<null>((resolve) => setTimeout(resolve, LONGEST_WAIT_MS, null));
  const images = await Promise.race([coming.read, late]);
  coming.isTaken = images !== null;
  return images ?? [];
}
