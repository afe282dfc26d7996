// The page about the voice in the settings, and the microphone, which the browser gives to the page only for a dictation.
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { GOOD_KEY, VoiceService } from '../voice-service.ts';
import { WholeApp } from './whole-app.ts';

/** As the person closes it. */
async function close(settings: Page): Promise<void> {
  await settings.keyboard.press('Control+w').catch(() => {}); // the window goes before the key is up
  // Only the app's own page is left.
  await expect.poll(() => app.page.context().pages().length).toBe(1);
  await expect.poll(() => app.run('kestNative.focusSettings()')).toBe(false); // the main process knows it too
}

/**
 * Waits for a new window, so the settings must not be open already; that is why the tests end with
 * `close`. Listening begins before the key, or the window could be missed.
 */
async function voiceSettings(): Promise<Page> {
  const opened = app.page.context().waitForEvent('page');
  await app.page.keyboard.press('Control+,');
  const page = await opened;
  await page.locator('[name=page-voice]').click();
  return page;
}

/**
 * These take the place of the flags that `WholeApp` sets, so its own are repeated. The last one
 * gives Chromium a made-up microphone, and the tests need no real one.
 */
const FLAGS = '--headless=new --remote-debugging-port=0 --window-size=1440,900 --use-fake-device-for-media-stream';

let service: VoiceService;
let app: WholeApp;

beforeAll(async () => {
  // The service comes first because the app gets its address through the environment.
  service = await VoiceService.start();
  app = await WholeApp.start({ env: { KEST_GEMINI_URL: service.address, KEST_CHROMIUM_FLAGS: FLAGS } });
  await app.firstWorkspace('Loja');
});
afterAll(async () => {
  await app?.stop();
  await service?.stop();
});

test('the key is stored, tested and used, and what is typed is kept while the page changes around it', async () => {
  const page = await voiceSettings();
  const [key, save] = [page.locator('[name=voice-key]'), page.locator('[name=voice-key-save]')];
  // With nothing typed and no key stored there is nothing to save.
  expect([await save.textContent(), await save.isDisabled()]).toEqual(['Salvar', true]);
  await key.fill('outra');
  await key.press('Enter');
  await page.getByText('O Google recusou esta chave: API key not valid').waitFor();
  // The spaces around the key must not count, as when it is pasted.
  await key.fill(` ${GOOD_KEY} `);
  await save.click();
  await page.getByText('A chave funciona.').waitFor();
  // Once stored, the key leaves the field, and the same button now tests it.
  expect([await key.inputValue(), await save.textContent()]).toEqual(['', 'Testar']);
  expect(await app.ask('voice.key')).toEqual({ saved: true });
  // The window can learn that a key is stored, but has no request that reads it back.
  expect(await app.run(`kestNative.request('voice.key.get', {})`)).toMatchObject({ err: { code: 'unsupported' } });

  const words = page.locator('[name=voice-vocabulary]');
  await words.pressSequentially('Iara, Cloud Run e mais uma palavra', { delay: 40 }); // stored several times meanwhile
  await page.locator('[name=voice-test]').press('Enter');
  await page.getByText('É, ENTÃO, RODA OS TESTES').waitFor();
  // Left there on purpose: the next test expects this sentence when the settings open again.
  await page.locator('[name=voice-test]').fill('Outra frase');
  // The line break after the last word shows that the vocabulary reached the service whole, with
  // nothing behind it.
  expect(service.polishes.at(-1)!.user).toContain('Vocabulário do contexto: Iara, Cloud Run e mais uma palavra\n');
  expect(await words.inputValue()).toBe('Iara, Cloud Run e mais uma palavra');

  await page.locator('[name=voice-model]').click();
  await page.getByRole('menuitem', { name: 'Gemini 3.9 Pro' }).click();
  await page.locator('[name=voice-restore]').click();
  await page.locator('[data-sheet=confirm] [name=confirm]').click();
  await expect.poll(() => words.inputValue()).toBe('');
  // The button rests once nothing differs from the defaults.
  await expect.poll(() => page.locator('[name=voice-restore]').isDisabled()).toBe(true);
  await page.locator('[name=voice-key-remove]').click();
  await expect.poll(() => app.ask('voice.key')).toEqual({ saved: false });
  await close(page);
});

test('the settings open again as usable as before, also by keyboard', async () => {
  const page = await voiceSettings();
  // Restoring the defaults and closing the window have not touched the sentence of the test
  // before.
  expect(await page.locator('[name=voice-test]').inputValue()).toBe('Outra frase');
  await page.locator('[name=voice-vocabulary]').fill('Iara');
  await page.locator('[name=voice-silence-5]').press('Enter');
  await expect
    .poll(() => app.run('kestNative.settings().then(({ settings }) => settings.voice)'))
    .toMatchObject({ vocabulary: 'Iara', silenceStop: 5 });
  // Storing the choice must not take the focus from the button, or someone without a mouse would
  // lose their place.
  expect(await page.evaluate('document.activeElement.name')).toBe('voice-silence-5');
  await close(page);
});

test('the microphone opens after the page has asked for it, and the clipboard does not close it', async () => {
  // Answers `yes` or the name of the error, and keeps the track in `heard` so that its state can
  // be read later.
  const listen = (media: object) =>
    app.run<string>(`navigator.mediaDevices.getUserMedia(${JSON.stringify(media)}).then(
      (stream) => ((globalThis.heard = stream.getTracks()[0]), 'yes'), ({ name }) => name)`);
  expect(await listen({ audio: true })).toBe('NotAllowedError');
  expect(await app.run('kestNative.voiceMic()')).toBe('unknown');
  // Asking for the camera too is refused even now, and the refusal does not use up the permission:
  // sound alone is granted next.
  expect(await listen({ audio: true, video: true })).toBe('NotAllowedError');
  expect(await listen({ audio: true })).toBe('yes');
  await app.run(`(kestNative.writeClipboard('a'), kestNative.readClipboard())`);
  // There is no event to wait for when nothing should happen, so a closing track gets a moment to
  // show.
  await app.page.waitForTimeout(200);
  expect(await app.run('heard.readyState')).toBe('live');
});

test('a page that loads again leaves no transcription behind', async () => {
  // The first test removed the key, and the dictation needs one.
  await app.ask('voice.key.set', { key: GOOD_KEY });
  await app.run(`kestNative.voiceOpen({}).then(({ id }) => kestNative.voiceAudio(id, new Uint8Array([1, 2, 250])))`);
  const call = await service.liveCall();
  await expect.poll(() => [...call.audio]).toEqual([1, 2, 250]);
  const loaded = app.page.waitForEvent('load');
  // The timer lets this call return before the page that runs it goes away.
  await app.run('void setTimeout(() => kestNative.reload())');
  await loaded;
  await expect.poll(() => call.closed).toBe(1000);
});
