/*
 * Drives terminal cards in a browser page with keys, mouse, wheel and paste events, and checks
 * what reaches the session, the clipboard and the link opener. A test makes a card, lets `show`
 * write program output to it, often with escape sequences that switch a terminal mode on, and then
 * acts as the person would. The bench plays the other side: `bench.end.typed` holds what the
 * session received, `bench.request` answers the engine's requests, and `bench.refusals` makes
 * connections fail. Much of this arrives later, so results are awaited with `vi.waitFor`; where
 * age matters, `performance.now` is moved ahead instead of waiting.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import { accent } from '../../../test/pages/hand.ts';
import { bench, liveCard, makeCard, show } from '../../../test/pages/terminal-bench.ts';
import { setFeatures } from '../base/features.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import type { TerminalCard } from './card.ts';

/**
 * Mode 1002 reports presses, releases and drags to the program; mode 1006 writes them as `ESC [ <
 * button ; column ; row`, ending in `M` for a press and `m` for a release.
 */
const REPORT_MOUSE = '\x1b[?1002h\x1b[?1006h';

/** The driver finds an element again by its text, unless it has a name: the text of this one changes. */
function screen(card: TerminalCard): HTMLElement {
  const el = card.el.querySelector<HTMLElement>('.term-host .xterm-screen')!;
  el.dataset.testid ??= crypto.randomUUID();
  return el;
}

/** The middle of a cell, counted from 0, as the person sees it. */
function cellAt(card: TerminalCard, column: number, row: number) {
  // The rectangle already includes the zoom, so its width divided by the columns is the cell as
  // drawn. At 800 pixels and 80 columns, column 4 has its middle at 45.
  const { width, height } = screen(card).getBoundingClientRect();
  return { x: ((column + 0.5) * width) / card.term.cols, y: ((row + 0.5) * height) / card.term.rows };
}

async function drag(card: TerminalCard, from: number, to: number, row: number): Promise<void> {
  const el = screen(card);
  const { width } = el.getBoundingClientRect();
  // Starts and ends 0.3 of a cell outside the two middles, so that both end cells are well
  // covered: from 4 to 8 the pointer goes from 4.2 to 8.8 cell widths. This needs `from` to lie
  // left of `to`.
  const edge = (width / card.term.cols) * 0.3;
  const start = cellAt(card, from, row);
  const end = cellAt(card, to, row);
  await userEvent.dragAndDrop(el, el, {
    sourcePosition: { x: start.x - edge, y: start.y },
    targetPosition: { x: end.x + edge, y: end.y },
  });
}

for (const lens of [false, true]) {
  for (const zoom of [0.5, 1, 2]) {
    test(`at zoom ${zoom} ${lens ? 'with' : 'without'} the lens the mouse takes the cell under it`, async () => {
      const card = await liveCard({}, zoom);
      const { cols, rows } = card.term;
      if (lens) card.plan('dom', true, zoom);
      await vi.waitFor(() => expect(card.lens.zoom).toBe(lens ? zoom : 1));
      // The lens may enlarge the picture only; a changed grid would also move the cells that the
      // clicks below aim at.
      expect([card.term.cols, card.term.rows]).toEqual([cols, rows]);
      // Six line breaks put the text in row 6, counted from 0, far enough down for an error in
      // scale to hit another row. `hello` takes columns 4 to 8.
      await show(card, '\r\n\r\n\r\n\r\n\r\n\r\nabc hello world');
      await drag(card, 4, 8, 6);
      expect(card.copySelection()).toBe('hello');

      await show(card, REPORT_MOUSE);
      await userEvent.click(screen(card), { position: cellAt(card, 20, 6) });
      // Reports count from 1, so the cell 20, 6 is told as 21;7, once for the press and once for
      // the release.
      await vi.waitFor(() => expect(bench.end.typed).toBe('\x1b[<0;21;7M\x1b[<0;21;7m'));
    });
  }
}

