/*
 * Speaks into programs that don't belong to the app and reads back what they received. A fake
 * desktop gives the windows and the keys, a tone from a file plays the microphone, and the test
 * itself sends the transcribed phrases through the `LiveCall`. The tests share one app, one
 * desktop and one speech service, so each begins by making sure that the dictation before it is
 * over. The results are read outside the app: from a file that `cat` writes, from the editor's
 * saved file, and from the title of a browser window.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { TestDesktop } from '../desktop.ts';
import { tone } from '../tone.ts';
import { GOOD_KEY, VoiceService, type LiveCall } from '../voice-service.ts';
import { WholeApp } from './whole-app.ts';

// Dictation into other programs, with real keys on a desktop without a screen.

const missing = TestDesktop.missing('xterm');
if (missing.length) console.warn(`not tried here: dictation into other programs needs ${missing.join(', ')}`);

const RIGHT_ALT = '108';
const soon = <T>(read: () => T) => expect.poll(read);

describe.skipIf(missing.length > 0)('in another program', () => {
  let desktop: TestDesktop;
  let service: VoiceService;
  let app: WholeApp;
  let typed: string;
  let folder: string;

  beforeAll(async () => {
    // The desktop and the service come first, because the app takes the display and the service's
    // address from its environment at the start.
    desktop = await TestDesktop.start();
    service = await VoiceService.start();
    folder = mkdtempSync(join(tmpdir(), 'kest-anywhere-'));
    const wav = join(folder, 'tone.wav');
    writeFileSync(wav, tone());
    const flags = `--remote-debugging-port=0 --use-fake-device-for-media-stream --use-file-for-fake-audio-capture=${wav}`;
    const env = { ...desktop.env, KEST_GEMINI_URL: service.address, KEST_CHROMIUM_FLAGS: flags };
    app = await WholeApp.start({ env });
    await app.firstWorkspace('Loja');
    await app.until('__kest.voice()?.button');
    await app.ask('voice.key.set', { key: GOOD_KEY });
    await switchOn();
    typed = join(app.folder, 'typed');
    // `cat` copies the typed text into the file. The terminal hands it over a line at a time, so
    // nothing shows there before Return.
    await desktop.open('XTerm', 'xterm', ['-e', `cat > ${typed}`]);
  });
  afterAll(async () => {
    await app?.stop();
    await service?.stop();
    await desktop?.stop();
    rmSync(folder, { recursive: true, force: true });
  });
  beforeEach(async () => {
    // Empties the list so that `liveCall()` with its index of 0 finds the connection of this test.
    service.lives.length = 0;
    if (!(await isDone())) desktop.tool('key', 'Escape'); // of a try that failed
    await soon(isDone).toBe(true);
  });

  /** In the settings, as the person does. */
  async function switchOn(): Promise<void> {
    // Set up before the shortcut, so that the settings window can't open unnoticed.
    const opened = app.page.context().waitForEvent('page');
    await app.page.keyboard.press('Control+,');
    const settings = await opened;
    await settings.locator('[name=page-voice]').click();
    await settings.locator('[name=voice-anywhere]').click();
    await settings.getByText('Pronto: toque o Alt direito em qualquer app.').waitFor();
    await settings.close();
  }

  // All the taps go out in one call with the pauses inside it, so the gap within a double tap
  // doesn't depend on how fast a new process starts.
  const tap = (times = 1) => {
    const once = ['keydown', RIGHT_ALT, 'sleep', '0.06', 'keyup', RIGHT_ALT, 'sleep', '0.06'];
    desktop.tool(...Array.from({ length: times }, () => once).flat());
  };

  /** The voice closes its bar once the last phrase is in. */
  const isDone = async () =>
    (await app.run(`__kest.voice().phase === 'idle'`)) && app.page.context().pages().length === 1;

  async function tapAndSpeak(): Promise<LiveCall> {
    // On a busy computer a tap may not count: a letter could have gone unseen beside it. One that counts shows at once.
    const begun = `__kest.voice().phase !== 'idle'`;
    // Looks at the phase before each tap, since a tap during a dictation would end it.
    for (let tries = 0; tries < 20 && !(await app.run(begun)); tries++) {
      tap();
      await app.until(begun, 3).catch(() => {});
    }
    const live = await service.liveCall();
    await app.until(`__kest.voice().phase === 'listening'`);
    return live;
  }

  test('two phrases go into a terminal, and Return waits for the one still being said', async () => {
    const live = await tapAndSpeak();
    const [, bar] = app.page.context().pages();
    await soon(() => bar!.evaluate('[innerWidth, innerHeight]')).toEqual([440, 56]);
    // The control character must not reach the terminal, and a space must come between the
    // phrases: the file reads `echo um e dois`.
    live.final('echo um\x0f');
    live.interim('e dois');
    await soon(() => app.run('__kest.voice().interim')).toBe('e dois');
    // Pressed while `e dois` is still interim. The line break may only follow once that phrase is
    // in, or `cat` would get half the line.
    desktop.tool('key', 'Return');
    await soon(() => readFileSync(typed, 'utf8')).toBe('echo um e dois\n');
    await app.until(`__kest.voice().phase === 'idle'`);
  });

  test.skipIf(TestDesktop.missing('mousepad').length > 0)('an editor, where a double tap polishes', async () => {
    const file = join(app.folder, 'carta.txt');
    writeFileSync(file, '');
    await desktop.open('Mousepad', 'mousepad', ['--disable-server', file]);
    /** Not before the text is in: no key comes in between while Ctrl is down. */
    const text = async () => {
      await soon(isDone).toBe(true);
      desktop.tool('key', 'ctrl+s');
      return readFileSync(file, 'utf8').trimEnd();
    };
    const live = await tapAndSpeak();
    // The second phrase begins with a comma and is joined without a space, while `tudo certo` gets
    // one before it.
    live.final('Bom dia');
    live.final(', pessoal');
    live.interim('tudo certo');
    await soon(() => app.run('__kest.voice().interim')).toBe('tudo certo');
    tap();
    await soon(text).toBe('Bom dia, pessoal tudo certo');

    service.polish = () => 'Olá';
    // True once a polish was asked for whose transcription is exactly the two selected words.
    const asked = () => service.polishes.some(({ user }) => user.endsWith('Transcrição:\nBom dia'));
    for (let tries = 0; tries < 20 && !asked(); tries++) {
      // Escape clears what an earlier try may have left. Then the cursor goes to the start and two
      // steps to the right select `Bom dia`.
      desktop.tool('key', 'Escape', 'ctrl+Home', 'shift+ctrl+Right', 'shift+ctrl+Right');
      tap(2);
      await vi.waitFor(() => expect(asked()).toBe(true), 3000).catch(() => {});
    }
    // Only the selection is replaced, so the rest of the sentence stays.
    await soon(text).toBe('Olá, pessoal tudo certo');
  });

  test.skipIf(TestDesktop.missing('chromium').length > 0)('a browser', async () => {
    // The page copies its text into the title, so the name of the window tells what was typed.
    const page = `data:text/html,<textarea autofocus oninput="document.title = 'texto: ' + value"></textarea>`;
    const own = ['--no-first-run', '--no-sandbox', '--ozone-platform=x11', '--class=Outro'];
    await desktop.open('Outro', 'chromium', [`--user-data-dir=${join(folder, 'browser')}`, ...own, `--app=${page}`]);
    await app.run(`kestNative.windowAction('app', 'minimize')`); // it hears all the same
    await app.page.waitForTimeout(1000);
    const live = await tapAndSpeak();
    live.final('Bom dia');
    live.final(', pessoal');
    await soon(() => desktop.tool('getactivewindow', 'getwindowname')).toBe('texto: Bom dia, pessoal');
    // The dictation is still listening after the phrases, so it is ended here and its bar has to
    // go.
    desktop.tool('key', 'Escape');
    await soon(isDone).toBe(true);
  });
});
