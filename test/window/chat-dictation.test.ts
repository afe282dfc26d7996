/*
 * Drives the chat page through one shared stage and checks what dictation and polishing do to the
 * message box. The tests speak for the window: `stage.call` hands the page a voice or polish
 * event, and `stage.posted` reads back what the page sent out. Interim text, committed text and
 * late replacements are then compared with the box's value. The stage is opened once with voice
 * switched on, so each test starts from a reset that ends dictation, empties the box and clears
 * the recorded messages.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { INFO } from '../pages/chat-samples.ts';
import { ChatStage } from './chat-stage.ts';

// Dictation into the message box, with the test in the place of the window.

/** A busy machine takes its time. */
const soon = <T>(read: () => T) => expect.poll(read);

let stage: ChatStage;
beforeAll(async () => {
  stage = await ChatStage.open();
  await stage.call('connection', { state: 'live' });
  await stage.call('reset', { info: INFO, status: { busy: false }, requests: [], aside: null, items: [] });
  await stage.send({ kestVoice: true });
});
// The optional call keeps a failed open from adding a second error here.
afterAll(() => stage?.close());

const input = () => stage.chat.locator('#input');
const press = (key: string) => stage.page.keyboard.press(key);
const box = () => input().inputValue();
const chip = () => stage.chat.locator('#polish-chip');
const stops = async () => (await stage.posted('voiceStop')).map(({ how }) => how);
const drafts = async () => (await stage.posted('draft')).map(({ text }) => text);

// The order matters: dictation ends before the box is emptied, and `forget` comes last so that
// messages caused by the reset itself don't show up in a test's `posted` lists.
beforeEach(async () => {
  await stage.call('voiceEnd');
  await input().fill('');
  await input().click();
  await stage.forget();
});

test('a phrase is grey while it is heard, then text that one undo takes back', async () => {
  await input().pressSequentially('Veja');
  await stage.call('voiceBegin');
  await stage.call('voiceInterim', 'o login');
  expect(await box()).toBe('Veja o login');
  expect(await stage.chat.locator('#voice-mirror > .interim').innerText()).toBe(' o login');
  await stage.call('voiceInterim', '');
  await stage.call('voiceCommit', 'o login');
  await stage.call('voiceCommit', ', por favor');
  await stage.call('voiceEnd');
  expect(await box()).toBe('Veja o login, por favor');
  // Four typed letters and two commits make six drafts. The interim phrase was visible in the box
  // but is not among them.
  expect(await drafts()).toEqual(['V', 'Ve', 'Vej', 'Veja', 'Veja o login', 'Veja o login, por favor']);
  // Each commit is its own undo step, so the first undo drops ', por favor' and the second drops '
  // o login', leaving the typed 'Veja'.
  await press('Control+z');
  expect(await box()).toBe('Veja o login');
  await press('Control+z');
  expect(await box()).toBe('Veja');
});

test('the figure is told where the text goes in', async () => {
  await stage.call('voiceBegin');
  await stage.call('voiceInterim', 'umas palavras');
  const end = await stage.read<number>(
    `document.querySelector('#voice-mirror > .interim').getBoundingClientRect().right`,
  );
  // Only the latest caret message counts, and a precision of 0 lets x differ from the phrase's
  // right edge by less than half a pixel.
  expect((await stage.posted('voiceCaret')).at(-1)).toMatchObject({ x: expect.closeTo(end, 0), vw: 640 });
});

// Each row is the key, the reason given for the stop, and what stays in the box. Escape drops the
// phrase, Enter sends it, and another key keeps it and is typed after it.
test.each([
  ['Escape', 'cancel', ''],
  ['Enter', 'send', ''],
  ['x', 'key', 'olá mundox'],
])('%s', async (key, how, left) => {
  await stage.call('voiceBegin');
  await stage.call('voiceInterim', 'olá mundo');
  await press(key);
  await soon(stops).toEqual([how]);
  expect(await box()).toBe(left);
  expect((await stage.posted('send')).map(({ text }) => text)).toEqual(how === 'send' ? ['olá mundo'] : []);
});

test('a better text comes late: it takes the place of the phrase unless the person has changed it', async () => {
  await stage.call('voiceBegin');
  await stage.call('voiceInterim', 'o branxe');
  // Moving the caret turns the heard phrase into ordinary text, yet the replacement still finds
  // it.
  await press('ArrowLeft');
  await stage.call('voiceReplace', { old: 'o branxe', text: 'o branch' });
  await stage.call('voiceEnd');
  expect(await box()).toBe('o branch');
  await press('End');
  await press('Backspace');
  await stage.call('voiceReplace', { old: 'o branch', text: 'outra coisa' });
  // Backspace left 'o branc', which no longer matches the `old` text 'o branch', so the second
  // replacement is ignored.
  expect(await box()).toBe('o branc');
});