test('under mouse reporting a drag selects here and copies, and the program hears nothing', async () => {
  const card = await liveCard();
  await show(card, `${REPORT_MOUSE}abc hello world`);
  await drag(card, 4, 8, 0);
  expect(bench.clipboard).toEqual(['hello']);
  expect(bench.end.typed).toBe('');

  // a middle click pastes what is selected in the field; a letter of two keys is typed all the same
  const field = card.term.textarea!;
  expect(field.value.slice(field.selectionStart, field.selectionEnd)).toBe('hello');
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Dead', keyCode: 229, bubbles: true }));
  await (
    await accent()
  )('á');
  await vi.waitFor(() => expect(bench.end.typed).toBe('á'));
});

// The events are dispatched in one go, without an await between them, so no timer of the input
// code can run until all of them are in. That is what a busy computer does to fast typing.
test('on a busy computer letters of several keys, and what follows them, arrive once and in order', async () => {
  const card = await liveCard();
  card.focusContent();
  const field = card.term.textarea!;
  const press = (key: string, keyCode: number) =>
    field.dispatchEvent(new KeyboardEvent('keydown', { key, keyCode, bubbles: true, cancelable: true }));
  // Key code 229 is what a browser gives for a key that the input method handles. The field's
  // value grows before `compositionend`, so text can be read from the field as well as from the
  // event, and must still be sent only once.
  const compose = (text: string) => {
    press('Process', 229);
    field.dispatchEvent(new CompositionEvent('compositionstart'));
    field.value += text;
    field.dispatchEvent(new CompositionEvent('compositionupdate', { data: text }));
    field.dispatchEvent(new CompositionEvent('compositionend', { data: text }));
  };
  const changed = (inputType: string, data?: string) =>
    field.dispatchEvent(new InputEvent('input', { inputType, data, composed: true }));
  const insert = (text: string) => {
    press('Process', 229);
    field.value += text;
    changed('insertText', text);
  };
  // A composition that ends empty, with a deletion inside it. The expected text still has its `o`
  // and no backspace, so nothing of this may reach the session.
  const takeBack = () => {
    press('Process', 229);
    field.dispatchEvent(new CompositionEvent('compositionstart'));
    press('Process', 229);
    changed('deleteContentBackward');
    field.dispatchEvent(new CompositionEvent('compositionend', { data: '' }));
  };
  compose('é');
  press('f', 70);
  compose('ã');
  compose('o');
  takeBack();
  insert('，');
  insert('。');
  // A modifier alone types nothing, and the arrow must come after all the text before it, as `ESC
  // [ A`.
  press('AltGraph', 225);
  press('ArrowUp', 38);
  await vi.waitFor(() => expect(bench.end.typed).toBe('éfão，。\x1b[A'));
});

test('what is typed while the session is on its way reaches it, unless that was long ago', async () => {
  let go = () => {};
  // The session waits for this promise, so everything typed before `go()` has to be kept by the
  // card.
  bench.hold = new Promise((resolve) => (go = resolve));
  const card = makeCard();
  card.setEngine(true);
  card.focusContent();
  await userEvent.keyboard('rm');
  // Bound before the spy is set: calling `performance.now` inside the mock would call the mock
  // itself without end.
  const now = performance.now.bind(performance);
  // A minute ahead, `rm` is too old to be sent, while `ls` and the paste are fresh. Each line
  // break of the paste, `\r\n` counting as one, becomes a space: `ls` and ` a b `.
  const later = vi.spyOn(performance, 'now').mockImplementation(() => now() + 60_000);
  await userEvent.keyboard('ls');
  card.input.paste(' a\r\nb\n'); // nor do its lines run one by one
  go();
  await vi.waitFor(() => expect(bench.end?.typed).toBe('ls a b '));
  later.mockRestore();
});

