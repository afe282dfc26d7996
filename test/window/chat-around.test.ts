/*
 * Opens the built chat page once on a stage, plays the engine and the window by sending it calls,
 * and plays the person with keys and mouse. Most tests follow one path: an update sets the state,
 * the person acts, and posted() tells which messages the page gave out. The page's clock is a
 * controlled one, so the tests decide how much time a person has had to read something. Before
 * each test the shared page is emptied and its earlier messages are forgotten.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { ChatItem, ChatPayload, ChatRequest, ChatStatus } from '../../src/shared/chat.ts';
import { BACKGROUND, FULL_INFO, PERMISSION, QUESTION, TODOS } from '../pages/chat-around-samples.ts';
import { ChatStage } from './chat-stage.ts';

// What stands around the conversation, in the built page: writing, answering, choosing, by keys as a person does.

let stage: ChatStage;
beforeAll(async () => {
  stage = await ChatStage.open();
  // From here on the page's timers and dates obey the test, which seen, atOnce and the
  // fast-forwards further down rely on.
  await stage.page.clock.install();
});
afterAll(() => stage?.close());
// The order matters: pictures and open panels go first, then the state is reset, then the box is
// emptied. Since these very steps can make the page post something, forgetting comes last.
beforeEach(async () => {
  await stage.read(`document.querySelectorAll('.attachment-away').forEach((away) => away.click())`);
  // Several Escapes, because one closes only what is uppermost. The helper is declared further
  // down, which is fine as the hook runs after the whole module has been read.
  for (let open = 0; open < 3; open++) await press('Escape');
  await stage.call('connection', { state: 'live' });
  await stage.call('reset', { info: FULL_INFO, status: { busy: false }, requests: [], aside: null, items: [] });
  await at('#input').fill(''); // also what the test before left in a question
  await stage.call('focus');
  await stage.forget();
});

const at = (selector: string) => stage.chat.locator(selector);
const press = (key: string) => stage.page.keyboard.press(key);
const type = (text: string) => stage.page.keyboard.type(text);
const box = () => at('#input').inputValue();
const texts = (selector: string): Promise<string[]> => at(selector).allInnerTexts();
/** The person has had time to see what came. */
const seen = () => stage.page.clock.runFor(1000);
/** A quick person, however slow the computer is: no time passes meanwhile, and nothing is drawn. */
async function atOnce(work: () => Promise<void>): Promise<void> {
  const { clock } = stage.page;
  // The clock can only be stopped at a time still to come, so the moment is taken a second ahead
  // of the page's own now.
  await clock.pauseAt((await stage.page.evaluate<number>('Date.now()')) + 1000);
  // Resumes also when the work fails; a clock left standing would hold up the tests after it.
  await work().finally(() => clock.resume());
}
const busy: ChatStatus = { busy: true };
/**
 * What is given in "more" comes last and wins, so a test can turn "received" off.
 */
const user = (id: string, text: string, more = {}): ChatItem => ({ id, kind: 'user', text, received: true, ...more });
const PICTURE = { mediaType: 'image/png', data: 'iVBORw0KGgo=' };

/** What the page posted since, without what it has the engine keep. */
async function posted(): Promise<unknown[]> {
  // Entries without a kestChat message become empty lists and drop out.
  const all = (await stage.told()).flatMap(({ kestChat }) => (kestChat as { type: string } | undefined) ?? []);
  // Forgetting makes each call tell only what came since the one before, so calling it twice in a
  // row is no way to look again.
  await stage.forget();
  return all.filter(({ type: kind }) => kind !== 'draft' && kind !== 'pictures');
}

test('what is sent becomes a message, a command, a refusal or a stop', async () => {
  // Puts the whole text into the box, presses the key and hands back what that made the page post.
  const say = async (text: string, key = 'Enter') => {
    await at('#input').fill(text);
    await press(key);
    return posted();
  };
  const send = { type: 'send', now: false, images: [] };
  await stage.call('update', { status: busy });
  // Enter in an empty box means stop while the agent is busy. Further down the same Enter with an
  // idle agent posts nothing.
  expect(await say('')).toEqual([{ type: 'interrupt' }]);
  await stage.call('update', { status: { busy: false } });
  // Blanks at the end are cut and those at the beginning stay: "  olá \n" is sent as "  olá".
  expect(await say('  olá \n')).toEqual([{ ...send, text: '  olá' }]);
  expect(await box()).toBe('');
  expect(await say('já', 'Control+Enter')).toEqual([{ ...send, text: 'já', now: true }]);
  // The command loses the mark and the blanks around it, while "written" keeps the line as the
  // person began it, so that it can be shown or given back in those words.
  expect(await say(' !ls -l ')).toEqual([{ type: 'shell', command: 'ls -l', written: ' !ls -l' }]);
  // A mark without a command posts nothing at all.
  expect(await say('!')).toEqual([]);
  expect(await say('/compact')).toEqual([{ type: 'compact', written: '/compact' }]);
  // With words after it, /compact is no longer the page's own command and goes to the agent as a
  // message.
  expect(await say('/compact tudo')).toEqual([{ ...send, text: '/compact tudo' }]);
  expect(await say('/btw por quê?')).toEqual([{ type: 'btw', question: 'por quê?', written: '/btw por quê?' }]);
  expect(await say('')).toEqual([]);
  await stage.call('update', { status: busy, requests: [PERMISSION] });
  const words = 'use o outro ramo';
  // While a permission is open, a newly written text is the reason for a refusal and no message of
  // its own.
  expect(await say(words)).toEqual([{ type: 'deny', id: 'p', message: words, written: words }]);
});