test('a better text that comes in the middle of an accent waits for its letter', async () => {
  // A DevTools session is needed to hold a composition open: the accent stays pending while the
  // replacement arrives, and `insertText` then completes it as 'é'.
  const keys = await stage.page.context().newCDPSession(stage.page);
  await stage.call('voiceBegin');
  await stage.call('voiceInterim', 'o branxe');
  await press('Space');
  await keys.send('Input.imeSetComposition', { text: '´', selectionStart: 1, selectionEnd: 1 });
  await stage.call('voiceReplace', { old: 'o branxe', text: 'o branch' });
  await stage.call('voiceEnd');
  await keys.send('Input.insertText', { text: 'é' });
  await soon(box).toBe('o branch é');
  // Typing on shows that the caret stayed behind the new letter after the earlier words changed.
  await input().pressSequentially(' meu');
  expect(await box()).toBe('o branch é meu');
});

test('dictation goes on while the person writes elsewhere, and leaves them the keyboard', async () => {
  await stage.call('voiceBegin');
  await stage.page.evaluate(`document.body.append(Object.assign(document.createElement('input'), { id: 'other' }))`);
  await stage.page.locator('#other').focus();
  await stage.call('voiceInterim', 'uma');
  await stage.call('voiceInterim', '');
  await stage.call('voiceCommit', 'uma frase');
  expect(await box()).toBe('uma frase');
  expect(await stage.page.evaluate('document.activeElement.id')).toBe('other');
  await stage.page.evaluate(`document.getElementById('other').remove()`);
});

test('a selection is polished in its place, marked, and can be taken back', async () => {
  await input().fill('eu acho que abrir o arquivo quebrou');
  // Characters 11 to 28 take in the space on both sides of 'abrir o arquivo'. The answer comes
  // without them, and the box must still keep both.
  await input().evaluate((el) =>
    (el as unknown as { setSelectionRange(a: number, b: number): void }).setSelectionRange(11, 28),
  );
  await soon(() => chip().innerText()).toBe('Arrumar');
  await chip().click();
  await soon(() => stage.posted('polish')).toMatchObject([{ text: ' abrir o arquivo ' }]);
  await stage.call('polished', { old: ' abrir o arquivo ', text: 'fechar o arquivo', added: ['fechar'] });
  expect(await box()).toBe('eu acho que fechar o arquivo quebrou');
  expect(await stage.chat.locator('#voice-mirror > .changed').allInnerTexts()).toEqual(['fechar']);
  await stage.chat.getByRole('button', { name: 'Desfazer' }).click();
  expect(await box()).toBe('eu acho que abrir o arquivo quebrou');
});

test('dictated text that is polished meanwhile leaves the selection to its own answer', async () => {
  await input().fill('foi dito. eu acho que quebrou');
  await input().evaluate((el) =>
    (el as unknown as { setSelectionRange(a: number, b: number): void }).setSelectionRange(10, 29),
  );
  await soon(() => chip().innerText()).toBe('Arrumar');
  await chip().click();
  // This answer is for text before the selection and is six characters longer than what it
  // replaces, so the selected sentence moves from 10 to 16. Its own answer must still land there.
  await stage.call('polished', { old: 'foi dito.', text: 'Foi dito ontem.' });
  expect(await box()).toBe('Foi dito ontem. eu acho que quebrou');
  await stage.call('polished', { old: 'eu acho que quebrou', text: 'Quebrou.' });
  expect(await box()).toBe('Foi dito ontem. Quebrou.');
});

test('a polish that failed says so and leaves the text', async () => {
  await input().fill('olá mundo');
  await press('Control+a');
  await soon(() => chip().innerText()).toBe('Arrumar');
  await chip().click();
  await stage.call('polished', { old: 'olá mundo', error: 'sem rede' });
  // An answer with `error` in place of `text` shows its message on the chip.
  expect([await chip().innerText(), await box()]).toEqual(['sem rede', 'olá mundo']);
});

test('without voice there is neither microphone nor chip', async () => {
  await stage.send({ kestVoice: false });
  await input().fill('olá mundo');
  await press('Control+a');
  expect(await stage.chat.locator('#voice').isVisible()).toBe(false);
  expect(await chip().isVisible()).toBe(false);
  await stage.send({ kestVoice: true });
});