test('the rest of what was typed without a connection does not run alone once there is one', async () => {
  const card = await liveCard({ target: { kind: 'host', alias: 'train' } });
  await show(card, '~$ ');
  card.focusContent();
  // The connection made after the exit is refused once, which puts the card in `error`; the one
  // after that succeeds without the test doing anything.
  bench.refusals = ['unreachable'];
  bench.end.tell({ t: 'exit', code: 255 });
  await vi.waitFor(() => expect(card.state).toBe('error'));
  await userEvent.keyboard('cd /old{Enter}rm -r');
  await vi.waitFor(() => expect(card.state).toBe('live'));
  expect(card.silence.el.hidden).toBe(false);
  // The card is live again, but this is the tail of a command whose beginning was lost. Sent
  // alone, ` *` and Enter would run as a command of their own.
  await userEvent.keyboard(' *{Enter}');
  expect(card.silence.el.textContent).toBe('Pare de digitar por um instante: o começo se perdeu');
  // Three seconds later counts as the pause that the message asks for, so `pwd` arrives, and
  // arrives alone.
  const now = performance.now.bind(performance);
  const later = vi.spyOn(performance, 'now').mockImplementation(() => now() + 3000);
  await userEvent.keyboard('pwd');
  await vi.waitFor(() => expect(bench.end.typed).toBe('pwd'));
  later.mockRestore();
});

test('who left by a key is not told, once the connection breaks, that something typed was lost', async () => {
  const card = await liveCard({ target: { kind: 'host', alias: 'train' } });
  // Mode 1004 makes the terminal report focus: the blur below sends `ESC [ O`. Such a report and a
  // bare Shift are nothing that the person typed, so there is no loss to tell of.
  await show(card, '\x1b[?1004h$ ');
  card.focusContent();
  await userEvent.keyboard('{Shift}');
  card.term.blur();
  await vi.waitFor(() => expect(bench.end.typed).toContain('\x1b[O'));
  bench.end.tell({ t: 'exit', code: 255 });
  await vi.waitFor(() => expect(card.state).toBe('exited'));
  await vi.waitFor(() => expect(card.state).toBe('live'));
  expect(card.silence.el.hidden).toBe(true);
});

test('a paste in whose middle the connection broke is told of, and ends before what is typed next', async () => {
  const card = await liveCard({ target: { kind: 'host', alias: 'train' } });
  await show(card, '\x1b[?2004h$ ');
  // 6000 characters, enough for the connection to break before the paste is through. Mode 2004
  // wraps a paste in `ESC [ 200 ~` and `ESC [ 201 ~`, so the break leaves one open.
  card.input.paste('linha\n'.repeat(1000));
  await show(card, 'linha');
  bench.end.tell({ t: 'exit', code: 255 });
  await vi.waitFor(() => expect(card.state).toBe('exited'));
  await vi.waitFor(() => expect(card.state).toBe('live'));
  expect(card.silence.el.textContent).toBe('O que você digitou sem conexão pode ter se perdido');
  await show(card, '\x1b[?2004h$ ls\x1b[?1000;2004l'); // the last lines of a session that has ended
  expect(bench.end.typed).toBe('');
  // Only this prompt, which leaves bracketed paste on, belongs to a session that is ready. The
  // card then sends an opening and a closing mark with nothing between, which ends the paste left
  // open.
  await show(card, '\x1b[?2004h$ ');
  await vi.waitFor(() => expect(bench.end.typed).toBe('\x1b[200~\x1b[201~'));
});

test('whoever connects anew in the middle of a paste goes on behind it', async () => {
  const card = await liveCard({ target: { kind: 'host', alias: 'train' } });
  await show(card, '\x1b[?2004h$ ');
  card.input.paste('linha '.repeat(200));
  card.reconnect(); // nothing has come back for a while
  await vi.waitFor(() => expect(bench.ends).toHaveLength(2));
  await show(card, '\x1b[?2004h$ ');
  await vi.waitFor(() => expect(bench.end.typed).toBe('\x1b[200~\x1b[201~'));
  await show(card, `${'linha '.repeat(20)}^[[200~`); // a shell took the beginning for a part of the open paste
  // The shell shows the second opening mark as text. It is six characters, as ESC is one although
  // it is drawn as `^[`, so six deletes take it away.
  await vi.waitFor(() => expect(bench.end.typed).toBe(`\x1b[200~\x1b[201~${'\x7f'.repeat(6)}`));
});

