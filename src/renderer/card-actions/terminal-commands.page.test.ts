import { expect, test } from 'vitest';
import { duplicateFrame, TerminalCommands, type TerminalCommandsHost } from './terminal-commands.ts';

test('a copy stands right of the card, behind what already stands there', () => {
  const card = { x: 0, y: 10, w: 600, h: 400 };
  const size = { w: 500, h: 300 };
  expect(duplicateFrame(card, size, [card])).toEqual({ x: 620, y: 10, ...size });
  expect(duplicateFrame(card, size, [card, { x: 700, y: 0, w: 10, h: 50 }])).toEqual({ x: 1140, y: 10, ...size });
});

const presses: [from: number, steps: number[], asked: number[]][] = [
  [13, [1, 1], [14, 15]],
  [27, [1, 1, 1], [28]],
  [9, [-1], []],
];

for (const [from, steps, asked] of presses) {
  test(`font ${from}, pressed ${steps.length} times before the settings answer`, async () => {
    const sizes: number[] = [];
    const preferences = {
      current: { general: { fontSize: from } },
      update: async ({ general }: { general: { fontSize: number } }) => void sizes.push(general.fontSize),
    };
    const commands = new TerminalCommands({ preferences } as unknown as TerminalCommandsHost);
    await Promise.all(steps.map((step) => commands.changeFont(step)));
    expect(sizes).toEqual(asked);
  });
}
