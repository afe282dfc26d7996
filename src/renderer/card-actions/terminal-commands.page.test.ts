import { expect, test, vi } from 'vitest';
import { makeCard } from '../../../test/pages/terminal-bench.ts';
import { setFeatures } from '../base/features.ts';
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

test.each([true, false])(
  'a copy whose server is silent comes soon; the person has gone on elsewhere: %s',
  async (gone) => {
    setFeatures(['terminal.cwd']);
    const [card, copy] = [makeCard({ directory: '~/loja' }), makeCard()];
    const goOnTyping = vi.spyOn(copy, 'goOnTyping');
    const intent = vi.fn(async () => ({ status: 'ok', created: [copy.id] }));
    const current = {
      cards: new Map([card, copy].map((one) => [one.id, one])),
      chosen: { selection: new Set([card.id]) },
      store: { view: { nodes: [], groups: {} }, intent },
    };
    const canvas = {
      ...{ current, viewport: document.body, areas: { canvasArea: { x: 0, y: 0, w: 900, h: 700 } } },
      ...{ moves: { revealNew: vi.fn() }, focusCard: vi.fn() },
    };
    const host = { canvas, ready: () => true, accounts: {}, api: { request: () => new Promise(() => {}) } };
    const copied = new TerminalCommands(host as unknown as TerminalCommandsHost).duplicate();
    document.execCommand('insertText', false, 'ls');
    const elsewhere = document.body.appendChild(document.createElement('input'));
    if (gone) elsewhere.focus();
    await copied;
    expect(intent).toHaveBeenCalledWith(expect.objectContaining({ kind: 'createTerminal', directory: '~/loja' }));
    expect(canvas.focusCard).toHaveBeenCalledTimes(gone ? 0 : 1);
    expect(goOnTyping).toHaveBeenCalledWith('ls');
    elsewhere.remove();
    setFeatures([]);
  },
);
