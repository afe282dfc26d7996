/*
 * Drives dictation through the whole app: sound goes from the browser to a local `VoiceService`,
 * and each test sends words back through the `LiveCall` it got. `speakTo` starts a dictation on a
 * card and returns that call; the results are read from the shell's screen, the note's text or the
 * chat's message box. The tests share one app, one shell and one note, and what they write stays,
 * so some expectations rest on words left by an earlier test. Tests therefore end by clearing the
 * shell's line or restoring a setting where a later one needs it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { AgentHome } from '../agent-home.ts';
import { RATE, tone } from '../tone.ts';
import { GOOD_KEY, VoiceService, type LiveCall } from '../voice-service.ts';
import { WholeApp } from './whole-app.ts';

// Speaking to the cards of the real window: the browser hears a file as its microphone, and a stand-in for the speech service
// says when which words were understood.

const agentHome = new AgentHome();
/** A busy machine takes its time. */
const soon = <T>(read: () => T) => expect.poll(read);

let service: VoiceService;
let app: WholeApp;
let workspace: string;
let shell: string;
let note: string;

beforeAll(async () => {
  await agentHome.open();
  const wav = join(agentHome.path, 'voz.wav');
  // The sound must be on disk before the app starts, since a browser flag names the file.
  writeFileSync(wav, tone());
  const flags = [
    '--headless=new --remote-debugging-port=0 --window-size=1440,900 --use-fake-device-for-media-stream',
    `--use-file-for-fake-audio-capture=${wav}`,
  ];
  service = await VoiceService.start();
  const env = { ...agentHome.env, KEST_GEMINI_URL: service.address, KEST_CHROMIUM_FLAGS: flags.join(' ') };
  app = await WholeApp.start({ env });
  workspace = await app.firstWorkspace('Loja');
  shell = await app.terminal(workspace, 'Servidor', { x: 0, y: 0, w: 620, h: 360 });
  const frame = { x: 660, y: 0, w: 340, h: 360 };
  [note = ''] = await app.send(workspace, [{ kind: 'createNote', frame, text: 'Ideias:' }]);
  await app.until(`__kest.voice()?.button && __kest.note('${note}')?.shown.length > 0`);
  await app.ask('voice.key.set', { key: GOOD_KEY });
  // Wraps `getUserMedia` so that every track opened from here on is kept in `microphones`; the
  // test about rest checks that they have ended. It has to run before the first dictation, and a
  // reload of the page would lose it.
  await app.run(`(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    globalThis.microphones = [];
    mediaDevices.getUserMedia = async (wanted) => {
      const stream = await open(wanted);
      microphones.push(...stream.getTracks());
      return stream;
    };
  })()`);
});

afterAll(async () => {
  await app?.stop();
  await service?.stop();
  await agentHome.dispose();
});

// Waits for the last dictation to finish before emptying `lives`, so that the list counts the
// calls of one test. The shell gets the keyboard, whichever card had it last.
beforeEach(async () => {
  await app.until(`__kest.voice().phase === 'idle'`);
  service.lives.length = 0;
  await app.run(`__kest.focusCard('${shell}')`);
});

const voice = <T>(field: string): Promise<T> => app.run(`__kest.voice().${field}`);
/**
 * The empty rows under the prompt are cut off, so a pattern ending in `$` can match the last
 * written line.
 */
const screen = () => app.run<string>(`__kest.terminal('${shell}').lines.join('\\n').trimEnd()`);
const noteText = () => app.run<string>(`__kest.note('${note}').text`);
const mic = (card: string) => app.page.locator(`.card[data-id="${card}"] .card-mic`).first();
const chip = () => app.page.locator('.voice-polish-chip');
const toast = () => app.page.locator('#toast').innerText();

/**
 * Returns once the app itself is listening, not just when the service has a call, so words sent by
 * the caller find a dictation that is under way.
 */
async function speakTo(card: string): Promise<LiveCall> {
  await app.page.locator(`.card[data-id="${card}"] > .tab`).hover();
  await mic(card).click();
  const live = await service.liveCall();
  await app.until(`__kest.voice().phase === 'listening'`);
  return live;
}