test('a message that was begun before the agent asked is no refusal', async () => {
  await stage.call('update', { status: busy });
  await type('depois rode os ');
  await seen();
  // The request comes in the middle of a sentence. What counts is when the text was begun, so the
  // finished sentence is still a message.
  await stage.call('update', { requests: [PERMISSION] });
  await type('testes');
  await seen();
  await press('Enter');
  expect(await posted()).toMatchObject([{ type: 'send', text: 'depois rode os testes' }]);
  await stage.call('update', { requests: [] });
  await type('algo');
  await seen();
  await stage.call('update', { requests: [PERMISSION] });
  // Replacing everything starts a new text, and this one begins after the request was seen;
  // therefore it refuses.
  await press('Control+a');
  await type('não, use o outro ramo');
  await press('Enter');
  expect(await posted()).toMatchObject([{ type: 'deny', message: 'não, use o outro ramo' }]);
});

test('a message in the queue says when the agent waits for an answer first', async () => {
  const note = async () => (await texts('#log .user-note'))[0];
  await stage.call('update', { status: busy, items: [user('q', 'azul', { received: false, queued: true })] });
  expect(await note()).toContain('quando terminar');
  // The same queued message now waits for something else: not for the end of the work, but for the
  // person's answer. Its note has to follow the requests both ways.
  await stage.call('update', { requests: [QUESTION] });
  expect(await note()).toContain('depois da sua resposta');
  await stage.call('update', { requests: [] });
  expect(await note()).toContain('quando terminar');
});

test('whoever presses twice sends once, and stops or allows nothing else', async () => {
  await stage.call('update', { status: busy });
  await type('rode os testes');
  // The first Enter empties the box. A second one would then be an Enter in an empty box with a
  // busy agent, which otherwise means stop.
  await atOnce(async () => {
    await press('Enter');
    await press('Enter');
  });
  expect(await posted()).toMatchObject([{ type: 'send' }]);
  await type('e os outros');
  // The send button has the same trap, as it turns into a stop button once the text is gone.
  await atOnce(() => at('#send').dblclick());
  expect(await posted()).toMatchObject([{ type: 'send' }]);

  const other = { ...PERMISSION, id: 'q' };
  await stage.call('update', { requests: [PERMISSION, other] });
  await seen();
  // The place is taken before time stands still, so the click needs no waiting of its own.
  const { x, y } = (await at('.request .allow').first().boundingBox())!;
  const { mouse } = stage.page;
  await atOnce(async () => {
    await mouse.click(x + 5, y + 5);
    // The first request goes and the other moves up while the button is still being clicked.
    await stage.send({ fn: 'update', arg: { requests: [other] } });
    const next = (await at('.request .allow').first().boundingBox())!;
    await mouse.move(next.x + 5, next.y + 5);
    // A click count of 2 marks this press as the second half of a double click, aimed at the next
    // request's button. Only "p" may be allowed.
    await mouse.down({ clickCount: 2 });
    await mouse.up({ clickCount: 2 });
  });
  expect(await posted()).toEqual([{ type: 'allow', id: 'p' }]);
});

test('what is typed or pasted after a click into the conversation goes into the message box', async () => {
  await stage.call('update', { items: [user('u', 'olá')] });
  await at('#input').fill('tudo');
  await press('Control+a');
  // Cutting puts "tudo" on the clipboard and leaves the box empty for what follows.
  await press('Control+x');
  await at('.bubble').click();
  await type('Isto 1');
  expect(await box()).toBe('Isto 1');
  await at('.bubble').click();
  await press('Control+v');
  // Pasting takes its own time, hence the poll. The result shows that the pasted text is added at
  // the caret behind the typed one.
  await expect.poll(box).toBe('Isto 1tudo');
});

test('a late wish of the window takes no keyboard from where the person has gone on', async () => {
  // A field outside the chat's frame, standing for another part of the window where the person is
  // writing.
  await stage.page.evaluate(`document.body.append(document.createElement('textarea'))`);
  const elsewhere = stage.page.locator('textarea');
  await elsewhere.focus();
  await stage.call('focus');
  // The path goes into the box without moving the focus, so the letters typed next still land in
  // the outer field.
  await stage.call('insert', '/tmp/a '); // a file that took long to come
  await type('lá');
  await stage.page.locator('iframe').focus();
  await type('aqui');
  // The text typed after the return to the frame follows the inserted path, so the caret had been
  // left behind it.
  expect([await elsewhere.inputValue(), await box()]).toEqual(['lá', '/tmp/a aqui']);
  // The page is shared, and a leftover field would be there in the following tests.
  await elsewhere.evaluate((field) => field.remove());
});

test('pictures go with the next message, and make a command a plain text', async () => {
  await stage.call('pictures', [PICTURE]); // of an earlier page
  await stage.call('attach', [PICTURE]);
  await at('.attachment-away').first().click();
  await stage.call('pictures', [PICTURE, PICTURE]); // the engine was away meanwhile
  // One remembered picture, then a second attached, then one taken away. The late list of two
  // changes nothing, so the page tells 1 once more instead of taking it over.
  expect((await stage.posted('pictures')).map(({ images }) => (images as unknown[]).length)).toEqual([1, 2, 1, 1]);
  await type('/resume');
  // Closes the command list that the slash opened; otherwise Enter would pick the command from it.
  await press('Escape');
  await press('Enter');
  expect(await posted()).toEqual([{ type: 'send', text: '/resume', now: false, images: [PICTURE] }]);
  expect(await at('.attachment').count()).toBe(0);
});

