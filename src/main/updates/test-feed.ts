// A feed for tests: a folder on a local web server, signed with a key of its own.
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { stringify } from 'yaml';
import { channelFile } from './feed.ts';
import { partsOf } from './parts.ts';
import { SIGNATURE_MARK, signedMessage, type UpdateKey } from './signature.ts';

const ID = '5e1f0a01';

export class TestFeed {
  readonly root = mkdtempSync('/tmp/kest-feed-');
  readonly folder = join(this.root, 'feed');
  readonly channel = join(this.folder, channelFile('linux', process.arch));
  readonly keys: readonly UpdateKey[];
  /** The server's own faults: it knows no ranges, or cuts the line after so many bytes of a package. */
  withoutRanges = false;
  cutAfter = Infinity;
  /** How many bytes of packages it has sent. */
  sent = 0;
  private readonly privateKey;
  private readonly server: Server;

  constructor() {
    const { publicKey, privateKey } = generateKeyPairSync('ed25519');
    this.privateKey = privateKey;
    const raw = Buffer.from(publicKey.export({ format: 'jwk' }).x!, 'base64url');
    this.keys = [{ id: ID, publicKey: raw.toString('base64') }];
    mkdirSync(this.folder);
    this.server = createServer((request, response) => {
      const name = request.url!.slice(1);
      let bytes: Buffer;
      try {
        bytes = readFileSync(join(this.folder, name));
      } catch {
        return response.writeHead(404).end();
      }
      const range = this.withoutRanges ? null : /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '');
      const all = bytes.length;
      if (range) bytes = bytes.subarray(Number(range[1]), range[2] ? Number(range[2]) + 1 : all);
      response.writeHead(range ? 206 : 200, { 'content-length': bytes.length });
      if (!/\.(AppImage|deb)$/.test(name)) return response.end(bytes);
      const part = bytes.subarray(0, this.cutAfter - this.sent);
      this.sent += part.length;
      if (part.length === bytes.length) response.end(bytes);
      else response.write(part, () => setTimeout(() => response.destroy(), 50));
    });
  }

  async open(): Promise<string> {
    await once(this.server.listen(0, '127.0.0.1'), 'listening');
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  close(): void {
    this.server.close();
    rmSync(this.root, { recursive: true });
  }

  /** Offers a package, whose name ends in its kind. */
  async publish(version: string, name: string, content: Uint8Array): Promise<void> {
    const file = join(this.folder, name);
    writeFileSync(file, content);
    writeFileSync(`${file}.parts`, JSON.stringify(await partsOf(file)));
    const sha512 = createHash('sha512').update(content).digest('base64');
    const body = stringify({ version, files: [{ url: name, sha512 }], releaseNotes: ' <h2>English</h2> ' });
    const message = signedMessage(channelFile('linux', process.arch), body);
    const signature = sign(null, message, this.privateKey).toString('base64');
    writeFileSync(this.channel, `${body}${SIGNATURE_MARK}ed25519 ${ID} ${signature}\n`);
  }
}
