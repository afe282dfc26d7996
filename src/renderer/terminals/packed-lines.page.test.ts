/*
 * Feeds the same random output and sizes to two emulators, one of them with a LinePacker, and
 * compares them cell by cell. Lines are packed after each step but read back only at the end of a
 * turn, so whatever unpacks them in between is the emulator's own work.
 */
import { Terminal } from '@xterm/xterm';
import { expect, test } from 'vitest';
import { LinePacker } from './packed-lines.ts';

/** What lines can hold, and what changes lines that have scrolled away. */
const PIECES = [
  ...[
    'plain text that is longer than a line of the screen, ',
    'short',
    '\r\n',
    '\n\n\n',
    '\r\n\n',
    '\t',
    '\x1b[K',
    '\x1b[m',
  ],
  ...['漢字', 'e\u0301', '👩‍🚀', '\x1b[31;44m', '\x1b[1;9m', '\x1b[38;2;1;2;3m', '\x1b[4:3m', '\x1b]8;;https://a.b\x07'],
  ...['\x1b[2;5r', '\x1b[r', '\x1b[H\x1bM', '\x1b[2L', '\x1b[3M', '\x1b[2J', '\x1b[?1049h', '\x1b[?1049l'],
];

const SIZES = [
  [30, 8],
  [17, 5],
  [44, 12],
] as const;

function everything({ buffer }: Terminal): unknown[] {
  // The normal screen is the one whose lines get packed, so it is read even if the output ended in
  // the full one. Each `getLine` unpacks through the patched `get`.
  const { normal } = buffer;
  const lines = Array.from({ length: normal.length }, (_, index) => normal.getLine(index)!);
  const cells = lines.map((line) => [
    line.isWrapped,
    line.translateToString(true),
    ...Array.from({ length: line.length }, (_, x) => {
      const cell = line.getCell(x)!;
      return [
        cell.getChars(),
        cell.getWidth(),
        cell.getFgColor(),
        cell.getBgColor(),
        cell.isBold(),
        cell.isUnderline(),
      ];
    }),
  ]);
  return [normal.cursorX, normal.cursorY, normal.baseY, cells];
}

test('lines that were packed read as they were, whatever comes between', async () => {
  let seed = 11;
  // The seed keeps the whole remainder and `below` cuts only the answer. The fixed start makes
  // each run the same.
  const next = (below: number): number => (seed = (seed * 48_271) % 2_147_483_647) % below;
  for (let turn = 0; turn < 20; turn++) {
    const options = { cols: 30, rows: 8, scrollback: 60 };
    const [plain, packing] = [new Terminal(options), new Terminal(options)];
    const packer = new LinePacker();
    packing.loadAddon(packer);
    await new Promise<void>((done) => packing.write('the first line\n'.repeat(9), done));
    const held = packing.buffer.normal.getLine(0)!;
    packer.pack();
    expect(held.translateToString(true)).toBe(''); // its cells have gone
    // Only this terminal got the first lines: it must be empty again before both get the same
    // output.
    packing.reset();
    for (let step = 0; step < 12; step++) {
      const output = Array.from({ length: 25 }, () => PIECES[next(PIECES.length)]!).join('');
      // Of six answers, 3 to 5 lie behind the three sizes and give undefined: then the size stays.
      const [cols, rows] = SIZES[next(SIZES.length * 2)] ?? [plain.cols, plain.rows];
      for (const term of [plain, packing]) {
        await new Promise<void>((done) => term.write(output, done));
        term.resize(cols, rows);
      }
      packer.pack();
    }
    expect(everything(packing)).toEqual(everything(plain));
    for (const term of [plain, packing]) term.dispose();
  }
});
