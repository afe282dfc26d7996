// How loud a stretch of dictated audio is: signed 16-bit samples, little-endian, one channel.

const SILENCE = -90;
const QUIET = -55;
const RANGE = 45;

/** In dBFS, from −90 to 0. */
export function dbfs(chunk: Uint8Array): number {
  const count = Math.floor(chunk.byteLength / 2);
  const samples = new DataView(chunk.buffer, chunk.byteOffset, chunk.byteLength);
  let squares = 0;
  for (let index = 0; index < count; index++) squares += (samples.getInt16(index * 2, true) / 32768) ** 2;
  if (squares === 0) return SILENCE;
  return Math.max(SILENCE, Math.fround(20 * Math.log10(Math.sqrt(squares / count))));
}

/** A level as what is shown of it, from 0 to 1. */
export function normalizedLevel(db: number): number {
  return Math.min(1, Math.max(0, Math.fround(Math.fround(db - QUIET) / RANGE)));
}
