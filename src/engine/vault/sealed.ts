// Secrets where the system keeps none: sealed with a key that lies beside the data in a file that only the person's
// account can read. Whoever gets the database alone, as in a backup of it, gets no secret.
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { keyIn } from '../key-file.ts';

const CIPHER = 'aes-256-gcm';
const NONCE_SIZE = 12;
const TAG_SIZE = 16;

/** A sealed secret is nonce, tag and text. The name is sealed in, so that none can stand in for another. */
export class Seal {
  private readonly file: string;

  constructor(file: string) {
    this.file = file;
  }

  close(name: string, text: string): Buffer {
    const nonce = randomBytes(NONCE_SIZE);
    const cipher = createCipheriv(CIPHER, keyIn(this.file), nonce).setAAD(Buffer.from(name));
    const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([nonce, cipher.getAuthTag(), body]);
  }

  open(name: string, sealed: Buffer): string {
    const nonce = sealed.subarray(0, NONCE_SIZE);
    const tag = sealed.subarray(NONCE_SIZE, NONCE_SIZE + TAG_SIZE);
    const decipher = createDecipheriv(CIPHER, keyIn(this.file), nonce).setAAD(Buffer.from(name)).setAuthTag(tag);
    return decipher.update(sealed.subarray(NONCE_SIZE + TAG_SIZE), undefined, 'utf8') + decipher.final('utf8');
  }
}