test.each(['ended', 'failed'])('who starts a session anew that has %s types into it at once', async (how) => {
  // A first connection that is refused leads to `failed`; an exit with code 0 leads to `ended`.
  // Both must behave alike from here on.
  if (how === 'failed') bench.refusals = ['refused'];
  const card = makeCard();
  card.setEngine(true);
  card.focusContent();
  if (how === 'ended') {
    await vi.waitFor(() => expect(card.state).toBe('live'));
    bench.end.tell({ t: 'exit', code: 0 });
  }
  await vi.waitFor(() => expect(card.phase.kind).toBe(how));
  await userEvent.keyboard('{Control>}d{/Control}'); // once too often
  const now = performance.now.bind(performance);
  const later = vi.spyOn(performance, 'now').mockImplementation(() => now() + 3000); // they have read what the card says
  // Enter starts the session and is not sent to it. `ls` is typed while the connection is made and
  // must come before ` -l`, which follows once the card is live.
  await userEvent.keyboard('{Enter}ls');
  await vi.waitFor(() => expect(card.state).toBe('live'));
  await userEvent.keyboard(' -l');
  await vi.waitFor(() => expect(bench.end.typed).toBe('ls -l'));
  later.mockRestore();
});

// The key code cannot decide here: 220 stands for both `]` and `\\`, so the expected control
// characters follow from `key`. Alt puts ESC before the sign, also for a letter outside ASCII.
test('Ctrl and Alt with a sign send that sign, wherever it is on the keyboard', async () => {
  const card = await liveCard();
  card.focusContent();
  const press = (key: string, keyCode: number, held: KeyboardEventInit) =>
    card.term.textarea!.dispatchEvent(new KeyboardEvent('keydown', { key, keyCode, bubbles: true, ...held }));
  // as a Brazilian keyboard gives them
  for (const [key, keyCode] of [
    ['[', 221],
    [']', 220],
    ['\\', 220],
    ['/', 191],
  ] as const)
    press(key, keyCode, { ctrlKey: true });
  for (const [key, keyCode] of [
    ['ç', 186],
    ['[', 221],
    ['b', 66],
  ] as const)
    press(key, keyCode, { altKey: true });
  await vi.waitFor(() => expect(bench.end.typed).toBe('\x1b\x1d\x1c\x1f\x1bç\x1b[\x1bb'));
});

/**
 * ESC, BEL and the one-byte control sequence introducer `\x9b` each become a space and a line feed
 * becomes a carriage return, so the only closing mark is the terminal's own.
 */
const pastes: [what: string, text: string, typed: string][] = [
  ['an escape sequence cannot end the paste', 'a\x1b[201~rm -rf\n', '\x1b[200~a [201~rm -rf\r\x1b[201~'],
  ['tabs stay, other control characters do not', 'a\tb\x07\x9bc', '\x1b[200~a\tb  c\x1b[201~'],
];

for (const [what, text, typed] of pastes) {
  test(`native paste: ${what}`, async () => {
    const card = await liveCard();
    await show(card, '\x1b[?2004h');
    card.focusContent();
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    document.activeElement!.dispatchEvent(event);
    await vi.waitFor(() => expect(bench.end.typed).toBe(typed));
  });
}

test('the program with the keyboard may write the clipboard, and none may read it', async () => {
  const card = await liveCard();
  (document.activeElement as HTMLElement | null)?.blur();
  // Sequence 52 sets the clipboard from base64. The card has no keyboard at this point, so
  // `unseen` must not appear in the expectation below.
  await show(card, `\x1b]52;c;${btoa('unseen')}\x07`);
  card.focusContent();
  // `btoa` takes one byte per character, so `á` is given as its two UTF-8 bytes. The `?` asks to
  // read the clipboard and `***` is not base64: neither gets an answer nor changes anything.
  await show(card, `\x1b]52;c;${btoa('ol\xc3\xa1')}\x07\x1b]52;c;?\x07\x1b]52;c;***\x07`);
  expect(bench.clipboard).toEqual(['olá']);
  expect(bench.end.typed).toBe('');
});