test('a pasted picture is attached, another file goes to the window; a picture that no agent reads is left out', async () => {
  // Builds a clipboard in the page with one file of the given kind. "abc" is repeated to reach a
  // size: 400,000 times makes 1.2 million bytes.
  const paste = (kind: string, times = 1) =>
    stage.read(`{
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(['abc'.repeat(${times})], 'x', { type: '${kind}' }));
      const paste = new ClipboardEvent('paste', { clipboardData, cancelable: true, bubbles: true });
      document.getElementById('input').dispatchEvent(paste);
    }`);
  await paste('image/bmp');
  await paste('image/png', 400_000); // the window shrinks it first
  await paste('text/csv');
  // Two of the pastes go to the window: the large PNG, to be made smaller, and the CSV. The BMP
  // leaves no trace.
  await expect.poll(async () => (await stage.told()).filter((one) => one.kestDrop)).toHaveLength(2);
  await paste('image/webp');
  await expect.poll(() => at('.attachment').count()).toBe(1);
  await press('Enter');
  // "YWJj" is "abc" in base64, so the small WebP picture goes along unchanged.
  expect(await posted()).toMatchObject([{ images: [{ mediaType: 'image/webp', data: 'YWJj' }] }]);
});

test('the draft is told at every change, and never comes back over newer words', async () => {
  await stage.call('draft', 'de ontem');
  // A draft that the engine has just told is not told back to it.
  expect(await stage.posted('draft')).toEqual([]);
  await type('!');
  // The person has typed since, so this older draft must be dropped without a post of its own.
  await stage.call('draft', 'mais velho');
  await stage.call('insert', '/tmp/a.txt ');
  await press('Control+z');
  const drafts = async () => (await stage.posted('draft')).map(({ text }) => text);
  // Three changes, three posts: the typed mark, the inserted path with a blank put before it, and
  // the undo, which takes away the path but not the mark.
  await expect.poll(drafts).toEqual(['de ontem!', 'de ontem! /tmp/a.txt ', 'de ontem!']);
});

test('what was typed for the box before it had the keyboard comes in pieces', async () => {
  await stage.call('draft', 'de ontem');
  await stage.call('typed', { text: 'e ho', goesOn: false });
  // "goesOn" says that the piece continues the last one. "e ho" is set off from the draft by a
  // blank, while "je" is joined directly and gives "hoje".
  await stage.call('typed', { text: 'je', goesOn: true });
  await expect.poll(() => at('#input').inputValue()).toBe('de ontem e hoje');
  expect(await stage.posted('draft')).toHaveLength(2); // the window waits for each
});

test('one undo takes back what was typed in one go, also while the agent writes', async () => {
  const answer = (html: string): ChatItem => ({
    id: 'a',
    kind: 'text',
    html,
    source: html,
    text: html,
    streaming: true,
  });
  // Sent first, so that there is an older text which the undo at the end must not bring back.
  await at('#input').fill('antes');
  await press('Enter');
  await type('um ');
  // The answer grows between the typed words. Drawing it must not touch the box, or the browser
  // would split the typing into several undo steps.
  await stage.call('update', { status: { busy: true, activity: { kind: 'answer' } }, items: [answer('<p>Eu</p>')] });
  await type('dois ');
  await seen();
  await stage.call('update', { status: busy, items: [answer('<p>Eu <b>acho</b> que</p><p>sim</p>')] });
  await seen();
  await type('mais');
  await press('Control+z');
  // "um dois mais" goes as a whole, though two updates and some time lay between its words.
  expect(await box()).toBe('');
});

test('stopping gives back the message that had no answer yet', async () => {
  // Messages with an origin were not written in this box. They stand last, yet it is the person's
  // own "faça" before them that comes back.
  const others = ['kestrun', 'app'].map((origin) => user(origin, 'de fora', { origin }));
  const items = [user('a', 'antiga'), user('b', 'faça'), ...others];
  await stage.call('update', { status: busy, items });
  await press('Escape');
  expect(await posted()).toEqual([{ type: 'interrupt' }]);
  // The engine gives back what the page may already have restored by itself; the box must still
  // hold it only once.
  await stage.call('giveBack', { text: 'faça', images: [] }); // the engine had not handed it over yet
  expect(await box()).toBe('faça');
  await press('Control+z');
  expect(await box()).toBe('');
  // One of the two pictures has no data here, so the page alone cannot restore the message
  // completely. The engine's giveBack brings what is to be sent.
  const images = [{ type: PICTURE.mediaType, data: PICTURE.data }, { type: 'image/png' }];
  await stage.call('update', { items: [user('c', 'veja', { images })] });
  await press('Escape');
  await stage.call('giveBack', { text: 'veja', images: [PICTURE] });
  await press('Enter');
  expect(await posted()).toMatchObject([{ type: 'interrupt' }, { type: 'send', text: 'veja', images: [PICTURE] }]);
  // After a tool has run the message is no longer unanswered, so stopping puts nothing back into
  // the box.
  await stage.call('update', { items: [{ id: 'd', kind: 'tool', tool: { name: 'LS', input: {} } }] });
  await press('Escape');
  expect(await box()).toBe('');
});

