/*
 * Drives terminal cards in a real browser page and checks the whole path from attaching through
 * output, typing and resizing to losing the session. `bench` plays the engine: it records
 * attaches, typed text and orders, and can hold back or refuse an attach. A test makes a card,
 * lets the bench print or send a message, and then reads the card's phase, its overlay and the
 * lines of its emulator. Ports, timers and the emulator answer late, so most expectations are
 * retried with `vi.waitFor`; those without it rely on something that has already happened.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import { accent } from '../../../test/pages/hand.ts';
import { bench, liveCard, makeCard, show } from '../../../test/pages/terminal-bench.ts';
import { TerminalActivity } from './activity.ts';
import { setTerminalFont, terminalsServerChanged } from './all-terminals.ts';
import type { TerminalCard } from './card.ts';
import { setFeatures } from '../base/features.ts';
import { openingQueue } from '../cards/opening.ts';
import { terminalHooks } from './channel.ts';

const host = (alias: string) => ({ target: { kind: 'host', alias } as const });
/**
 * Null while the overlay shows nothing, otherwise its text and the label of its button, which is
 * null when there is nothing to press.
 */
const overlay = (card: { overlay: { info: { text: string; action: string | null } | null } }) =>
  card.overlay.info && [card.overlay.info.text, card.overlay.info.action];

test('a card shows its session, passes keys on and follows its size', async () => {
  const card = await liveCard();
  // The port is there already, so `state` is live, but the phase waits for the first bytes, or for
  // OPENING_MS when none come.
  expect(card.phase.kind).toBe('opening');
  await show(card, 'olá\r\n$ ');
  expect(card.phase.kind).toBe('live');
  expect(card.lines()[0]).toBe('olá');

  let typed = 0;
  card.onTyped = () => typed++;
  card.focusContent();
  await show(card, '\x1b[c'); // the program asks, the emulator answers: nobody typed
  // The emulator's answer has to arrive first; without this wait the zero below would hold merely
  // because nothing had happened yet.
  await vi.waitFor(() => expect(bench.end.typed).not.toBe(''));
  expect(typed).toBe(0);
  // The emulator goes by `keyCode` to tell a printable key, so a made-up event needs it beside
  // `key`.
  const key = { key: 'a', code: 'KeyA', keyCode: 65, bubbles: true, cancelable: true };
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', key));
  // The answer to the program's question stands before the letter, hence a match at the end and
  // not equality.
  await vi.waitFor(() => expect(bench.end.typed).toMatch(/a$/));
  expect(typed).toBe(1);

  const { cols, rows } = card.term;
  card.update({ ...card.node, frame: { ...card.node.frame, w: 700, h: 400 } });
  // Exactly one message: the first size travelled with the attach, and `resized()` is silent while
  // the size equals the one last told.
  await vi.waitFor(() =>
    expect(bench.end.messages).toEqual([{ t: 'resize', cols: card.term.cols, rows: card.term.rows }]),
  );
  expect(card.term.cols).toBeGreaterThan(cols);
  expect(card.term.rows).toBeGreaterThan(rows);
});

test('the end of a flood is drawn, a selection too, and keys are taken under the cursor', async () => {
  const card = await liveCard();
  const rows = card.el.querySelector('.xterm-rows')!;
  // 50,000 lines of 19 bytes are 950,000 bytes, enough for `drawLess` to matter. The last state
  // must be drawn even when frames before it were left out.
  await show(card, `${'a line of a flood\r\n'.repeat(50_000)}the end`);
  await vi.waitFor(() => expect(rows.lastElementChild!.textContent).toMatch(/^the end/));
  const x = (element: Element) => element.getBoundingClientRect().x;
  // The hidden textarea takes the keys. It must stand 7 cells to the right of the rows' edge, just
  // behind "the end".
  expect(x(card.term.textarea!)).toBeCloseTo(x(rows) + 'the end'.length * card.lens.cell.w, 0);

  const selected = () => card.el.querySelector('.xterm-selection')!.childElementCount;
  card.selectAll();
  await vi.waitFor(() => expect(selected()).toBeGreaterThan(0));
  card.term.clearSelection();
  await vi.waitFor(() => expect(selected()).toBe(0));
});

