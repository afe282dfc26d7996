/*
 * Runs the X11 side of the voice end to end against a real X server started for these tests. Keys
 * faked over one connection reach either the editor, which keeps what it got as text, or the code
 * under test on the other connection, which pastes, presses or calls back. All tests share one
 * keyboard, clipboard and front window, so each must let go of its keys, stop what it started and
 * put the editor back in front. What should happen is polled for; before asserting that nothing
 * happened, a test first lets both connections catch up.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, describe, test, vi } from 'vitest';
import { hasXServer, startXServer, type XServer } from '../../../test/x-server.ts';
import { XClipboard } from '../x-clipboard.ts';
import { words, XDisplay, type XEvent } from '../x-display.ts';
import { openExtensions, type XTestExtension } from './extensions.ts';
import { PRESS, RELEASE } from './keyboard.ts';
import type { FrontApp } from './other-apps.ts';
import { XOtherApps } from './x-other-apps.ts';

// Two connections to one desktop: this program's, and one that plays a person at the keyboard and the editor they write in.

/** Keys by their place on every keyboard. */
const Key = { rightAlt: 108, control: 37, shift: 50, letter: 38, insert: 118, enter: 36 } as const;
/**
 * Modifier bits of the core protocol. The editor compares them exactly, so Shift with Alt also
 * held is not a paste.
 */
const [CONTROL, SHIFT] = [4, 1];
/**
 * Event codes that FakeInput takes as its type, as 2 and 3 are for keys.
 */
const BUTTON = { press: 4, release: 5 } as const;

type EditorClient = XDisplay['client'] & {
  SetInputFocus(window: number, revert: number): void;
};

class Editor {
  text = '';
  selected = '';
  readonly window: number;
  /**
   * Handling Insert waits for the clipboard, so presses are chained. Otherwise a Return right
   * after a paste could be written before the pasted text.
   */
  private pressed = Promise.resolve();
  private readonly clipboard: XClipboard;

  constructor(display: XDisplay, clipboard: XClipboard) {
    this.clipboard = clipboard;
    const client = display.client as EditorClient;
    this.window = client.AllocID();
    client.CreateWindow(this.window, display.root, 0, 0, 100, 100);
    client.ChangeWindowAttributes(this.window, { eventMask: 1 });
    client.MapWindow(this.window);
    // The window must be mapped before it can take the focus. The focus decides where keys go;
    // which window counts as in front is a separate property, set by `toFront`.
    client.SetInputFocus(this.window, 0);
    display.events.on(({ name, keycode, buttons = 0 }: XEvent & { buttons?: number }) => {
      if (name === 'KeyPress') this.pressed = this.pressed.then(() => this.press(keycode, buttons));
    });
  }

  private async press(keycode: number, modifiers: number): Promise<void> {
    const { clipboard, selected } = this;
    if (keycode === Key.enter) this.text += '⏎';
    if (keycode === Key.letter) this.text += 'a';
    if (keycode !== Key.insert) return;
    if (modifiers === SHIFT) {
      // Read into a variable first: `this.text += await …` would take the old text before waiting
      // and undo a reset made meanwhile.
      const pasted = await clipboard.readText();
      this.text += pasted;
    } else if (modifiers === CONTROL && selected) await clipboard.write({ 'text/plain': selected });
  }
}