test('stopping takes back a message that the agent has not begun, wherever it is', async () => {
  // A message in this state has been sent off but not yet taken up by the agent.
  const away = { received: false, streaming: true };
  const given = (id: string): ChatPayload => ({ status: { busy: false }, items: [user(id, 'faça', away)] });
  const queued: ChatPayload = { status: busy, items: [user('q', 'faça', { ...away, queued: true })] };
  const send = async () => {
    await type('faça');
    await press('Enter');
  };
  // Each row gives a name for failures, the steps before the stop, the update that arrives after
  // it, and what the box must then hold by itself.
  const places: [where: string, before: () => Promise<void>, since: ChatPayload, back: string][] = [
    ['with the agent', () => stage.call('update', given('a')), {}, 'faça'],
    ['not in the conversation yet', send, given('b'), 'faça'],
    ['handed over just now', () => stage.call('update', queued), { ...given('c'), removed: ['q'] }, 'faça'],
    ['in the queue, which the engine empties', () => stage.call('update', queued), queued, ''],
  ];
  for (const [where, before, since, back] of places) {
    await stage.call('reset', { info: FULL_INFO, status: { busy: false }, requests: [], items: [] });
    await before();
    // Throws away what the preparation posted; the row that really sends a message would otherwise
    // show it beside the stop.
    await posted();
    await press('Escape');
    expect(await posted(), where).toEqual([{ type: 'interrupt' }]);
    await stage.call('update', since);
    expect(await box(), where).toBe(back);
    // The person writes on before the engine's giveBack arrives, so a comparison by the whole text
    // would no longer notice the repetition.
    await type(' já');
    await stage.call('giveBack', { text: 'faça', images: [] });
    // Exactly one "faça" in all four cases. In the last one the page had left the box empty, and
    // this giveBack is what brings the word.
    expect((await box()).match(/faça/g), where).toHaveLength(1);
    await at('#input').fill('');
  }
  // The status is idle, but a message is under way that the agent has not received. That is enough
  // for the button to mean stop.
  await stage.call('reset', { info: FULL_INFO, ...given('d') });
  await seen();
  await at('#send').click();
  expect(await posted()).toEqual([{ type: 'interrupt' }]);
  await stage.call('reset', { info: FULL_INFO, status: { busy: false }, items: [] });
  // With nothing under way at all, Escape has nothing to stop and stays silent.
  await press('Escape');
  expect(await posted()).toEqual([]);
});

test('the box grows with its text up to 40 % of the page', async () => {
  const height = () => stage.read<number>(`document.getElementById('input').offsetHeight`);
  const one = await height();
  await at('#input').fill('a\nb\nc');
  // Three lines are two more than one, at 20 pixels each.
  expect(await height()).toBe(one + 40);
  await at('#input').fill('a\n'.repeat(90));
  // 280 is 40 % of a page 700 high; beyond it the text scrolls inside the box.
  expect(await height()).toBe(280);
  await at('#input').fill('');
  expect(await height()).toBe(one);
});

test('a permission is answered by number, Esc or a click, never by Enter alone; digits in a text stay digits', async () => {
  await stage.call('update', { status: busy, requests: [PERMISSION] });
  expect(await texts('.choices button')).toEqual([
    '1\nPermitir',
    '2\nSempre permitir Bash(git push:*) nesta sessão',
    '3\nNegar\nesc',
  ]);
  await seen();
  // The sentence starts with a digit that names a choice. Since it goes on as text, it neither
  // answers nor loses the digit.
  await type('2 arquivos bastam');
  expect([await box(), await posted()]).toEqual(['2 arquivos bastam', []]);
  await at('#input').fill('');
  // The first Enter alone answers nothing. Then 2 followed by Enter takes the second choice. The
  // request stays open here because no update removes it, so Escape and 1 can answer it again.
  await type('\n2\n');
  await press('Escape');
  // Outside the message box a digit is an answer at once, without Enter.
  await at('#scroll').focus();
  await press('1');
  expect([await box(), await posted()]).toEqual([
    '',
    [
      { type: 'allow', id: 'p', suggestion: 1 },
      { type: 'deny', id: 'p' },
      { type: 'allow', id: 'p' },
    ],
  ]);
  const plan: ChatRequest = { id: 'e', kind: 'permission', toolName: 'ExitPlanMode', input: {} };
  await stage.call('update', { requests: [plan] });
  // Declining a plan carries a ready sentence for the agent, as a bare refusal would not tell it
  // to go on planning.
  await at('.choices button').last().click();
  expect(await posted()).toEqual([{ type: 'deny', id: 'e', message: 'A pessoa quer continuar planejando.' }]);
  await stage.call('update', { requests: [] });
  // The clicked button disappeared with the request; the keyboard has to return to the message box
  // instead of being lost.
  expect(await stage.read('document.activeElement.id')).toBe('input');
});

test('a number answers no permission that came after it, nor one that nobody can have read', async () => {
  await stage.call('update', { status: busy });
  // This digit was there before the permission, so Enter sends it as a message even though the
  // request is on screen by then.
  await type('1');
  await seen();
  await stage.call('update', { requests: [PERMISSION] });
  await seen();
  await press('Enter');
  expect(await posted()).toMatchObject([{ type: 'send', text: '1' }]);
  await stage.call('update', { requests: [] });
  // No time passes between the request and the keys, so nobody can have read it. The digit stays
  // in the box and nothing is posted.
  await atOnce(async () => {
    await stage.send({ fn: 'update', arg: { requests: [PERMISSION] } });
    await type('1\n');
  });
  expect([await box(), await posted()]).toEqual(['1', []]);
  await seen();
  // The same digit, now that the person has had a second to look, is an answer: Enter alone
  // completes it.
  await press('Enter');
  expect(await posted()).toEqual([{ type: 'allow', id: 'p' }]);
});

test('a double click allows one request, and the next one only for who clicks on', async () => {
  const { mouse } = stage.page;
  // Replaces the open request by one with another id but the same looks, so its button comes to
  // stand under the resting pointer.
  const ask = (id: string) => stage.send({ fn: 'update', arg: { status: busy, requests: [{ ...PERMISSION, id }] } });
  const click = async (clickCount: number) => {
    await mouse.down({ clickCount });
    await mouse.up({ clickCount });
  };
  await ask('a');
  await at('.allow').hover();
  await atOnce(async () => {
    await click(1);
    await ask('b'); // in the same place
    // Still part of the double click that allowed "a", so "b" is not touched.
    await click(2);
  });
  expect(await posted()).toEqual([{ type: 'allow', id: 'a' }]);
  await seen();
  // A third click after a pause is a decision of its own, even though the browser goes on
  // counting.
  await click(3);
  expect(await posted()).toEqual([{ type: 'allow', id: 'b' }]);
});