test('a few bytes that ask for endless steps do not hold up the window', async () => {
  const card = await liveCard();
  const [many, { rows }] = [2 ** 31 - 1, card.term];
  // With the largest count each: scroll up, insert lines, repeat the x, tab forward, then delete
  // lines from the top left corner. The last one empties the screen, so the text after it lands in
  // the first row.
  await show(card, `gone\x1b[${many}S\x1b[${many}Lx\x1b[${many}b\x1b[${many}I\x1b[H\x1b[${many}Mstill here`);
  expect(card.screenLines()).toEqual(['still here', ...Array.from({ length: rows - 1 }, () => '')]);
});

test('a size that changes while attaching is sent once the port is there', async () => {
  let go = () => {};
  // The attach stays unanswered until `go()` is called, which keeps the card in `attaching`
  // meanwhile.
  bench.hold = new Promise((resolve) => (go = resolve));
  const card = makeCard();
  const widen = (w: number) => card.update({ ...card.node, frame: { ...card.node.frame, w } });
  card.setEngine(true);
  // This is still in time: the first `ask()` lets one timer pass before it reads the size, so the
  // attach already carries the width of 600.
  widen(600); // as whoever made the card does when it opens as a tab
  const { cols, rows } = card.term;
  await vi.waitFor(() => expect(bench.attaches).toMatchObject([{ cols, rows }]));
  // Now the size has been read and there is no port, so `resized()` sends nothing. `opened()`
  // later compares the sent size with the current one and makes up for it.
  widen(700);
  go();
  await vi.waitFor(() => expect(bench.end?.messages).toEqual([{ t: 'resize', cols: card.term.cols, rows }]));
  expect(card.term.cols).toBeGreaterThan(cols);
});

test('what is typed while the window draws its first picture goes into the session', async () => {
  openingQueue.hold();
  const card = makeCard();
  card.setEngine(true);
  // While the queue is held this does not open the emulator but begins the type-ahead in the
  // card's host. After the release `takeOver()` passes the collected text to the session.
  card.focusContent();
  document.execCommand('insertText', false, 'ls');
  openingQueue.release();
  await vi.waitFor(() => expect(bench.end?.typed).toBe('ls'));
  expect(document.activeElement).toBe(card.term.textarea);
  expect(bench.attaches).toMatchObject([{ cols: card.term.cols, rows: card.term.rows }]);
  expect(bench.end.messages).toEqual([]); // no other size
});

test('a letter of two keys that is half typed when the emulator opens stays whole', async () => {
  openingQueue.hold();
  const card = await liveCard();
  card.focusContent();
  await userEvent.keyboard('caf');
  // One key of the letter comes before the release and the other after it. `open()` hands over
  // through `whenWhole`, so the emulator must not take the keyboard in between and break the
  // composition.
  const letter = await accent();
  openingQueue.release();
  await letter('é');
  await userEvent.keyboard(' com');
  await vi.waitFor(() => expect(bench.end.typed).toBe('café com'));
  expect(document.activeElement).toBe(card.term.textarea);
});

test('a session that is there before its emulator has the size of the card, with any font', async () => {
  // With the queue held the session attaches before there is an emulator, so its size comes from
  // `cellsIn` and not from the emulator's own measuring. `end` is kept here because `bench.end`
  // moves on with the next card.
  const begin = async (font: number) => {
    setTerminalFont(font);
    openingQueue.hold();
    const card = await liveCard();
    return { card, end: bench.end, asked: bench.attaches.at(-1) };
  };
  for (const font of [11, 14, 18]) {
    const { card, asked } = await begin(font);
    openingQueue.release();
    // Both ways of measuring must agree for each font, or every session would be resized as soon
    // as its emulator opens.
    expect(asked).toMatchObject({ cols: card.term.cols, rows: card.term.rows });
  }
  const { card, end } = await begin(18);
  // The font changes between attaching and opening, so the size told at font 18 is out of date,
  // and `open()` corrects it with a single resize.
  setTerminalFont(13);
  openingQueue.release();
  await vi.waitFor(() => expect(end.messages).toEqual([{ t: 'resize', cols: card.term.cols, rows: card.term.rows }]));
});

/**
 * `server` decides about code 255: without a reason it means a lost connection for a host target,
 * because ssh ends with 255 when its connection fails. For a local session it is an ordinary end.
 */