test('words arrive in a terminal while they are spoken, and Enter sends them', async () => {
  const live = await speakTo(shell);
  await soon(() => live.audio.length).toBeGreaterThan(RATE);
  // `slice` copies the bytes because an `Int16Array` must begin at an even offset, which a view
  // into a larger buffer need not have. The 20,000 bytes are 10,000 samples; a peak above 8000 of
  // 32,767 shows that the tone came through and not silence.
  expect(
    Math.max(...new Int16Array(live.audio.buffer.slice(live.audio.byteOffset, live.audio.byteOffset + 20_000))),
  ).toBeGreaterThan(8000);
  expect(await mic(shell).getAttribute('aria-label')).toBe('Parar a voz');
  live.interim('eco');
  await app.until(`document.querySelector('.voice-ghost')?.textContent === 'eco'`);
  live.final('echo um');
  // Interim words are drawn as a ghost and can still change. After the final "echo um", the ghost
  // is " dois", with the space that will part them.
  live.interim('dois');
  await app.until(`document.querySelector('.voice-ghost')?.textContent === ' dois'`);
  // Enter comes while "dois" is still interim: it is taken along, so the shell runs `echo um dois`
  // and prints "um dois".
  await app.page.keyboard.press('Enter');
  await soon(screen).toMatch(/echo um dois\s+um dois\n/);
  await app.until(`__kest.voice().phase === 'idle'`);
  expect([service.lives.length, await chip().isVisible()]).toEqual([1, false]);
});

test('who goes on in another card finds every word where it belongs', async () => {
  const live = await speakTo(shell);
  live.final('ls');
  await app.page.locator(`.card[data-id="${note}"] .cm-content`).click();
  await app.page.keyboard.press('End');
  await app.page.keyboard.type(' pão');
  // The keyboard is in the note now, yet the call belongs to the shell: "-la" joins "ls" there
  // with a space between, and the note keeps just what is typed.
  live.final('-la');
  await soon(screen).toMatch(/ls -la$/m);
  await app.page.keyboard.type(' e café');
  expect(await noteText()).toBe('Ideias: pão e café');
  await mic(shell).click();
  await app.until(`__kest.voice().phase === 'idle'`);
  await app.page.keyboard.type('!');
  expect(await noteText()).toBe('Ideias: pão e café!');
  // Ctrl+U clears the shell's line, which still holds `ls -la` and would stand before the next
  // test's words.
  await app.type(shell, '\x15');
});

test('what was typed by voice is polished in its place, unless a key came between', async () => {
  service.polish = () => 'git status';
  // Typed by hand before the dictation, so it shows where polishing begins: "sudo guite istátus"
  // becomes "sudo git status", with "sudo" untouched.
  await app.page.keyboard.type('sudo');
  const live = await speakTo(shell);
  live.final('guite istátus');
  await soon(screen).toContain('sudo guite istátus');
  await mic(shell).click();
  await chip().click();
  await soon(screen).toMatch(/sudo git status$/m);
  expect(service.polishes.at(-1)!.user).toContain('guite istátus');
  await app.until(`__kest.voice().phase === 'idle'`);
  expect(await chip().isVisible()).toBe(false);

  await speakTo(shell);
  service.lives.at(-1)!.final('por favor');
  await soon(screen).toContain('status por favor');
  await mic(shell).click();
  await chip().waitFor();
  // The typed x now stands after the dictated words, so they are no longer the end of the line;
  // the offer to polish goes away and the text stays as it is.
  await app.page.keyboard.type('x');
  await soon(screen).toMatch(/status por favorx$/m);
  expect(await chip().isVisible()).toBe(false);
  await app.page.keyboard.press('Control+c');
});

