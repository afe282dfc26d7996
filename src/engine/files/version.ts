// The version of a file's bytes: their number and their checksum, the one that `cksum` prints on every Unix, so that a
// server can tell the version of a file without sending it.
import type { FileVersion } from '../../shared/files.ts';

const TABLE = Uint32Array.from({ length: 256 }, (_, index) => {
  let rest = index << 24;
  for (let bit = 0; bit < 8; bit++) rest = rest < 0 ? (rest << 1) ^ 0x04c11db7 : rest << 1;
  return rest >>> 0;
});

const step = (sum: number, byte: number): number => (sum << 8) ^ TABLE[(sum >>> 24) ^ byte]!;

/** Takes the bytes piece by piece. */
export class VersionSum {
  private sum = 0;
  private size = 0;

  add(bytes: Uint8Array): this {
    let { sum } = this;
    for (let at = 0; at < bytes.length; at++) sum = step(sum, bytes[at]!);
    this.sum = sum;
    this.size += bytes.length;
    return this;
  }

  get version(): FileVersion {
    let { sum } = this;
    for (let rest = this.size; rest > 0; rest = Math.floor(rest / 256)) sum = step(sum, rest % 256);
    return `${this.size}:${~sum >>> 0}`;
  }
}

export const versionOf = (bytes: Uint8Array): FileVersion => new VersionSum().add(bytes).version;