test('of several permissions keys allow the one that can be read', async () => {
  const ask = (id: string): ChatRequest => {
    // Forty lines each, so that the requests cannot all be in sight together.
    const command = `${id}\n`.repeat(40);
    return { id, kind: 'permission', toolName: 'Bash', input: { command } };
  };
  await stage.call('update', { status: busy, requests: ['a', 'b', 'c'].map(ask) });
  // Just one of the three requests shows its keys, so it is plain which one a digit would answer.
  expect(await at('.number:visible').allInnerTexts()).toEqual(['1', '2', 'esc']);
  await seen();
  const isRead = () => stage.read('document.querySelector(".request").getBoundingClientRect().top >= 0');
  expect(await isRead()).toBe(true);
  const afterLeaving = async () => {
    // Scrolls to the very end and gives the page a frame to notice it; the comma makes the promise
    // the value that is waited for.
    await stage.read('document.querySelector("#scroll").scrollTop = 1e6, new Promise(requestAnimationFrame)');
    await stage.call('update', { status: busy }); // does not take the person back
    return isRead();
  };
  await expect.poll(afterLeaving).toBe(false);
  // The request has left the view, so the keys allow nothing and bring it back instead. Typed
  // again, now that it can be read, they answer it.
  await type('1\n');
  expect(await posted()).toEqual([]);
  expect(await isRead()).toBe(true);
  await type('1\n');
  expect(await posted()).toEqual([{ type: 'allow', id: 'a' }]);
});

test('what is asked for is told in words, and exactly', async () => {
  const ask = (toolName: string, input: object, title?: string): ChatRequest => {
    return { id: toolName, kind: 'permission', toolName, title, input: { ...input } };
  };
  // The name "constructor" is one that every plain object inherits; looking up a tool's words
  // carelessly would find that instead of nothing. Its title holds tags, which must appear as
  // letters.
  const requests = [
    ask('Edit', { file_path: '/a/b.ts' }),
    ask('MultiEdit', { file_path: '/a/b.ts' }),
    ask('Patch', { changes: [{ path: 'x/a' }, { path: 'b' }] }),
    ask('constructor', { a: 1 }, '<b>x</b>'),
  ];
  await stage.call('update', { requests });
  expect(await texts('.request > strong')).toEqual([
    'Editar b.ts?',
    'Editar b.ts?',
    'Aplicar a edição em a, b?',
    'Usar <b>x</b>?',
  ]);
  expect(await texts('.request > pre')).toEqual(['/a/b.ts', '{\n  "a": 1\n}']);

  // Reads the mark that the style draws after the command: visible when part of the text is out of
  // sight, hidden when it all fits.
  const tells = () =>
    stage.chat.evaluate(`getComputedStyle(document.querySelector('.request > pre'), '::after').visibility`);
  await expect.poll(tells).toBe('hidden');
  // Sixty line breaks push "rm -r x" far below the visible part, and the person has to be warned
  // that there is more.
  await stage.call('update', { requests: [ask('Bash', { command: `ls${'\n'.repeat(60)}rm -r x` })] });
  await expect.poll(tells).toBe('visible');
});

test('questions are walked one by one, and answered together', async () => {
  await stage.call('update', { status: busy, requests: [QUESTION] });
  const count = () => at('.count').innerText();
  await at('.question-tab').first().click();
  // A digit without an option must be ignored and leave the question open.
  await press('3'); // there is no third option
  await at('.option:visible').nth(1).click();
  // Choosing in a question with a single answer leads on to the next one by itself.
  await expect.poll(count).toBe('2 de 3');
  // The second question takes several answers, so 1 and 3 are both chosen and it stays open.
  await press('1'); // the chosen option went out of sight, and its keyboard with it
  await press('3');
  await stage.call('update', { requests: [QUESTION] }); // keeps what was chosen
  // The blanks around the written answer are cut; it joins the two chosen options as "minha".
  await at('.other-answer:visible').fill(' minha ');
  await press('Enter');
  expect(await count()).toBe('3 de 3');
  await at('.other-answer:visible').fill('só por e-mail');
  await at('.option:visible').first().click();
  // Where one answer is allowed, an option replaces the written one, so "só por e-mail" is dropped
  // both here and from "written".
  expect(await at('.other-answer:visible').inputValue()).toBe('');
  await at('.choices button').filter({ hasText: 'Responder' }).click();
  const answers = {
    'Como o total deve arredondar?': 'No fim',
    'Quais relatórios refazer?': 'Março, Maio, minha',
    'Aviso a Rita?': 'Sim',
  };
  expect(await posted()).toEqual([{ type: 'answer', id: 'q', answers, written: 'minha' }]);
});

test('numbers typed fast answer one question after the other', async () => {
  await stage.call('update', { status: busy, requests: [QUESTION] });
  await at('.question-tab').first().focus();
  // All three keys are fired in one go, with no pause for drawing. The active element is looked up
  // for each: 2 answers the first question, then 1 and 3 fall to the second.
  await stage.read(`for (const key of '213')
    document.activeElement.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))`);
  await at('.question-tab').last().click();
  await at('.choices button').filter({ hasText: 'Responder' }).click();
  const answers = { 'Como o total deve arredondar?': 'No fim', 'Quais relatórios refazer?': 'Março, Maio' };
  // The third question was left without an answer, so it is absent, and so is "written", as
  // nothing was typed.
  expect(await posted()).toEqual([{ type: 'answer', id: 'q', answers }]);
});

/**
 * Tells every holding notice of the test so far, as it forgets nothing; the expected lists
 * therefore grow. An undefined value is left out, but false is kept.
 */
