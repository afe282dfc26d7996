// Makes the font with the arrows, rounds and slants that prompts put between their parts: each fills a whole cell of the
// terminal, as no font of icons has them. With them come the signs that coding agents put before their lines, which many
// computers have no font for. Run it after a change here; the file that it writes is in the repository.
import { writeFileSync } from 'node:fs';

const UNITS = 1000;
/** The measures of the terminals' letters. */
const [WIDTH, TOP, BOTTOM] = [600, 1005, -295];
const MIDDLE = (TOP + BOTTOM) / 2;
/** A solid shape reaches this far under the part that it ends, so that no line shows between them. */
const OVERLAP = 20;
const LINE = 70;
const FIRST = 0xe0b0;
/** Of the signs beside letters: as high as a capital. */
const CAPITAL = 710;

const mirrored = (shape) => shape.map(([x, y]) => [WIDTH - x, y]).reverse();

/** Half an ellipse from the top to the bottom, `inset` units inside the cell. */
function round(inset) {
  const steps = 24;
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = Math.PI * (0.5 - step / steps);
    const height = (TOP - BOTTOM) / 2 - inset;
    return [(WIDTH - inset) * Math.cos(angle), MIDDLE + height * Math.sin(angle)];
  });
}

const flat = (points) => [...points, [-OVERLAP, BOTTOM], [-OVERLAP, TOP]];
const arrow = [[0, TOP], [WIDTH, MIDDLE], [0, BOTTOM]]; // prettier-ignore
const thinArrow = [...arrow, [0, BOTTOM + 2 * LINE], [WIDTH - 1.5 * LINE, MIDDLE], [0, TOP - 2 * LINE]];
const thinRound = [...round(0), ...round(LINE).reverse()];
const corner = [[-OVERLAP, TOP], [WIDTH, BOTTOM], [-OVERLAP, BOTTOM]]; // prettier-ignore
const slant = [[0, TOP], [LINE, TOP], [WIDTH, BOTTOM], [WIDTH - LINE, BOTTOM]]; // prettier-ignore
const upper = [[-OVERLAP, TOP], [WIDTH, TOP], [-OVERLAP, BOTTOM]]; // prettier-ignore

const foot = [[100, CAPITAL + 90], [100 + LINE, CAPITAL + 90], [100 + LINE, LINE], [WIDTH - 60, LINE], [WIDTH - 60, 0], [100, 0]]; // prettier-ignore
const play = [[90, CAPITAL - 60], [WIDTH - 60, CAPITAL / 2], [90, 60]]; // prettier-ignore
/** Two bars, joined by a line without width. */
const bars = [[110, 640], [240, 640], [240, 70], [360, 70], [360, 640], [490, 640], [490, 70], [110, 70]]; // prettier-ignore
const disc = Array.from({ length: 40 }, (_, step) => {
  const angle = (-step * Math.PI) / 20;
  return [WIDTH / 2 + 235 * Math.cos(angle), CAPITAL / 2 + 235 * Math.sin(angle)];
});

/** ⎿ ⏵ ⏸ ⏺ */
const SIGNS = [0x23bf, 0x23f5, 0x23f8, 0x23fa];

/** In the order of their code points. Points go clockwise. */
const SHAPES = [
  ...[foot, play, bars, disc],
  ...[flat(arrow), thinArrow, mirrored(flat(arrow)), mirrored(thinArrow)],
  ...[flat(round(0)), thinRound, mirrored(flat(round(0))), mirrored(thinRound)],
  ...[corner, slant, mirrored(corner), mirrored(slant)],
  ...[upper, mirrored(slant), mirrored(upper), slant],
].map((shape) => shape.map((point) => point.map(Math.round)));

const u16 = (...values) => Buffer.from(values.flatMap((value) => [(value >> 8) & 255, value & 255]));
const u32 = (...values) => Buffer.concat(values.map((value) => u16(value >>> 16, value & 0xffff)));
const padded = (bytes) => Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)]);

function box(shape) {
  const [xs, ys] = [0, 1].map((axis) => shape.map((point) => point[axis]));
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
}

/** One outline of straight lines. */
function glyph(shape) {
  const steps = (axis) => shape.map((point, index) => point[axis] - (shape[index - 1]?.[axis] ?? 0));
  const onCurve = Buffer.alloc(shape.length, 1);
  return padded(
    Buffer.concat([u16(1, ...box(shape), shape.length - 1, 0), onCurve, u16(...steps(0)), u16(...steps(1))]),
  );
}

