/*
 * Dictates into a terminal, a note, a chat and another program, and shows the sheets for a missing
 * key and a refused microphone. The microphone is a silent stream, and the words come from the
 * speech service of the test, whose live call each screen feeds by hand. The helper speak starts a
 * dictation and leaves its cancelling in stage.after; screens with more to undo wrap that
 * function.
 */
import type { Locator, Page } from 'playwright';
import { GOOD_KEY, type LiveCall } from '../../voice-service.ts';
import { chats } from './chat.ts';
import type { Screens, Stage } from './stage.ts';

/** A microphone that hears nothing. */
const SILENT = `navigator.mediaDevices.getUserMedia = async () =>
  (globalThis.silence ??= new AudioContext()).createMediaStreamDestination().stream`;

/** Begins a dictation into the card, or as told. */
async function speak(
  stage: Stage,
  id: string,
  begin = () => stage.app.run(`__kest.voiceStart('${id}')`),
): Promise<LiveCall> {
  // Prepares key and microphone, begins, and gives back the call that the words are fed into.
  const { app, speech } = stage;
  await app.ask('voice.key.set', { key: GOOD_KEY });
  // Set for each dictation, because the denied screen leaves a microphone that refuses.
  await app.run(SILENT);
  await app.until(`__kest.voice()?.phase === 'idle'`);
  // In place before the dictation begins, so it can still be cancelled if a later step fails.
  stage.after = async () => {
    await app.run('__kest.voiceCancel()');
    await app.until('!__kest.voice().shown');
  };
  // Counted before beginning, so the wait is for the new call: with three earlier ones it asks for
  // index 3.
  const count = speech.lives.length;
  await begin();
  const live = await speech.liveCall(count);
  await app.until(`__kest.voice().phase === 'listening'`);
  await stage.page.waitForTimeout(900); // the figure flies to its place
  return live;
}

async function terminal(stage: Stage): Promise<{ card: Locator; live: LiveCall }> {
  await stage.show('Shop');
  const { id } = await stage.app.card('Database');
  const card = await stage.near(id);
  await stage.app.run(`__kest.focusCard('${id}')`);
  await stage.page.keyboard.press('Control+c'); // whatever the last picture left on the line
  const live = await speak(stage, id);
  // The final words are settled, the interim ones may still change; the picture shows both kinds
  // at once.
  live.final('git checkout');
  live.interim('menos b novo carrinho');
  await stage.app.until(`document.querySelector('.voice-ghost')`);
  await stage.page.waitForTimeout(200); // the program echoes
  return { card, live };
}

async function note(stage: Stage): Promise<Locator> {
  await stage.show('Desk');
  // Cards that are not notes have no text and fail the match, so the first note with Launch is
  // found.
  const id = await stage.app.run<string>(`__kest.cards().find(({ id }) => /Launch/.test(__kest.note(id)?.text)).id`);
  return stage.near(id);
}

/** The note while it hears a phrase. It gets its own text back. */
async function speakToNote(stage: Stage, view: 'canvas' | 'tabs'): Promise<Locator> {
  const { app } = stage;
  const card = await note(stage);
  const id = (await card.getAttribute('data-id'))!;
  // Read before anything is heard, so that it can be put back later.
  const text = await app.run<string>(`__kest.note('${id}').text`);
  await app.run(`(__kest.select(['${id}']), __kest.setView('${view}'))`);
  const live = await speak(stage, id);
  // Keeps the cleanup that speak has just set. It runs first, so the dictation is over before the
  // text is restored; otherwise heard words could land in the note afterwards.
  const { after } = stage;
  stage.after = async () => {
    await after?.();
    await app.run(`__kest.setView('canvas')`);
    await app.send(await app.run('__kest.current().id'), [{ kind: 'setNoteText', node: id, text }]);
  };
  live.interim('e chamar a Ana');
  await app.until(`document.querySelector('.note-heard')`);
  return card;
}

/** The bar over another program. */
async function elsewhere(stage: Stage): Promise<Page> {
  await stage.show('Shop');
  // Listening for the new window starts before the dictation does, or its opening could be missed.
  const opened = stage.page.context().waitForEvent('page');
  // The dictation is started by an event instead of by a card, so the id is not used here.
  const live = await speak(stage, '', () =>
    stage.tell('anywhere:event', { kind: 'start', mode: 'bar', name: 'Thunderbird' }),
  );
  const bar = await opened;
  // Without the attribute the bar follows the emulated color scheme, which changes between the
  // pictures.
  await bar.evaluate('delete document.documentElement.dataset.theme'); // it keeps the one that it was opened in
  live.final('Bom dia, Rita. A loja nova abre na segunda,');
  live.interim('e o menu já está pronto');
  await bar.locator('.heard:not(:empty)').waitFor();
  return bar;
}

async function denied(stage: Stage): Promise<Locator> {
  await stage.show('Shop');
  // The key is in order, so that the microphone alone is the reason for the refusal.
  await stage.app.ask('voice.key.set', { key: GOOD_KEY });
  await stage.app.run(
    `navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', 'NotAllowedError'))`,
  );
  await stage.app.run(`__kest.voiceStart('${(await stage.app.card('Database')).id}')`);
  const sheet = stage.sheet('voice-mic');
  await sheet.waitFor();
  return sheet;
}

export const dictation: Screens = {
  'dictation-terminal': async (stage) => {
    // The result is not passed on, so the picture is not narrowed to the card.
    await terminal(stage);
  },
  'dictation-heard': async (stage) => (await terminal(stage)).card,
  'dictation-offer': async (stage) => {
    const { card } = await terminal(stage);
    await stage.app.run(`__kest.voiceStop('pause')`);
    await stage.page.locator('.voice-polish-chip').waitFor();
    return card;
  },
  'dictation-note': (stage) => speakToNote(stage, 'canvas'),
  'dictation-pane': async (stage) => {
    await speakToNote(stage, 'tabs');
  },
  'dictation-selection': async (stage) => {
    const card = await note(stage);
    // A triple click selects the whole third line, which is the note's first paragraph.
    await card.locator('.cm-line').nth(2).click({ clickCount: 3 });
    await stage.page.locator('.voice-polish-chip').waitFor();
    // An arrow key drops the selection and leaves the text as it is.
    stage.after = () => card.locator('.cm-content').press('ArrowRight');
    return card;
  },
  'dictation-chat': async (stage) => {
    const card = (await chats.chat!(stage)) as Locator;
    const live = await speak(stage, (await card.getAttribute('data-id'))!);
    live.final('Mostre os pedidos');
    live.interim('de maio e junho');
    await stage.page.waitForTimeout(900);
    return card;
  },
  'dictation-chat-selection': async (stage) => {
    const card = (await chats.chat!(stage)) as Locator;
    const input = stage.page.frameLocator('iframe.chat-frame').locator('#input');
    await input.fill('eu acho que tipo os pedidos de maio');
    await input.press('Control+a');
    await stage.page.frameLocator('iframe.chat-frame').locator('#polish-chip').waitFor();
    // The sentence would otherwise stay in the input for the next chat screen.
    stage.after = () => input.fill('');
    return card;
  },
  'dictation-elsewhere': elsewhere,
  'dictation-key': async (stage) => {
    await stage.show('Shop');
    // Removes the key that other dictations have set. They set it again themselves, so nothing has
    // to be put back.
    await stage.app.ask('voice.key.set', { key: null });
    await stage.app.run(`__kest.voiceStart('${(await stage.app.card('Database')).id}')`);
    const sheet = stage.sheet('voice-key');
    await sheet.waitFor();
    return sheet;
  },
  'dictation-denied': denied,
};