test('a note takes the service’s own words for the last phrase, and a selection can be polished', async () => {
  const live = await speakTo(note);
  live.interim('comprar leiti');
  await app.until(`document.querySelector('.note-heard')?.textContent.includes('comprar leiti')`);
  // Interim words are shown in the note but are not yet part of its text, so this value lacks
  // "comprar leiti". The final phrase then replaces them, and "e pam" is added when the microphone
  // is stopped.
  const before = await noteText();
  service.polish = () => 'leite';
  live.final('Comprar leite.');
  live.interim('e pam');
  await app.until(`document.querySelector('.note-heard')?.textContent.includes('e pam')`);
  await mic(note).click();
  await soon(noteText).toContain('e pam');
  await soon(noteText).toBe(`${before} Comprar leite. e pam`);
  await app.until(`__kest.voice().phase === 'idle'`);
  // Selects back to the start of the line. The note is one line here, so polishing the selection
  // leaves "leite" as its whole text.
  await app.page.keyboard.press('Shift+Home');
  await chip().click();
  await soon(noteText).toBe('leite');
});

test('whoever wants it has every dictation polished as it ends', async () => {
  await app.run('kestNative.setSettings({ voice: { autoPolish: true } })');
  // Answers with the transcript from the request in capitals, so raw and polished text cannot be
  // confused.
  service.polish = ({ user }) => user.split('Transcrição:\n')[1]!.toUpperCase();
  for (const [card, read] of [
    [note, noteText],
    [shell, screen],
  ] as const) {
    const live = await speakTo(card);
    live.final('tudo');
    // No space is put before a comma: "tudo" and ", certo" become "tudo, certo", unlike "ls" and
    // "-la" above.
    live.final(', certo');
    await soon(read).toContain('tudo, certo');
    await mic(card).click();
    await soon(read).toContain('TUDO, CERTO');
    expect(await read()).not.toContain('tudo, certo');
    await app.until(`__kest.voice().phase === 'idle'`);
    // `beforeEach` does not run between the rounds of this loop, so the calls are cleared by hand.
    service.lives.length = 0;
  }
  // Later tests compare the words as they were heard, so this must be off again.
  await app.run('kestNative.setSettings({ voice: { autoPolish: false } })');
  await app.page.keyboard.press('Control+c');
});

test('whatever the service sends is text: it presses no key and deletes nothing', async () => {
  // Between the words stand control characters that a terminal would take as keys: Ctrl+O, Enter,
  // Tab, Delete, Ctrl+U, the start of an arrow key and Ctrl+C. The shell is to show plain words on
  // one line, while the note may keep the line break and the tab.
  const hostile = 'echo RUN\x0f\r\n\t\x7f\x7f\x15by\x1b[A voice\x03\r';
  // This colon must still stand before the dictated words afterwards, which shows that the Ctrl+U
  // among them erased nothing.
  await app.page.keyboard.type(':');
  for (const [card, read, text] of [
    [shell, screen, /: echo RUN by *\[A voice$/m],
    [note, noteText, /CERTO echo RUN \n\t *by \[A voice$/],
  ] as const) {
    const live = await speakTo(card);
    live.final(hostile);
    await soon(read).toMatch(text);
    live.interim('e mais');
    await soon(() => voice('interim')).toBe('e mais');
    await mic(card).click();
    // Nine deletes arrive after the microphone was stopped; the interim "e mais" must be there all
    // the same, at the end of the text.
    live.final('\x7f'.repeat(9));
    await app.until(`__kest.voice().phase === 'idle'`);
    await soon(read).toMatch(/voice e mais$/);
    service.lives.length = 0;
  }
  // A row that begins with RUN would be the output of `echo`, and so a sign that the line had been
  // run.
  expect(await screen()).not.toMatch(/^RUN/m);
  await app.run(`__kest.focusCard('${shell}')`);
  await app.page.keyboard.press('Control+c');
});

test('a card that is deleted while it is spoken to ends the dictation, with a word', async () => {
  const frame = { x: 0, y: 500, w: 300, h: 200 };
  const [other = ''] = await app.send(workspace, [{ kind: 'createNote', frame, text: '' }]);
  await app.until(`__kest.note('${other}')`);
  const live = await speakTo(other);
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [other] }]);
  await soon(toast).toContain('não recebe mais texto');
  // 1000 is the WebSocket code for a normal close: the app ends the call itself when its card is
  // gone.
  await soon(() => live.closed).toBe(1000);
});

