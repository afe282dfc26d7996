// Pictures as Windows holds them: in its clipboard, such as one of the screen, a bitmap without the head of its file.

/** Its pixels follow the head, after three masks where it has some. */
const MASKED = 3;

export async function pngOfBitmap(bytes: Buffer): Promise<Uint8Array> {
  const [head, width, height] = [bytes.readUInt32LE(0), bytes.readInt32LE(4), bytes.readInt32LE(8)];
  const [bits, packing] = [bytes.readUInt16LE(14), bytes.readUInt32LE(16)];
  if ((bits !== 24 && bits !== 32) || (packing !== 0 && packing !== MASKED)) {
    throw new Error(`a picture of ${bits} bits, packed as ${packing}`);
  }
  const first = head + (packing === MASKED && head === 40 ? 12 : 0);
  const [rows, size] = [Math.abs(height), bits / 8];
  const line = Math.ceil((width * size) / 4) * 4;
  const pixels = Buffer.alloc(width * rows * 3);
  for (let y = 0, at = 0; y < rows; y++) {
    let from = first + line * (height > 0 ? rows - 1 - y : y); // most begin at the bottom
    for (let x = 0; x < width; x++, from += size) {
      pixels[at++] = bytes[from + 2]!;
      pixels[at++] = bytes[from + 1]!;
      pixels[at++] = bytes[from]!;
    }
  }
  const { default: sharp } = await import('sharp'); // a large library that few starts need
  return sharp(pixels, { raw: { width, height: rows, channels: 3 } })
    .png()
    .toBuffer();
}

/** Of a PNG file, as Windows shows them: blue comes first. */
export async function pixelsOf(png: Uint8Array): Promise<{ pixels: Uint8Array; width: number; height: number }> {
  const { default: sharp } = await import('sharp');
  const { data: pixels, info } = await sharp(png).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  for (let at = 0; at < pixels.length; at += 4) [pixels[at], pixels[at + 2]] = [pixels[at + 2]!, pixels[at]!];
  return { pixels, width: info.width, height: info.height };
}