describe.skipIf(!hasXServer)('another program on an X11 desktop', () => {
  let server: XServer;
  let ours: XDisplay;
  let theirs: XDisplay;
  let apps: XOtherApps;
  let editor: Editor;
  let person: XTestExtension;
  let root: number;

  beforeAll(async () => {
    server = await startXServer();
    // Connections are opened without an argument, so the environment must name the server before
    // the first one.
    process.env.DISPLAY = server.display;
    ours = await XDisplay.connect();
    apps = await XOtherApps.open(ours, new XClipboard(ours));
    theirs = await XDisplay.connect();
    ({ root } = theirs);
    person = (await openExtensions(theirs)).xtest;
    editor = new Editor(theirs, new XClipboard(theirs));
    await toFront(editor.window);
    // The editor claims this test process as its own, which is the number that `isOurs` is later
    // asked about.
    theirs.client.ChangeProperty(0, editor.window, await theirs.atom('_NET_WM_PID'), 6, 32, words([process.pid]));
  });
  afterAll(() => server?.stop());
  beforeEach(() => void (editor.text = ''));

  const down = (key: number) => person.FakeInput(PRESS, key, 0, root, 0, 0);
  const up = (key: number) => person.FakeInput(RELEASE, key, 0, root, 0, 0);
  const tap = (key: number) => [down(key), up(key)];
  /** As fast as a person. */
  const tapAlt = async (meanwhile = () => {}) => {
    down(Key.rightAlt);
    // Above the 60 ms within which the watch must stand, and well below the 500 ms at which a
    // press stops being a tap.
    await pause(80);
    meanwhile();
    up(Key.rightAlt);
  };
  /** What the person did has come to this program: the server answers each in turn. */
  const allSeen = async () => {
    // The order matters: the first answer shows that the server has handled the faked keys, the
    // second that the events they caused have reached this program.
    for (const display of [theirs, ours]) await display.property(root, 1);
  };
  const click = () => {
    person.FakeInput(BUTTON.press, 1, 0, root, 0, 0);
    person.FakeInput(BUTTON.release, 1, 0, root, 0, 0);
  };
  // Plays the desktop's part by rewriting the property only; the keyboard focus stays with the
  // editor.
  const toFront = async (window: number) =>
    theirs.client.ChangeProperty(0, root, await theirs.atom('_NET_ACTIVE_WINDOW'), 33, 32, words([window]));
  const front = async (): Promise<FrontApp> => (await apps.front())!;
  const isOurs = vi.fn((_process: number) => false);

  test('after the window in front has closed, the next one is found', async () => {
    // An id without a window, so reading its properties fails and `frontApp` looks again every 20
    // ms, about five times before the editor is named.
    await toFront(theirs.client.AllocID()); // the desktop still names the one that has gone
    const next = front();
    await pause(100);
    await toFront(editor.window);
    assert.equal((await next).window, editor.window);
  });

  test('only a lone tap of the right Alt key counts, and what is typed otherwise is never seen', async () => {
    let taps = 0;
    const seen: string[] = [];
    const stopSeeing = ours.events.on(({ name }) => void seen.push(name));
    const stop = await apps.watchTaps(() => taps++, isOurs);
    // Array elements are evaluated from left to right, so `[down, await tapAlt(), up]` is a
    // sequence in time.
    const cases: [what: string, run: () => unknown, taps: number][] = [
      ['alone', () => tapAlt(), 1],
      ['with a letter', () => tapAlt(() => tap(Key.letter)), 0],
      ['with Ctrl', async () => [down(Key.control), await tapAlt(), up(Key.control)], 0],
      ['while the last letter is still down', async () => [down(Key.letter), await tapAlt(), up(Key.letter)], 1],
      ['with a click', () => tapAlt(click), 0],
      ['held', async () => [down(Key.rightAlt), await pause(600), up(Key.rightAlt)], 0],
    ];
    for (const [what, run, expected] of cases) {
      taps = 0;
      // On a busy computer a tap may not count, since a letter could have gone unseen beside it.
      for (let tries = 0; tries < (expected ? 20 : 1) && taps === 0; tries++) {
        await run();
        // Without this, a count of 0 might only mean that the events were still on their way.
        await allSeen();
      }
      assert.equal(taps, expected, what);
    }
    seen.length = 0;
    for (let letter = 0; letter < 5; letter++) tap(Key.letter);
    await vi.waitFor(() => assert.match(editor.text, /a{5}$/));
    assert.deepEqual(seen, []);
    stop();
    taps = 0;
    await tapAlt();
    await allSeen();
    assert.equal(taps, 0);
    stopSeeing();
  });

  test('a tap opens no menu of another program, and presses no key in this one', async () => {
    const { xtest } = await openExtensions(ours);
    // Asking again on the same connection gives the same extension object, so the spy sees the
    // presses of `apps`. The person's keys go through the other connection and are not counted.
    const pressed = vi.spyOn(xtest, 'FakeInput');
    const stop = await apps.watchTaps(() => {}, isOurs);
    await allSeen();
    isOurs.mockClear().mockReturnValueOnce(true);
    await tapAlt();
    await vi.waitFor(() => assert.deepEqual(isOurs.mock.calls, [[process.pid]]));
    await allSeen();
    assert.equal(pressed.mock.calls.length, 0);
    await tapAlt();
    // One press and one release of the blank key, now that `isOurs` answers false again.
    await vi.waitFor(() => assert.equal(pressed.mock.calls.length, 2));
    pressed.mockRestore();
    stop();
  });

  test('phrases arrive one after the other, and Return waits for the last one', async () => {
    const to = await front();
    const heard: string[] = [];
    const release = apps.hold(to, (key) => heard.push(key));
    // The hold must be in force at the server before Return is tapped, or the editor would get the
    // key.
    await allSeen();
    assert.equal(await apps.paste('Bom dia', to), 'pasted');
    tap(Key.enter);
    await vi.waitFor(() => assert.deepEqual(heard, ['Return']));
    assert.equal(await apps.paste(', pessoal', to), 'pasted');
    release();
    await apps.press(to, 'Return');
    await vi.waitFor(() => assert.equal(editor.text, 'Bom dia, pessoal⏎'));
    tap(Key.enter);
    await vi.waitFor(() => assert.equal(editor.text, 'Bom dia, pessoal⏎⏎'));
  });

  // Two different obstacles: Control shows among the held modifiers, while Return leaves them at 0
  // and is noticed only because the hold brings it here.
  test.each(['control', 'enter'] as const)('a text waits until the person lets go of %s', async (key) => {
    const to = await front();
    const release = apps.hold(to, () => {});
    await allSeen();
    down(Key[key]);
    await allSeen();
    const pasted = apps.paste('olá', to);
    // About five looks of 20 ms, far from the 100 after which the keyboard gives up.
    await pause(100);
    assert.equal(editor.text, '');
    up(Key[key]);
    assert.equal(await pasted, 'pasted');
    await vi.waitFor(() => assert.equal(editor.text, 'olá'));
    release();
  });

  test('a text and a tap of Alt at the same moment both count', async () => {
    const to = await front();
    let taps = 0;
    const stop = await apps.watchTaps(() => taps++, isOurs);
    const { xtest } = await openExtensions(ours);
    // Bound before the spy is set, so that it reaches the real method.
    const fake = xtest.FakeInput.bind(xtest);
    for (let tries = 0; tries < 20 && taps === 0; tries++) {
      editor.text = '';
      // Alt goes down just before the first key of the paste. The modifiers are then more than
      // Shift's 1, so the editor ignores that Insert and the keyboard tries again once Alt is up.
      // The text must still arrive only once.
      vi.spyOn(xtest, 'FakeInput').mockImplementationOnce((...shift) => {
        fake(PRESS, Key.rightAlt, 0, root, 0, 0);
        fake(...shift);
      });
      const pasted = apps.paste('olá', to);
      await pause(100);
      up(Key.rightAlt);
      assert.equal(await pasted, 'pasted');
      await vi.waitFor(() => assert.equal(editor.text, 'olá'));
    }
    assert.equal(taps, 1);
    stop();
  });

  test('a text arrives although Return was pressed at the same moment', async () => {
    const to = await front();
    const heard: string[] = [];
    const release = apps.hold(to, (key) => heard.push(key));
    await allSeen();
    const { xtest } = await openExtensions(ours);
    const fake = xtest.FakeInput.bind(xtest);
    // Return is held back, so its press takes the paste's own keys along to this program. They
    // count as strayed, and the paste is repeated after Return is let go of.
    vi.spyOn(xtest, 'FakeInput').mockImplementationOnce((...shift) => {
      fake(PRESS, Key.enter, 0, root, 0, 0);
      fake(...shift);
    });
    const pasted = apps.paste('olá', to);
    await pause(100);
    up(Key.enter);
    assert.equal(await pasted, 'pasted');
    await vi.waitFor(() => assert.equal(editor.text, 'olá'));
    assert.deepEqual(heard, ['Return']);
    release();
  });

  test('keys that wait for the person’s own do not follow them to another program', async () => {
    const to = await front();
    const active = await theirs.atom('_NET_ACTIVE_WINDOW');
    // The atom is fetched beforehand so that this sends at once, ahead of the key release that
    // follows on the same connection. Were Control released first, the keys could still go to the
    // editor.
    const goTo = (window: number) => theirs.client.ChangeProperty(0, root, active, 33, 32, words([window]));
    const cases = [
      [() => apps.paste('olá', to), 'notFrontmost'],
      [() => apps.press(to, 'Return'), false],
    ] as const;
    for (const [run, expected] of cases) {
      down(Key.control);
      await allSeen();
      const done = run();
      await pause(100);
      goTo(root);
      up(Key.control);
      assert.equal(await done, expected);
      goTo(to.window);
    }
    await allSeen();
    assert.equal(editor.text, '');
  });

  test('a program that is no longer in front gets nothing, and the text stays copied', async () => {
    const to = await front();
    assert.equal(await apps.paste('perdido', { ...to, window: to.window + 1 }), 'notFrontmost');
    // Read over a fresh connection, as another program would when the person pastes by hand.
    assert.deepEqual([editor.text, await new XClipboard(await XDisplay.connect()).readText()], ['', 'perdido']);
  });

  test('what is selected is read, and the person keeps what they had copied', async () => {
    // A third connection stands for the program that the person copied from, apart from the editor
    // and this one.
    const copied = new XClipboard(await XDisplay.connect());
    await copied.write({ 'text/plain': 'copiado antes', 'image/png': 'uma figura' });
    const to = await front();
    assert.equal(await apps.selection(to), '');
    assert.equal(await copied.readText(), 'copiado antes');
    assert.equal(String(await copied.read('image/png')), 'uma figura');
    editor.selected = 'um texto';
    assert.equal(await apps.selection(to), 'um texto');
    assert.equal(await copied.readText(), 'copiado antes');
    assert.equal(String(await copied.read('image/png')), 'uma figura');
    // With nothing copied before, the clipboard must end up empty again and not keep the selected
    // text.
    await copied.clear();
    assert.equal(await apps.selection(to), 'um texto');
    assert.equal(await copied.readText(), '');
  });
});