const held = async () => (await stage.told()).flatMap(({ kestHolds }) => (kestHolds === undefined ? [] : kestHolds));

test('a half-written answer is told to the window, and is not lost with its question', async () => {
  await stage.call('update', { requests: [QUESTION] });
  await at('.other-answer').first().fill('meia respos');
  expect(await held()).toEqual([true]);
  expect((await stage.posted('draft')).at(-1)).toMatchObject({ text: 'meia respos' }); // a new page begins with it
  await stage.call('reset', { items: [], requests: [QUESTION] }); // the engine tells everything anew
  // The remembered draft equals the half-written answer that is already back in its question, so
  // it must not appear in the message box as well.
  await stage.call('draft', 'meia respos');
  expect(await at('#input').inputValue()).toBe('');
  expect(await at('.other-answer').first().inputValue()).toBe('meia respos');
  await at('#input').fill('outra coisa');
  await stage.call('reset', { items: [], requests: [] });
  // When the question goes for good its words move to the box, ahead of what stands there and
  // parted from it by an empty line.
  expect(await at('#input').inputValue()).toBe('meia respos\n\noutra coisa');
  expect(await held()).toEqual([true, false]);
  await stage.call('giveBack', { text: 'na fila', images: [PICTURE] });
  expect(await at('#input').inputValue()).toBe('na fila\n\nmeia respos\n\noutra coisa');
  // A message given back goes before the rest, its picture is attached, and the window is told
  // once more that something is held.
  expect([await at('.attachment').count(), await held()]).toEqual([1, [true, false, true]]);
});

test('a question that goes right after a choice in it leaves nothing held', async () => {
  await stage.call('update', { requests: [QUESTION] });
  await at('.question-tab').nth(1).click();
  await at('.other-answer:visible').fill('Junho');
  await at('.question-tab').first().click();
  // Choosing here makes the page about to walk on to the next question, and the update then
  // removes the questions under it.
  await at('.option:visible').first().click();
  await stage.call('update', { requests: [] });
  // Lets any step that was still due run out, so that a late one would show in the list of holding
  // notices.
  await stage.page.clock.runFor(1000);
  expect([await box(), await held()]).toEqual(['Junho', [true, false]]);
});

test('“/” lists commands and runs or writes them', async () => {
  await type('/');
  expect(await texts('.menu-name')).toEqual(['/resume', '/btw [pergunta]', '/compact', '/review [ramo]']);
  await type('re');
  // From the first entry ArrowUp goes round to the last, /review. Tab writes it with a blank for
  // its argument and does not send it.
  await press('ArrowUp');
  await press('Tab');
  expect(await box()).toBe('/review ');
  expect(await at('#menu').isVisible()).toBe(false);
  // Completion is a single undo step that returns to what was typed.
  await press('Control+z');
  expect(await box()).toBe('/re');
  await at('#input').fill('/nada');
  expect(await texts('#menu')).toEqual(['Nenhum comando']);
  // A command that nobody knows is no error: it goes to the agent as it is written.
  await press('Enter');
  expect(await posted()).toMatchObject([{ type: 'send', text: '/nada' }]);
});

test('“@” finds files, and goes on inside a folder', async () => {
  await type('veja @sr');
  await expect.poll(() => stage.posted('files')).toEqual([{ type: 'files', query: 'sr' }]);
  // An answer to another query than the one typed last must not fill the list, so the page goes on
  // searching.
  await stage.call('update', { info: { ...FULL_INFO, fileQuery: 'old', files: ['velho'] } });
  expect(await texts('#menu')).toEqual(['Procurando arquivos…']);
  await stage.call('update', { info: { ...FULL_INFO, fileQuery: 'sr', files: ['src/', 'src/a.ts'] } });
  await press('Enter');
  // A folder is written without a blank after it, and its name becomes the next query at once. A
  // file, further down, ends with a blank.
  expect(await box()).toBe('veja @src/');
  expect(await texts('#menu')).toEqual(['Procurando arquivos…']);
  const inside = { ...FULL_INFO, fileQuery: 'src/', files: ['src/a.ts', 'src/b.ts'] };
  await stage.call('update', { info: inside });
  await press('ArrowDown');
  // The same files in a new array, as when some other number of the agent changes; the choice made
  // with ArrowDown must survive it.
  await stage.call('update', { info: { ...inside, files: [...inside.files], contextUsed: 1 } });
  await press('Enter');
  expect(await box()).toBe('veja @src/b.ts ');
});

test('“/resume” offers the saved conversations that were asked for', async () => {
  const list = [{ id: 'c1', title: 'Pedidos', detail: 'ontem' }];
  // Nobody has asked yet, so this list opens no menu.
  await stage.call('conversations', list);
  expect(await at('#menu').isVisible()).toBe(false);
  await type('/resume');
  await press('Enter');
  expect(await texts('#menu')).toEqual(['Procurando conversas…']);
  await stage.call('conversations', list);
  await press('Enter');
  expect(await posted()).toEqual([{ type: 'conversations' }, { type: 'resume', id: 'c1' }]);
});

test('model, mode and effort are chosen with the pointer or by keyboard alone', async () => {
  await at('#model-chip').click();
  await at('[data-key="model:sonnet"]').click();
  // After a choice the keyboard returns to the message box, whether the pointer or the keys made
  // it.
  expect(await stage.read('document.activeElement.id')).toBe('input');
  await at('#mode-chip').focus();
  await press('Enter');
  await press('ArrowDown');
  await press('Enter');
  expect(await stage.read('document.activeElement.id')).toBe('input');
  await at('#effort-chip').focus();
  await press('Enter');
  await press('ArrowRight');
  await press('Escape');
  // Opening the model menu asks for the models by itself; opening the other two posts nothing.
  expect(await posted()).toEqual([
    { type: 'models' },
    { type: 'model', value: 'sonnet' },
    { type: 'mode', value: 'plan' },
    { type: 'effort', value: 'ultracode' },
  ]);
});