const ends: [
  what: string,
  message: object,
  server: boolean,
  state: string,
  text: string | undefined,
  action: string | null,
][] = [
  ['ended', { t: 'exit', code: 0, reason: 'ended' }, false, 'exited', 'A sessão terminou.', 'Iniciar de novo'],
  ['closed', { t: 'exit', code: null, reason: 'closed' }, false, 'exited', 'A sessão terminou.', 'Iniciar de novo'],
  [
    'detached',
    { t: 'exit', reason: 'detached' },
    true,
    'exited',
    'Desanexado. A sessão continua no servidor.',
    'Reconectar',
  ],
  ['255 on a server', { t: 'exit', code: 255 }, true, 'exited', 'Reconectando…', 'Tentar agora'],
  ['255 here', { t: 'exit', code: 255 }, false, 'exited', 'A sessão terminou.', 'Iniciar de novo'],
  ['a lost engine', { t: 'lost' }, false, 'lost', 'Conectando ao motor…', null],
];

for (const [what, message, server, state, text, action] of ends) {
  test(`the end of a channel: ${what}`, async () => {
    const card = await liveCard(server ? host('ended') : {});
    bench.end.print('last words');
    bench.end.tell(message);
    await vi.waitFor(() => expect(card.state).toBe(state));
    expect(overlay(card)).toEqual([text, action]);
    // `exited()` leaves waiting output alone, while a lost link goes through `close()`, which
    // drops it. So the last words can be demanded just for the exits.
    if (state === 'exited') await vi.waitFor(() => expect(card.lines()[0]).toBe('last words'));
  });
}

test('the engine comes back: the card attaches again and shows only the new screen', async () => {
  // Without this feature the attach carries neither `retry` nor `shown`, and the last expectation
  // would fail.
  setFeatures(['terminalState']);
  const card = await liveCard();
  await show(card, 'old screen');
  bench.end.print('x'.repeat(300_000)); // still on its way into the emulator when the link goes
  bench.end.tell({ t: 'lost' });
  card.setEngine(false);
  await vi.waitFor(() => expect(card.state).toBe('lost'));
  // The state is `lost` by now, so `resume()` attaches again, and `opened()` restarts the output
  // because this is the second attach.
  card.setEngine(true);
  await vi.waitFor(() => expect(card.state).toBe('live'));
  await show(card, 'new screen');
  expect(card.lines().filter(Boolean)).toEqual(['new screen']);
  expect(bench.attaches[1]).toMatchObject({ shown: expect.stringMatching(/x$/) }); // the session may have ended with the engine
});

test('the last screen stays while the server cannot be reached', async () => {
  setFeatures(['terminalState']);
  const card = await liveCard(host('gone'));
  await show(card, 'last words');
  bench.refusals = ['unreachable'];
  bench.end.tell({ t: 'exit', code: 255 });
  await vi.waitFor(() => expect(card.phase.kind).toBe('reconnecting'));
  // Skips the rest of the one-second delay: the timer is cancelled and the card attaches at once.
  card.channel.networkChanged();
  await vi.waitFor(() => expect([card.stats.attaches, card.state]).toEqual([2, 'error']));
  // The callback of an empty write comes after all earlier writes are processed, so anything that
  // wiped the screen would show by now.
  await new Promise((resolve) => card.term.write('', () => resolve(null)));
  expect(card.lines()[0]).toBe('last words');
  expect(bench.attaches[1]).toMatchObject({ retry: true, shown: 'last words' }); // its machine may have been restarted
});

test('an unreachable server is tried after 1, 2, 4, 8 and then every 15 seconds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // `failed` would end the attempts if it came first. In third place it does not, because an
  // attempt is already counted.
  bench.refusals = ['unreachable', 'timeout', 'failed', 'unreachable', 'unreachable', 'unreachable'];
  const card = makeCard(host('far'));
  card.setEngine(true);
  // The delay doubles up to a limit: attempt 4 gives 2 ** 3 = 8 seconds, attempt 5 would give 16
  // and is cut to 15.
  for (const [index, seconds] of [1, 2, 4, 8, 15, 15].entries()) {
    const phase = { kind: 'reconnecting', attempt: index + 1 };
    // `vi.waitFor` moves a faked clock on by its interval at each try. With 0 the clock stands
    // still, and the milliseconds counted below stay exact.
    await vi.waitFor(() => expect(card.phase).toMatchObject(phase), { interval: 0 });
    if (index === 0) expect(card.el.querySelector('.to-reason')!.textContent).toBe('mensagem de unreachable');
    expect(bench.attaches).toHaveLength(index + 1);
    vi.advanceTimersByTime(seconds * 1000 - 1);
    expect(bench.attaches).toHaveLength(index + 1);
    vi.advanceTimersByTime(1);
    expect(bench.attaches).toHaveLength(index + 2);
  }
  vi.useRealTimers();
  // The six refusals are used up, so the seventh attach succeeds.
  await vi.waitFor(() => expect(card.state).toBe('live'));
});