test('Ctrl+click opens what is under the pointer, a plain click does not', async () => {
  const card = await liveCard({ directory: '/home/ana' });
  // The two Japanese signs are two cells wide each, so the address begins at column 5 and the path
  // at 27; columns 10 and 32 lie inside them. The path opens from the card's directory, without
  // its `:12`.
  await show(card, '日本 https://example.com/a src/main.go:12');
  const at = (column: number) => ({ position: cellAt(card, column, 0) });
  await userEvent.click(screen(card), at(10));
  await userEvent.keyboard('{Control>}');
  await userEvent.click(screen(card), at(10));
  await userEvent.click(screen(card), at(32));
  await userEvent.keyboard('{/Control}');
  await vi.waitFor(() => expect(bench.opened).toEqual(['https://example.com/a', '/home/ana/src/main.go']));

  const shown: string[] = [];
  // `push` returns the new length, so the hook answers true and takes the address over:
  // `bench.opened` stays at two.
  cardHooks.showThere = (_, address) => shown.push(address) > 0;
  await userEvent.keyboard('{Control>}');
  await userEvent.click(screen(card), at(10));
  await userEvent.keyboard('{/Control}');
  // The hooks are shared by the whole page, so one left behind would catch the links of later
  // tests.
  delete cardHooks.showThere;
  expect([shown, bench.opened.length]).toEqual([['https://example.com/a'], 2]);
});

test('an address that wraps is one link, which shows as one while Ctrl is held', async () => {
  const card = await liveCard();
  // The address is longer than a row whatever the width, so column 3 of row 1 lies in its second
  // part, and the click there must still open all of it.
  const address = `https://example.com/${'a'.repeat(card.term.cols)}/end`;
  await show(card, `go to ${address} now`);
  await userEvent.hover(screen(card), { position: cellAt(card, 3, 1) });
  const isPointer = () => card.el.querySelector('.xterm-cursor-pointer') !== null;
  await userEvent.keyboard('{Control>}');
  await vi.waitFor(() => expect(isPointer()).toBe(true));
  await userEvent.click(screen(card), { position: cellAt(card, 3, 1) });
  await userEvent.keyboard('{/Control}');
  await vi.waitFor(() => expect(isPointer()).toBe(false));
  expect(bench.opened).toEqual([address]);
});

const wheelUp = (card: TerminalCard) =>
  screen(card).dispatchEvent(new WheelEvent('wheel', { deltaY: -60, bubbles: true, cancelable: true }));

test('a wheel turned up shows the history, and a key leads back', async () => {
  setFeatures(['terminalHistory']);
  const lines = Array.from({ length: 100 }, (_, index) => `line ${index}`);
  const asked: unknown[] = [];
  bench.request = (method, params) => {
    asked.push([method, params]);
    return { ok: { text: lines.join('\n') } };
  };
  const card = await liveCard();
  await show(card, REPORT_MOUSE);
  card.focusContent();
  wheelUp(card);
  wheelUp(card);
  await vi.waitFor(() => expect(card.history.lines()).toBeDefined());
  // The second wheel event came while the first request was on its way: it is held and added to
  // the first, with no request of its own.
  expect(asked).toEqual([['terminal.history', { workspace: 'workspace', node: card.id, lines: 3000 }]]);
  expect(card.history.lines()!.at(-1)).toBe('line 91'); // 120 pixels are 8 lines
  await userEvent.keyboard('x');
  expect(card.history.shown).toBe(false);
  await vi.waitFor(() => expect(bench.end.typed).toBe('x'));
});