test('the open model menu follows the agent’s list, and takes an id that is not in it', async () => {
  await at('#model-chip').click();
  await at('[data-key=reload]').click();
  expect(await at('[data-key=reload]').innerText()).toBe('Atualizando a lista…');
  // The list is now empty, and a reload would need a restart, which cannot happen while the agent
  // is busy; the entry stays visible but is disabled.
  await stage.call('update', {
    info: { ...FULL_INFO, models: [], currentModel: 'x', modelsReload: 'restart' },
    status: busy,
  });
  expect(await at('[data-key=none]').innerText()).toBe('O agente ainda não disse quais modelos oferece.');
  expect(await at('[data-key=reload]').getAttribute('aria-disabled')).toBe('true');
  await at('[data-key=custom]').click();
  // An id with a blank inside is marked as wrong and not posted. Blanks at the ends are merely
  // cut, as the next entry shows.
  await type('um modelo');
  await press('Enter');
  expect(await at('.model-form.wrong').count()).toBe(1);
  await at('#model-field').fill(' meu-modelo ');
  await press('Enter');
  expect(await posted()).toEqual([
    { type: 'models' },
    { type: 'models', reload: true },
    { type: 'model', value: 'meu-modelo', custom: true },
  ]);
});

test('the effort track takes the level nearest to the pointer', async () => {
  await at('#effort-chip').click();
  const { x, y, width } = (await at('.effort-track').boundingBox())!;
  await stage.page.mouse.move(x + width / 2, y + 10);
  await stage.page.mouse.down();
  // Ends 90 pixels left of the track, where the nearest level is still the lowest.
  await stage.page.mouse.move(x - 90, y + 10);
  await stage.page.mouse.up();
  // The levels lie between margins of 14 on both sides. In a track of 328, two thirds of the inner
  // 300 is 200, so the click falls at 214. That level is set already, so nothing more is posted.
  await stage.page.mouse.click(x + 14 + ((width - 28) * 2) / 3, y + 10); // the present one
  expect(await posted()).toEqual([{ type: 'effort', value: 'low' }]);
});

test('the usage panel asks for fresh numbers and can summarize', async () => {
  await at('#context').click();
  expect((await texts('.usage-title'))[0]).toContain('84 mil / 200 mil (42%)');
  await at('#usage .button').click();
  // The first message comes from opening the panel, the second from the button, which also closes
  // it.
  expect(await posted()).toEqual([{ type: 'usage' }, { type: 'compact' }]);
  expect(await at('#usage').isVisible()).toBe(false);
});

/**
 * Rows of a name for the test, the status, further state, and the exact line. With a question and
 * a permission open together the line speaks of the permission, although the question stands
 * first.
 */
const STATUS: [
  name: string,
  status: ChatStatus,
  more: { requests?: ChatRequest[]; items?: ChatItem[] },
  line: string,
][] = [
  ['a turn', { busy: true, activity: { kind: 'read', subject: 'a.ts' } }, {}, 'Lendo a.ts'],
  ['a permission', busy, { requests: [QUESTION, PERMISSION] }, 'Esperando você: o Claude pediu permissão'],
  ['a question', busy, { requests: [QUESTION] }, 'Esperando você: o Claude perguntou'],
  [
    'a message on its way',
    { busy: false },
    { items: [user('u', 'x', { received: false, streaming: true })] },
    'Enviando…',
  ],
  ['a summary', { busy: true, compacting: { beats: 0, automatic: true } }, {}, 'Contexto cheio: resumindo a conversa…'],
  [
    'work in the background',
    { ...BACKGROUND, busy: false },
    {},
    'Em segundo plano: Servidor de testes, Revisar a rota e mais 1 · 2 agentes rodando',
  ],
];
test.each(STATUS)('the status line tells of %s', async (_, status, more, line) => {
  await stage.call('update', { status, ...more });
  expect(await at('#status-text').innerText()).toBe(line);
  // While there is no live connection the line could tell only old news, so it is hidden.
  await stage.call('connection', { state: 'starting' });
  expect(await at('#status').isVisible()).toBe(false);
});

test('a page that opens in the middle of a turn tells its whole time', async () => {
  // Ninety seconds before the page's own now, not the test's, as the two clocks differ.
  const since = (await stage.page.evaluate<number>('Date.now()')) - 90_000;
  await stage.call('reset', { status: { busy: true, since } });
  // The text stops at "3" on purpose: 30 to 39 seconds all match, which allows for a slow start.
  expect(await at('#status-time').innerText()).toMatch('há 1 min 3');
});

test('a silent agent can be asked again, and a long connection tried at once', async () => {
  await stage.call('update', { status: busy });
  await stage.page.clock.fastForward(61_000);
  await expect.poll(() => at('#status-text').innerText()).toMatch('Sem notícias do Claude há 1 min');
  await at('#status-action').click();
  // Asking again also begins a new wait, so the line returns to plain work.
  expect(await at('#status-text').innerText()).toBe('Trabalhando');
  await stage.call('connection', { state: 'connecting' });
  expect(await at('#banner button').allTextContents()).toEqual(['Terminal']);
  // At first the banner offers the terminal alone; after 15 seconds a button to try again stands
  // before it.
  await stage.page.clock.fastForward(15_000);
  await at('#banner button').first().click();
  expect(await posted()).toEqual([{ type: 'retry' }, { type: 'retry' }]);
});