test('a card says that its server is silent once what was typed may be lost, and no longer than that', async () => {
  let answers = true;
  const asked = vi.fn(async () => answers);
  terminalHooks.answers = asked;
  const card = await liveCard(host('train'));
  const pill = () => card.silence.el;
  const press = () => {
    card.focusContent();
    const key = { key: 'a', code: 'KeyA', keyCode: 65, bubbles: true, cancelable: true };
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', key));
  };
  await show(card, '$ ');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  press(); // at the question for a password, which shows nothing
  await vi.advanceTimersByTimeAsync(2500);
  // The server was asked once, by its alias, and its answer keeps the pill hidden although the key
  // showed nothing.
  expect([asked.mock.calls, pill().hidden]).toEqual([[['train']], true]);
  answers = false;
  press();
  await vi.advanceTimersByTimeAsync(2500);
  expect(pill().textContent).toBe('train não responde: o que você digitar pode se perder');
  expect(pill().hidden).toBe(false);
  vi.useRealTimers();
  // Output of any kind ends the silence, since it shows that the server is there again.
  await show(card, 'a');
  expect(pill().hidden).toBe(true);
});

test('a refusal waits for the person, with the question about an unknown key', async () => {
  const hostKey = { alias: 'new', name: 'Novo', host: 'new', fingerprint: 'SHA256:1', keyType: 'ed25519' };
  terminalHooks.pendingKey = (alias) => (alias === 'new' ? hostKey : null);
  // Compares by identity: the card has to hand back the very key that `pendingKey` gave it.
  terminalHooks.trustKey = async (key) => key === hostKey;
  bench.refusals = ['refused', 'refused'];
  const plain = makeCard(host('other'));
  const asking = makeCard(host('new'));
  plain.setEngine(true);
  asking.setEngine(true);
  await vi.waitFor(() => expect([plain.state, asking.state]).toEqual(['error', 'error']));
  expect(overlay(plain)).toEqual(['mensagem de refused', 'Tentar de novo']);
  expect(overlay(asking)).toEqual(['A chave de Novo ainda não foi confirmada.', 'Conferir a chave…']);
  plain.channel.networkChanged();
  // No wait is needed: `attach()` would set the state to `attaching` before it returns. A refusal
  // stays, because a changed network does not alter the server's answer.
  expect(plain.state).toBe('error');
  asking.el.querySelector<HTMLElement>('.to-button')!.click();
  expect(asking.hasFocus).toBe(true); // wherever the keyboard was before
  await vi.waitFor(() => expect(asking.state).toBe('live'));
});

test('all terminals that a server refused connect once its key or its settings have changed', async () => {
  bench.refusals = ['refused', 'refused'];
  const cards = [makeCard(host('new')), makeCard(host('new'))];
  for (const card of cards) card.setEngine(true);
  await vi.waitFor(() => expect(cards.map(({ state }) => state)).toEqual(['error', 'error']));
  terminalsServerChanged('new');
  await vi.waitFor(() => expect(cards.map(({ state }) => state)).toEqual(['live', 'live']));
});

test('a seventh terminal of a server waits, and takes a place when the person wants it', async () => {
  const six: TerminalCard[] = [];
  for (let count = 0; count < 6; count++) six.push(await liveCard(host('busy')));
  const seventh = makeCard(host('busy'));
  seventh.setEngine(true);
  expect(overlay(seventh)?.[1]).toBe('Conectar este');
  seventh.focusContent(); // the keyboard alone presses the button too
  // The card's host hears the key in the capture phase and passes it to the overlay, which presses
  // its button. That attaches with `force` and so takes a slot.
  seventh.term.textarea!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  await vi.waitFor(() => expect(seventh.state).toBe('live'));
  // The first card yields because its `lastFocusAt` is the smallest; each card sets it when its
  // port opens.
  expect(six[0]!.phase.kind).toBe('waiting');
  expect(bench.ends[0]!.orders()).toEqual(['detach']);
  // Disposing offers the slot again, and the card that waits for this server takes it without
  // being asked.
  six[1]!.dispose();
  await vi.waitFor(() => expect(six[0]!.state).toBe('live'));
});

