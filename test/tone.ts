// What a browser hears in tests as its microphone.
export const RATE = 16_000;

/** A tone of ten seconds, which the browser plays over and over. */
export function tone(): Buffer {
  const samples = Int16Array.from({ length: RATE * 10 }, (_, at) => 12_000 * Math.sin((at * 440 * 2 * Math.PI) / RATE));
  const head = Buffer.alloc(44);
  head.write('RIFF', 0);
  head.writeUInt32LE(36 + samples.byteLength, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(RATE, 24);
  head.writeUInt32LE(RATE * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(samples.byteLength, 40);
  return Buffer.concat([head, Buffer.from(samples.buffer)]);
}