test('a key held down answers only what the person saw', async () => {
  await stage.call('update', { status: busy, requests: [PERMISSION] });
  await seen();
  await at('#scroll').focus(); // in the message box it would be text
  await stage.page.keyboard.down('1');
  // A second down without an up is how a held key repeats; the repetition must not answer again.
  await stage.page.keyboard.down('1');
  await stage.page.keyboard.up('1');
  await stage.call('update', { requests: [] });
  await at('#input').focus();
  await type('olá');
  await stage.page.keyboard.down('Enter');
  // The repeated Enter meets an empty box and a busy agent, and would stop the work if it counted
  // as a new press.
  await stage.page.keyboard.down('Enter');
  await stage.page.keyboard.up('Enter');
  expect(await posted()).toMatchObject([{ type: 'allow' }, { type: 'send' }]);
});

test('an agent that ended, or is out of reach, can be had again', async () => {
  await stage.call('update', { status: { busy: false, exitCode: 0 } });
  expect(await texts('#banner')).toEqual(['O Claude Code parou (código 0).\nReiniciar\nTerminal']);
  await at('#banner button').first().click();
  await stage.call('connection', { state: 'offline', message: 'Sem rede' });
  // The first button tries again and the last opens the terminal, in the same order as for an
  // agent that ended.
  await at('#banner button').first().click();
  await at('#banner button').last().click();
  expect(await posted()).toEqual([{ type: 'restart' }, { type: 'retry' }, { type: 'terminal' }]);
  await stage.call('switchPending', true);
  await stage.call('connection', { state: 'live' });
  await at('#cancel-switch').click();
  expect(await posted()).toEqual([{ type: 'cancelSwitch' }]);
  // The engine settles the switch itself; the click only asks for that.
  await stage.call('switchPending', false);
  const stats = { isError: true, subtype: 'error', fault: 'account' };
  await stage.call('update', { items: [{ id: 'r', kind: 'result', stats }] });
  await at('.result button').click(); // where the agent lets the person sign in
  expect(await posted()).toEqual([{ type: 'terminal' }]);
});

test('the task list is open while the agent works, until the person folds it', async () => {
  const open = () => at('.todos').count();
  await stage.call('update', { status: busy, items: [TODOS] });
  expect(await texts('#tasks .box-head')).toEqual(['Tarefas · 1 de 3\n· Corrigindo o total']);
  expect(await open()).toBe(1);
  await stage.call('update', { status: { busy: false } });
  expect(await open()).toBe(0);
  // The first click unfolds the list and the second folds it. From then on the person's choice
  // outweighs the rule that opens it during work.
  await at('#tasks .box-head').click();
  await at('#tasks .box-head').click();
  await stage.call('update', { status: busy });
  expect(await open()).toBe(0);
});

test('work in the background can be read and stopped', async () => {
  await stage.call('update', { status: BACKGROUND });
  expect(await texts('#agents .box-words')).toEqual(['· 1 comando · 1 monitor · 2 agentes rodando']);
  await at('[data-work=m] .work-line').click();
  await expect.poll(() => texts('[data-work=m] .work-output')).toEqual(['Lendo a saída…']);
  await at('[data-work=c] .work-line').click();
  const printed = at('[data-work=c] .printed');
  // The output opens at its end, where the newest lines are, so it is already scrolled down.
  await expect.poll(() => printed.evaluate((panel) => panel.scrollTop)).toBeGreaterThan(50);
  // The person scrolls back to read. Stopping another task draws the list anew, and the position
  // of 20 must survive that.
  await printed.evaluate((panel) => (panel.scrollTop = 20));
  await at('[data-work=a] .work-stop').click();
  await expect.poll(() => at('[data-work=a] .work-stop').isDisabled()).toBe(true);
  expect(await printed.evaluate((panel) => panel.scrollTop)).toBe(20);
  // Unfolding a line asks the engine for its output, once for each of the two; the stop names only
  // its own task.
  expect(await posted()).toEqual([
    { type: 'taskOutput', id: 'm' },
    { type: 'taskOutput', id: 'c' },
    { type: 'stopTask', id: 'a' },
  ]);
  await stage.call('update', { status: { busy: false, finished: BACKGROUND.finished! } });
  expect(await at('#agents').isVisible()).toBe(false);
  await at('#background-button').click();
  expect(await texts('.finished .work-name')).toEqual(['Ler as regras', 'npm test']);
});

// At 190 pixels the command itself must still be readable; at 330 there must be room for the main
// choice as well.
test.each([
  [190, '.request > pre'],
  [330, '.choices > .primary'],
])('in a page of %i px a question of the agent can be read beside all that is under way', async (height, part) => {
  const area = (selector: string) => at(selector).boundingBox();
  await stage.page.setViewportSize({ width: 280, height });
  await stage.call('update', { status: { ...BACKGROUND, busy: true }, items: [TODOS], requests: [PERMISSION] });
  const [title, read, middle] = [await area('.request > strong'), await area(part), await area('#middle')];
  expect(title!.y).toBeGreaterThan(0);
  // Both the title and the part lie within the middle area, so the person can read them without
  // scrolling.
  expect(read!.y + read!.height).toBeLessThan(middle!.height);
  // Restores the size, as the page is shared with the test that follows.
  await stage.page.setViewportSize({ width: 640, height: 700 });
});

test('a side question shows until the person closes it', async () => {
  await type('/btw em centavos?');
  await press('Enter');
  expect((await texts('#aside'))[0]).toContain('Pensando…');
  await stage.call('update', { aside: { question: 'em centavos?', state: 'answered', html: '<p>Sim</p>' } });
  expect((await texts('#aside'))[0]).toContain('Sim');
  // Escape closes the side question and nothing else: the list below holds no interrupt.
  await press('Escape');
  expect(await posted()).toEqual([
    { type: 'btw', question: 'em centavos?', written: '/btw em centavos?' },
    { type: 'btwClose' },
  ]);
});