test('a port that comes for a card that is gone is given back', async () => {
  let go = () => {};
  bench.hold = new Promise((resolve) => (go = resolve));
  const card = makeCard();
  card.setEngine(true);
  // The request must be on its way before the card goes; a card disposed earlier would not ask at
  // all.
  await vi.waitFor(() => expect(bench.attaches).toHaveLength(1));
  card.dispose();
  go();
  // `ask()` finds the card disposed, detaches and closes the port; otherwise the session would
  // stay attached with nobody to read it.
  await vi.waitFor(() => expect(bench.end?.orders()).toEqual(['detach']));
});

test('flow control asks for one pause and one resume, and loses nothing', async () => {
  const card = await liveCard();
  const line = `${'0123456789'.repeat(5)}\r\n`;
  const chunk = new TextEncoder().encode(line.repeat(1000)); // 52 kB
  for (let count = 0; count < 5; count++) bench.end.print(chunk);
  await vi.waitFor(() => expect(bench.end.orders()).toEqual(['pause', 'resume']));
  await vi.waitFor(() => expect(card.output.inflight).toBe(0));
  expect(card.stats.received).toBe(5 * chunk.length);
  // 5,000 full lines and the empty one with the cursor make 5,001; all but the rows in view lie
  // above. With 24 rows that is 4,977.
  expect(card.term.buffer.active.baseY).toBe(5 * 1000 + 1 - card.term.rows);
  // Checked again after everything is processed, as a second pause could have come after the first
  // check.
  expect(bench.end.orders()).toEqual(['pause', 'resume']);
});

test('only a changed screen ends the quiet, and not what a program draws anew for us', async () => {
  // The clock stands still unless the test moves it, so the quiet times below are exact numbers.
  let now = performance.now();
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now);
  const card = await liveCard();
  await show(card, 'prompt');
  expect(card.quietMs()).toBe(Infinity);
  now += 1100;
  await show(card, 'work');
  expect(card.quietMs()).toBe(0);
  now += 150;
  // The new width makes a program draw its screen again. What follows at once must not count as
  // news, so the quiet still runs from "work", 150 ms ago.
  card.update({ ...card.node, frame: { ...card.node.frame, w: 700 } });
  await show(card, '\r\nprompt');
  expect(card.quietMs()).toBe(150);
  now += 1100;
  await show(card, '\x1b]0;title\x07');
  // A title changes nothing on the screen, so the quiet goes on: 150 + 1100 = 1250.
  expect(card.quietMs()).toBe(1250);
  await show(card, ' goes on');
  expect(card.quietMs()).toBe(0);
  clock.mockRestore();

  const activity = new TerminalActivity(card.term);
  activity.redraws();
  activity.received();
  expect(activity.quietMs(20)).toBe(Infinity); // nor while it is on its way to the screen
});

test('a card that closes in the middle of its output looks at its screen no more', async () => {
  const card = await liveCard();
  const looked = vi.spyOn(card.term, 'buffer', 'get');
  card.dispose();
  // The emulator may still report processed bytes after the card is disposed; that late call must
  // not read the buffer.
  card.activity.processed(); // as the emulator tells of the bytes that it had by then
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(looked).not.toHaveBeenCalled();
});

test('emoji take as many columns as tmux counts', async () => {
  const card = await liveCard();
  const columns: Record<string, number> = { '🚀✅': 4, '🇧🇷🇵🇹': 4, '👨‍💻é': 3, '👩‍👩‍👧‍👦': 2, '🏳️‍🌈': 1, '❤️': 1, र्‍य: 1 };
  for (const [text, width] of Object.entries(columns)) {
    // Returns to the first column and clears the line, then writes the text and a bar. The cursor
    // ends one column after the text's width: 4 columns of emoji and the bar give 5.
    await show(card, `\r\x1b[K${text}|`);
    expect([text, card.term.buffer.active.cursorX]).toEqual([text, width + 1]);
    // The characters must also come back whole, with their joiners and marks, and not just take
    // the right width.
    expect(card.lines()[0]).toBe(`${text}|`);
  }
});