const glyphs = [Buffer.alloc(0), ...SHAPES.map(glyph)];
const count = glyphs.length;
const ends = glyphs.reduce((all, one) => [...all, all.at(-1) + one.length], [0]);
const whole = box(SHAPES.flat());
const LAST = FIRST + SHAPES.length - SIGNS.length - 1;

/** First and last code point of each range, and its first glyph. */
const RANGES = [...SIGNS.map((code, at) => [code, code, at + 1]), [FIRST, LAST, SIGNS.length + 1], [0xffff, 0xffff, 0]];
const power = Math.floor(Math.log2(RANGES.length));
const codes = u16(
  ...[RANGES.length * 2, 2 ** (power + 1), power, RANGES.length * 2 - 2 ** (power + 1)],
  ...[...RANGES.map(([, last]) => last), 0, ...RANGES.map(([first]) => first)],
  ...[...RANGES.map(([first, , at]) => at - first), ...RANGES.map(() => 0)],
);

function names(texts) {
  const bytes = Object.values(texts).map((text) => Buffer.from(text, 'utf16le').swap16());
  let at = 0;
  const records = Object.keys(texts).map((id, index) => {
    const record = u16(3, 1, 0x409, Number(id), bytes[index].length, at);
    at += bytes[index].length;
    return record;
  });
  return Buffer.concat([u16(0, records.length, 6 + 12 * records.length), ...records, ...bytes]);
}

const name = 'Terminal Shapes';
const tables = {
  'OS/2': Buffer.concat([
    u16(4, WIDTH, 400, 5, 0, 650, 600, 0, 75, 650, 600, 0, 350, 50, 300, 0),
    Buffer.alloc(10),
    u32(0, 1 << 28, 0, 0), // private use
    Buffer.from('KEST'),
    u16(64, SIGNS[0], LAST, TOP, BOTTOM, 0, TOP, -BOTTOM),
    u32(0, 0),
    u16(500, 700, 0, 32, 1),
  ]),
  cmap: Buffer.concat([u16(0, 1, 3, 1), u32(12), u16(4, codes.length + 6, 0), codes]),
  glyf: Buffer.concat(glyphs),
  head: Buffer.concat([
    u32(0x10000, 0x10000, 0, 0x5f0f3cf5),
    u16(3, UNITS),
    Buffer.alloc(16),
    u16(...whole, 0, 8, 2, 1, 0),
  ]),
  hhea: Buffer.concat([u32(0x10000), u16(TOP, BOTTOM, 0, WIDTH, whole[0], 0, whole[2], 1, 0, 0, 0, 0, 0, 0, 0, count)]),
  hmtx: Buffer.concat([u16(WIDTH, 0), ...SHAPES.map((shape) => u16(WIDTH, box(shape)[0]))]),
  loca: u32(...ends),
  maxp: Buffer.concat([u32(0x10000), u16(count, 64, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0)]),
  name: names({ 1: name, 2: 'Regular', 3: name, 4: name, 5: 'Version 1.0', 6: 'TerminalShapes' }),
  post: u32(0x30000, 0, 0, 1, 0, 0, 0, 0),
};

const sum = (bytes) => {
  const all = padded(bytes);
  let total = 0;
  for (let at = 0; at < all.length; at += 4) total = (total + all.readUInt32BE(at)) >>> 0;
  return total;
};

function woff() {
  const entries = Object.entries(tables);
  let at = 44 + 20 * entries.length;
  const directory = entries.map(([tag, bytes]) => {
    const entry = Buffer.concat([Buffer.from(tag), u32(at, bytes.length, bytes.length, sum(bytes))]);
    at += padded(bytes).length;
    return entry;
  });
  const unpacked = at - 32 - 4 * entries.length;
  const head = Buffer.concat([
    Buffer.from('wOFF'),
    u32(0x10000, at),
    u16(entries.length, 0),
    u32(unpacked),
    u16(1, 0),
    Buffer.alloc(20),
  ]);
  return Buffer.concat([head, ...directory, ...entries.map(([, bytes]) => padded(bytes))]);
}

writeFileSync(new URL('../src/renderer/styles/fonts/terminal-shapes.woff', import.meta.url), woff());
