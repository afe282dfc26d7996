/*
 * Covers the copy of a terminal, the shell beside it and the font steps. Most tests give
 * `TerminalCommands` a bare host with just the fields that the path under test reads, so a path
 * that starts to read more needs more here too. Where typed keys and focus matter, a whole window
 * on a `PageEngine` takes its place.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../test/cards.ts';
import { makeCard } from '../../../test/pages/terminal-bench.ts';
import { openWindow, PageEngine } from '../../../test/pages/window-stage.ts';
import { setFeatures } from '../base/features.ts';
import { TerminalCard } from '../terminals/card.ts';
import { afterPaint } from '../ui/after-paint.ts';
import { duplicateFrame, TerminalCommands, type TerminalCommandsHost } from './terminal-commands.ts';

test('a copy stands right of the card, behind what already stands there', () => {
  const card = { x: 0, y: 10, w: 600, h: 400 };
  const size = { w: 500, h: 300 };
  expect(duplicateFrame(card, size, [card])).toEqual({ x: 620, y: 10, ...size });
  // The gap is 20: 0 + 600 + 20 = 620. The small card at 700 to 710 lies within 620 to 1120, so
  // the copy goes one width and one gap further: 620 + 500 + 20 = 1140.
  expect(duplicateFrame(card, size, [card, { x: 700, y: 0, w: 10, h: 50 }])).toEqual({ x: 1140, y: 10, ...size });
});

/**
 * From 13 the second press builds on the 14 already asked for. From 27 the first press reaches the
 * upper limit, and the other two ask nothing; 9 is already the lower limit.
 */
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
    // All presses start in one go, before any update has answered, which is the case that would
    // lose a step if each read the saved size.
    await Promise.all(steps.map((step) => commands.changeFont(step)));
    expect(sizes).toEqual(asked);
  });
}

test('a copy whose server is silent comes soon, in the folder last seen', async () => {
  setFeatures(['terminal.cwd']);
  const card = makeCard({ directory: '~/loja' });
  // With nothing created, `duplicate` ends right after the intent, so the host needs no groups,
  // chat or opening of cards.
  const intent = vi.fn(async () => ({ status: 'ok', created: [] }));
  const current = {
    cards: new Map([[card.id, card]]),
    chosen: { selection: new Set([card.id]) },
    store: { view: { nodes: [], groups: {} }, intent },
  };
  const canvas = { current, viewport: document.body, areas: { canvasArea: { x: 0, y: 0, w: 900, h: 700 } } };
  // The request never answers. The copy can only come if the search for the folder gives up
  // waiting by itself and falls back on the card's own directory.
  const host = { canvas, ready: () => true, accounts: {}, api: { request: () => new Promise(() => {}) } };
  await new TerminalCommands(host as unknown as TerminalCommandsHost).duplicate();
  expect(intent).toHaveBeenCalledWith(expect.objectContaining({ kind: 'createTerminal', directory: '~/loja' }));
  // The features are shared by the whole module, so the next test must start without this one.
  setFeatures([]);
});

test('what is typed while a copy or a shell beside it is on its way goes into that', async () => {
  const engine = new PageEngine();
  const holds = (...ids: string[]) =>
    engine.set(
      workspaceOf(
        ids.map((id) => terminal(id)),
        { id: 'a' },
      ),
    );
  holds('one');
  const { canvas, terminalCommands } = await openWindow(engine);
  engine.ready([]);
  const hasKeyboard = (id: string) => canvas.current?.cards.get(id)?.el.contains(document.activeElement);
  await vi.waitFor(() => expect(hasKeyboard('one')).toBe(true));
  await new Promise<void>((done) => afterPaint(done)); // the window has only just begun
  // Set on the prototype, since the card that should get the text does not exist yet.
  const typed = vi.spyOn(TerminalCard.prototype, 'goOnTyping');
  for (const command of ['duplicate', 'shellBeside'] as const) {
    // The typing happens inside the engine's answer, so it falls between the command and the
    // arrival of the new card. The command's name serves as the typed text and as the new card's
    // id.
    engine.answers['workspace.intent'] = async () => {
      await userEvent.keyboard(command);
      holds('one', command);
      return { ok: { rev: 9, node: command } };
    };
    await terminalCommands[command]('one');
    expect(typed.mock.lastCall?.[0]).toBe(command);
    // `contexts` holds the `this` of the call, which tells that the new card got the text and not
    // "one".
    expect((typed.mock.contexts.at(-1) as TerminalCard).id).toBe(command);
    expect(hasKeyboard(command)).toBe(true);
  }
});

test.each([true, false])('a late shell leaves the view to who has gone on elsewhere; tabs: %s', async (tabsMode) => {
  const card = makeCard();
  const elsewhere = document.body.appendChild(document.createElement('input'));
  const cards = new Map([[card.id, card]]);
  // The focus moves away while the shell is being made, and only then does the card appear on the
  // board.
  const intent = async () => {
    elsewhere.focus();
    cards.set('shell', makeCard());
    return { status: 'ok', created: ['shell'] };
  };
  const store = { view: workspaceOf([]), intent };
  const current = { cards, chosen: { selection: new Set([card.id]) }, away: {}, store };
  // One spy stands for both the split tab and the tiling, so either of them would fail the test in
  // either layout.
  const moved = vi.fn();
  const companionSize = { w: 600, h: 400 };
  const standard = { companionSize, isInStandardMode: () => true, formatSelection: moved };
  const canvas = { current, standard, tabsMode, viewport: document.body, hooks: { splitTab: moved } };
  await new TerminalCommands({ canvas, ready: () => true } as unknown as TerminalCommandsHost).shellBeside();
  expect(moved).not.toHaveBeenCalled();
  expect(document.activeElement).toBe(elsewhere);
  elsewhere.remove();
});