test('without history the program gets the wheel after all, and keeps it', async () => {
  setFeatures(['terminalHistory']);
  let asked = 0;
  bench.request = () => {
    asked++;
    return { ok: { text: '' } };
  };
  const card = await liveCard();
  await show(card, REPORT_MOUSE);
  wheelUp(card);
  // Button 64 is the wheel turned up. The empty answer makes the card pass on the event it held.
  await vi.waitFor(() => expect(bench.end.typed).toMatch(/^\x1b\[<64;/));
  const { length } = bench.end.typed;
  wheelUp(card);
  await vi.waitFor(() => expect(bench.end.typed.length).toBeGreaterThan(length));
  // The second turn falls in the time in which the wheel stays with the program, so no history is
  // asked for again.
  expect(asked).toBe(1);
});

test('undo belongs to the canvas until something is typed', async () => {
  const card = await liveCard();
  card.focusContent();
  card.setUndoByTab(true);
  // Neither Shift nor this Ctrl+Z counts as typing. Only after the `a` does Ctrl+Z go to the
  // program, as `\x1a`; the expected text has just one.
  await userEvent.keyboard('{Shift}{Control>}z{/Control}');
  expect(card.undoByTab).toBe(true);
  await userEvent.keyboard('a{Control>}z{/Control}');
  await vi.waitFor(() => expect(bench.end.typed).toBe('a\x1a'));
});

test('the find bar extends a growing text, moves on with Enter and gives the keyboard back', async () => {
  const card = await liveCard();
  // `foo` stands at columns 3, 7 and 12, the second inside `food`. `fo` alone matches at 0, and
  // the longer text moves the match to 3.
  await show(card, 'fo foo food foo');
  card.showFind();
  const column = () => card.term.getSelectionPosition()?.start.x;
  await userEvent.keyboard('foo');
  expect([card.term.getSelection(), column()]).toEqual(['foo', 3]);
  await userEvent.keyboard('{Enter}');
  expect(column()).toBe(7);
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  expect(column()).toBe(3);
  card.el.querySelector<HTMLElement>('[title="Só palavras inteiras"] input')!.click();
  await userEvent.keyboard('{Escape}');
  expect(card.find!.shown).toBe(false);
  expect(card.hasFocus).toBe(true);
  expect(bench.end.typed).toBe('');
});

test('the find bar also finds what only the session still has', async () => {
  setFeatures(['terminalHistory']);
  const lines = [
    'old error',
    'error again',
    ...Array.from({ length: 100 }, (_, index) => `line ${index}`),
    'foo last line', // the bar begins with what was searched before
  ];
  bench.request = () => ({ ok: { text: lines.join('\n') } });
  const card = await liveCard();
  await show(card, `${REPORT_MOUSE}foo last line`);
  card.showFind();
  const found = () => [card.history.selection, card.history.screen?.getSelectionPosition()?.start.y];
  await userEvent.keyboard('last');
  // `last` is on the live screen, so the history stays closed. `error` is only in the session's
  // text, and the search there begins from the end: row 1 comes before row 0.
  expect([card.history.shown, card.term.getSelection()]).toEqual([false, 'last']);
  await userEvent.keyboard('{Control>}a{/Control}error');
  await vi.waitFor(() => expect(found()).toEqual(['error', 1]));
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  expect(found()).toEqual(['error', 0]);
});

test('what is found while the history opens is still found when it is there', async () => {
  setFeatures(['terminalHistory']);
  let answer = () => {};
  // The answer is held back until `answer()` is called, so that the search can change while the
  // history is on its way.
  bench.request = () => new Promise((done) => (answer = () => done({ ok: { text: 'old\nlast line' } })));
  const card = await liveCard();
  await show(card, `${REPORT_MOUSE}last line`);
  card.showFind();
  // `q` is nowhere on the screen, which sends the search to the history. `last` is then found in
  // the live terminal, and must be selected again in the view that opens over it.
  await userEvent.keyboard('q{Backspace}last');
  expect(card.copySelection()).toBe('last');
  answer();
  await vi.waitFor(() => expect(card.history.shown).toBe(true));
  await vi.waitFor(() => expect(card.copySelection()).toBe('last'));
});