test('a lost connection and a refused key are told, and what was heard stays', async () => {
  const live = await speakTo(note);
  live.interim('quase');
  await app.until(`document.querySelector('.note-heard')`);
  // The connection goes while "quase" is still interim; the word has to end up in the note's text.
  live.drop();
  await soon(toast).toContain('A conexão com o Gemini caiu');
  expect(await noteText()).toContain('quase');
  await app.ask('voice.key.set', { key: 'outra' });
  await mic(shell).click();
  await soon(toast).toContain('O Gemini recusou a API key');
  // With no key stored, the microphone leads to a sheet that points to the settings, unlike the
  // refused key before, which gives a message.
  await app.ask('voice.key.set', {});
  await app.until(`__kest.voice().phase === 'idle'`);
  await mic(shell).click();
  await app.page.locator('[data-sheet=voice-key]').getByRole('button', { name: 'Abrir Ajustes' }).waitFor();
  await app.page.keyboard.press('Escape');
  await app.ask('voice.key.set', { key: GOOD_KEY });
});

test('at rest nothing listens and nothing is drawn', async () => {
  await app.until('!__kest.voice().shown');
  const open = await app.run<string[]>('microphones.map(({ readyState }) => readyState)');
  // The set must hold exactly "ended": one live track would add a second value, and an empty list
  // would fail too, so it also proves that microphones were opened.
  expect(new Set(open)).toEqual(new Set(['ended']));
  const frames = await voice('frames');
  await app.page.waitForTimeout(500);
  expect(await voice('frames')).toBe(frames);
  // An unchanged count would prove little if nothing had ever been counted; more than ten frames
  // shows that the counter moves during dictation.
  expect(frames).toBeGreaterThan(10);
});

test('a chat is spoken to in its message box', async () => {
  const frame = { x: 0, y: 400, w: 700, h: 460 };
  const target = { kind: 'local' } as const;
  const made = {
    kind: 'createTerminal',
    frame,
    target,
    title: 'Pedidos',
    agent: 'claude',
    directory: '~/loja',
  } as const;
  const [card = ''] = await app.send(workspace, [made]);
  await app.until(`__kest.terminal('${card}')?.state === 'live'`);
  await app.run(`__kest.focusCard('${card}')`);
  await app.page.keyboard.press('Control+Shift+KeyJ');
  await app.until(`__kest.chat('${card}')?.ready && __kest.chat('${card}').focused`);
  const page = app.page.frameLocator('iframe.chat-frame');
  await app.run(`document.getElementById('toast').click()`); // what was told before lies over the message box
  await page.locator('#voice').click();
  const live = await service.liveCall();
  live.interim('mostre');
  await soon(() => page.locator('#input').inputValue()).toBe('mostre');
  // The Enter and the Ctrl+O at the end must neither send the message nor stay in it: the box goes
  // on with ", de maio" right after the words.
  live.final('Mostre os pedidos\r\x0f');
  live.interim(', de maio');
  await soon(() => page.locator('#input').inputValue()).toBe('Mostre os pedidos, de maio');
  service.polish = () => 'Mostre os pedidos de junho';
  // Switched on while the dictation runs, the setting already holds when it is stopped: the whole
  // phrase is replaced by the polished one.
  await app.run('kestNative.setSettings({ voice: { autoPolish: true } })');
  await page.locator('#voice').click();
  await soon(() => page.locator('#input').inputValue()).toBe('Mostre os pedidos de junho');
  await page.locator('#input').focus();
  await app.page.keyboard.press('Enter');
  await soon(() => page.locator('#log').innerText()).toContain('Mostre os pedidos de junho');
  expect(await app.run(`__kest.chat('${card}').jsErrors`)).toEqual([]);
});
