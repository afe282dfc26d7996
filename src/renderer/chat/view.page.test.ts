/*
 * Drives a ChatView in a document while the test plays both of its partners. `say` speaks for the
 * page in the frame, `answer` and chatHub.call speak for the engine, and `asked` collects what the
 * view requests. Calls meant for the page are mostly read from the view's queue, where they stay
 * until a test says `ready`. Replies of the engine come asynchronously, so checks that depend on
 * them wait with vi.waitFor.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { accent } from '../../../test/pages/hand.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { say as words } from '../../shared/said.ts';
import { setFeatures } from '../base/features.ts';
import { setLanguage } from '../base/i18n.ts';
import { remember } from '../base/remember.ts';
import { CHAT_ORIGIN, chatHub } from './hub.ts';
import { ChatView } from './view.ts';

/**
 * In the order of asking; a request is noted before it is answered, so refused ones are here too.
 */
let asked: [method: string, params: unknown][];
/**
 * Tests replace it to refuse a request, or return a promise to hold the reply back.
 */
let answer: (method: string) => EngineReply | Promise<EngineReply>;
let view: ChatView;

const methods = () => asked.map(([method]) => method);
const waiting = () => view.queue.pending.map(({ fn }) => fn);

/** What the page in the view's frame posts to the window. */
function say(data: unknown, source: Window | null = view.frame.contentWindow, origin = CHAT_ORIGIN): void {
  // The listeners run before dispatchEvent returns, so what the view does at once can be checked
  // on the next line.
  window.dispatchEvent(new MessageEvent('message', { data, source, origin }));
}

beforeEach(() => {
  document.body.replaceChildren();
  asked = [];
  answer = () => ({ ok: {} });
  const request = async (method: string, params: unknown) => {
    asked.push([method, params]);
    return answer(method);
  };
  Object.assign(window, { kestNative: { request } });
  setFeatures(['chat']);
  view = new ChatView('card', 'w');
  const card = document.createElement('div');
  card.className = 'card';
  card.append(view.el);
  document.body.append(card);
  // Vitest runs the returned function after the test. It reads `view` only then, so a test that
  // puts another view there has that one disposed.
  return () => view.dispose();
});

test('messages of the page go to the engine, or to the window when it answers them itself', () => {
  const local = vi.fn();
  const touched = (view.onTouched = vi.fn());
  chatHub.hooks = { local, zoom: vi.fn(), drop: vi.fn(), undo: vi.fn(), touched: vi.fn(), refused: vi.fn() };
  say({ kestChat: { type: 'needReset' } });
  expect(touched).not.toHaveBeenCalled();
  say({ kestChat: { type: 'send', text: 'oi' } });
  say({ kestChat: { type: 'copy', text: 'a' } });
  for (const malformed of [{ type: '' }, [], null, 'x']) say({ kestChat: malformed });
  // Right origin, but the source is the window itself and no view's frame, so the hub finds nobody
  // to give it to.
  say({ kestChat: { type: 'send' } }, window);
  // `undefined` brings the default source back, the view's own frame; only the origin is wrong
  // here.
  say({ kestChat: { type: 'send' } }, undefined, 'https://example.com');
  expect(asked.map(([, params]) => params)).toEqual([
    { node: 'card', message: { type: 'needReset' } },
    { node: 'card', message: { type: 'send', text: 'oi' } },
  ]);
  expect(local).toHaveBeenCalledExactlyOnceWith(view, 'copy', { type: 'copy', text: 'a' });
  // `send` and `copy` count as the person's doing. `needReset`, which the page says by itself, and
  // the malformed messages do not.
  expect(touched).toHaveBeenCalledTimes(2);
});

test('a message takes along the pictures that are still being read, and what comes after it waits', async () => {
  const picture = (data: string) => ({ mediaType: 'image/png' as const, data });
  const sent = () => asked.map(([, params]) => (params as { message: unknown }).message);
  let read: (pictures: ReturnType<typeof picture>[]) => void;
  // The promise's executor runs at once, so `read` is set long before it is called below.
  void view.attachPictures(new Promise((resolve) => (read = resolve)));
  say({ kestChat: { type: 'send', text: 'veja', images: [picture('a')] } });
  say({ kestChat: { type: 'draft', text: '' } }); // until then the engine keeps the text
  say({ kestChat: { type: 'send', text: 'e mais', images: [] } });
  // Added after both messages, so neither takes it along and it goes to the message box instead.
  const next = view.attachPictures(Promise.resolve([picture('c')]));
  read!([picture('b')]);
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  expect(sent()).toEqual([
    { type: 'send', text: 'veja', images: [picture('a'), picture('b')] },
    { type: 'draft', text: '' },
    { type: 'send', text: 'e mais', images: [] },
  ]);
  await next;
  // Only the picture "c" is attached: "b" left with the first message and must not show up in the
  // box as well.
  expect(view.queue.pending).toEqual([{ fn: 'attach', arg: [picture('c')] }]);
});

test('stopping the agent also reaches a message that still waits for its pictures', async () => {
  let read: (pictures: []) => void;
  void view.attachPictures(new Promise((resolve) => (read = resolve)));
  for (const type of ['send', 'interrupt']) say({ kestChat: { type } });
  read!([]);
  const posted = () => asked.map(([, params]) => (params as { message: { type: string } }).message.type);
  // The first interrupt overtakes the waiting message. It alone would miss the work that this
  // message starts afterwards, so another one follows the send.
  await vi.waitFor(() => expect(posted()).toEqual(['interrupt', 'send', 'interrupt']));
});

test('the wheel over a page drawn at half its size zooms about the point of the window', () => {
  const zoom = vi.fn();
  chatHub.hooks = { local: vi.fn(), zoom, drop: vi.fn(), undo: vi.fn(), touched: vi.fn(), refused: vi.fn() };
  Object.assign(view.el.parentElement!.style, { position: 'absolute', left: '30px', top: '50px', scale: '0.5' });
  view.el.parentElement!.style.transformOrigin = '0 0';
  // Measured after the card is scaled, so this is the frame's corner as the window sees it. The
  // page's own point (100, 40) lies half as far from it, at (50, 20).
  const { left, top } = view.frame.getBoundingClientRect();
  say({ kestWheel: { deltaY: -4, deltaMode: 0, clientX: 100, clientY: 40 } });
  expect(zoom).toHaveBeenCalledWith(view, -4, 0, left + 50, top + 20);
});

test('a chat gets the keyboard only when nothing else has it, however long its page loads', () => {
  const focus = { node: 'card', fn: 'focus' };
  const field = document.body.appendChild(document.createElement('input'));
  view.focus();
  chatHub.call(focus);
  field.focus();
  say({ kestChat: { type: 'ready' } });
  chatHub.call(focus);
  // The field took the keyboard while the page was loading, so neither the earlier wish for focus
  // nor the engine's new call may pull it away.
  expect(view.stats.calls.focus).toBeUndefined();
  field.blur();
  chatHub.call(focus);
  chatHub.call({ node: 'card', fn: 'zoom', arg: 2 });
  chatHub.call({ node: 'another', fn: 'focus' });
  // Still one: neither the `zoom` call nor the one for a card without a view reaches this page.
  expect(view.stats.calls).toEqual({ focus: 1 });
  expect(() => chatHub.call({ node: 7, fn: 'focus' })).toThrow();
});

test('who goes to a chat in the middle of an accent, and on to another card, types there', async () => {
  const [before, after] = [1, 2].map(() => document.body.appendChild(document.createElement('input')));
  before!.focus();
  const letter = await accent();
  view.focus();
  expect(view.hasFocus).toBe(true);
  after!.focus();
  await letter('ê');
  // Gives work that was put off until the accent ended a turn to run; a late grab of the keyboard
  // would show in the next line.
  await new Promise((done) => setTimeout(done));
  expect(document.activeElement).toBe(after);
});

test('who writes before the page is there goes on in its message box, once that has every word', async () => {
  const sent = vi.spyOn(view, 'call');
  const typed = () => sent.mock.calls.flatMap(([fn, arg]) => (fn === 'typed' ? [arg] : []));
  view.focus();
  document.execCommand('insertText', false, 'mundo');
  // Written text goes before what was typed already, hence "olá, mundoê" below.
  view.write('olá, ');
  const letter = await accent();
  // The page is ready in the middle of an accent. The words are handed over only when the letter
  // is finished, or it would be torn from them.
  say({ kestChat: { type: 'ready' } });
  view.focus();
  await letter('ê');
  await vi.waitFor(() => expect(typed()).toEqual([{ text: 'olá, mundoê', goesOn: false }]));
  document.execCommand('insertText', false, ' todo');
  say({ kestChat: { type: 'draft', text: 'olá, mundoê' } });
  await vi.waitFor(() => expect(typed().slice(1)).toEqual([{ text: ' todo', goesOn: true }]));
  expect(document.activeElement).not.toBe(view.frame);
  say({ kestChat: { type: 'draft', text: 'olá, mundoê todo' } });
  await vi.waitFor(() => expect(view.stats.calls).toEqual({ typed: 2, focus: 1 }));
  expect(document.activeElement).toBe(view.frame);
});

test('a draft that the engine kept stands before what was written meanwhile, but never comes back over it', async () => {
  const kept = { node: 'card', fn: 'draft', arg: 'de ontem' };
  await view.attach();
  say({ kestChat: { type: 'draft', text: 'de hoje' } });
  chatHub.call(kept);
  // The page has newer text already, so the engine's draft comes as a giveBack, which does not
  // replace what stands in the box.
  expect(view.queue.pending).toEqual([{ fn: 'giveBack', arg: { text: 'de ontem', images: [] } }]);
  await view.attach(true);
  say({ kestChat: { type: 'draft', text: 'de hoje, mais' } });
  chatHub.call(kept);
  // The same draft arrives a second time after the new attach, but no second giveBack joins the
  // first.
  expect(waiting()).toEqual(['giveBack']);
});

test('the draft that the window remembers is newer than what the engine has of it', async () => {
  remember('draft.card', 'de ontem e hoje');
  view.dispose();
  // Made after the text was remembered, like the view of a window that opens again.
  view = new ChatView('card', 'w');
  await view.attach();
  chatHub.call({ node: 'card', fn: 'draft', arg: 'de ontem' });
  expect(view.queue.pending).toEqual([{ fn: 'draft', arg: 'de ontem e hoje' }]);
});

test('a page that comes again has everything sent anew', async () => {
  await view.attach();
  await view.attach();
  say({ kestChat: { type: 'ready' } });
  // The second attach asks nothing, and the first `ready` is merely posted. Only another `ready`
  // means that the page was loaded anew, which needs a new attach before the post.
  expect(methods()).toEqual(['chat.attach', 'chat.post']);
  say({ kestChat: { type: 'ready' } });
  await vi.waitFor(() => expect(methods()).toEqual(['chat.attach', 'chat.post', 'chat.attach', 'chat.post']));
});

// The second value lists what waits for the page afterwards: a refusal is told there as a
// connection, a lost engine adds nothing.
test.each([
  ['lost', []],
  ['failed', ['connection']],
])('an attach refused with %s', async (code, calls) => {
  answer = () => ({ err: { code, msg: 'não' } });
  await view.attach();
  expect(waiting()).toEqual(calls);
  expect(view.attached).toBe(false);
});

test('a view that goes while the engine attaches it is detached', async () => {
  let settle: (reply: EngineReply) => void = () => {};
  answer = (method) => (method === 'chat.attach' ? new Promise((done) => (settle = done)) : { ok: {} });
  const attached = view.attach();
  // The reply is still held in `settle`, so the view goes between the request and its answer. The
  // engine attaches it all the same and has to be told to let go.
  view.dispose();
  settle({ ok: {} });
  await attached;
  expect(methods()).toEqual(['chat.attach', 'chat.detach']);
});

const PICTURE = { mediaType: 'image/png', data: 'YQ==' };
/**
 * What comes back is what the person wrote: `text` and pictures for a message, `written` for the
 * others, so "!ls" and not the bare command "ls".
 */
const WRITTEN: [what: string, message: object, text: string, images: unknown[]][] = [
  ['a message', { type: 'send', text: 'oi', images: [PICTURE] }, 'oi', [PICTURE]],
  ['a command', { type: 'shell', command: 'ls', written: '!ls' }, '!ls', []],
  ['a refusal in own words', { type: 'deny', id: '1', message: 'não', written: 'não' }, 'não', []],
  ['an order of the agent', { type: 'compact', written: '/compact' }, '/compact', []],
];

test.each(WRITTEN)('%s that the engine does not take is in the box again', async (_, message, text, images) => {
  const refused = vi.fn();
  chatHub.hooks = { local: vi.fn(), zoom: vi.fn(), drop: vi.fn(), undo: vi.fn(), touched: vi.fn(), refused };
  for (const code of ['lost', 'failed']) {
    answer = () => ({ err: { code, msg: 'ocupado' } });
    say({ kestChat: message });
    await vi.waitFor(() => expect(view.queue.pending.at(-1)).toEqual({ fn: 'giveBack', arg: { text, images } }));
  }
  await vi.waitFor(() => expect(refused.mock.calls).toEqual([['ocupado', true]])); // that the engine is away stands there already
});

test('pictures that do not fit into one message are in the box again', async () => {
  const refused = vi.fn();
  chatHub.hooks = { local: vi.fn(), zoom: vi.fn(), drop: vi.fn(), undo: vi.fn(), touched: vi.fn(), refused };
  // Together 19.8 million characters. The view turns the message down by itself, so `asked` stays
  // empty, yet the words and pictures come back as after a refusal by the engine.
  const images = Array.from({ length: 3 }, () => ({ ...PICTURE, data: 'a'.repeat(6_600_000) }));
  say({ kestChat: { type: 'send', text: 'oi', images } });
  await vi.waitFor(() => expect(refused).toHaveBeenCalledWith(expect.stringContaining('grandes demais'), true));
  expect([asked, waiting()]).toEqual([[], ['giveBack']]);
});

test('a choice that the engine refuses is told, and a draft that it was not there for comes when it is', async () => {
  const refused = vi.fn();
  chatHub.hooks = { local: vi.fn(), zoom: vi.fn(), drop: vi.fn(), undo: vi.fn(), touched: vi.fn(), refused };
  answer = () => ({ err: { code: 'refused', msg: 'não' } });
  say({ kestChat: { type: 'mode', value: 'x' } });
  say({ kestChat: { type: 'usage' } });
  // Both requests were refused, but only the choice of a mode is reported, with false because no
  // written words had to be given back. The refused `usage` stays silent.
  await vi.waitFor(() => expect(refused.mock.calls).toEqual([['não', false]]));
  const draft = { type: 'draft', text: 'meio' };
  answer = () => ({ err: { code: 'lost', msg: '' } });
  say({ kestChat: draft });
  await vi.waitFor(() => expect(asked).toHaveLength(3));

  const later = async () => {
    const next = new ChatView('card', 'w'); // in a window that is opened again
    await next.attach();
    chatHub.call({ node: 'card', fn: 'draft', arg: 'me' }); // as the engine last heard it
    next.dispose();
    return next.queue.pending;
  };
  // The engine knows only "me", but the window kept "meio" when its post was lost, and the kept
  // text wins. It is tried again until the lost reply has been dealt with.
  await vi.waitFor(async () => expect(await later()).toEqual([{ fn: 'draft', arg: 'meio' }]));
  asked = [];
  answer = () => ({ ok: {} });
  await vi.waitFor(async () => {
    await view.attach(true);
    // Attaching again ends with the kept draft being posted, now to an engine that takes it.
    expect(asked.at(-1)).toEqual(['chat.post', { node: 'card', message: draft }]);
  });
  // With the draft delivered the window keeps no newer copy, so what the engine says counts again,
  // even the shorter "me".
  await vi.waitFor(async () => expect(await later()).toEqual([{ fn: 'draft', arg: 'me' }]));
});

test('what the engine says in a conversation reaches the page in the window’s language', () => {
  const texts = { en: { 'Não deu: %@': 'That did not work: %@', 'o agente recusou': 'the agent refused' }, es: {} };
  setLanguage('en', texts);
  const said = words('Não deu: %@', words('o agente recusou'));
  const notice = { kind: 'notice', id: 'n', text: '', said };
  // The person's words happen to equal a text that has a translation; they must reach the page
  // untouched.
  const person = { kind: 'user', id: 'u', text: 'Não deu: %@' };
  chatHub.call({ node: 'card', fn: 'update', arg: { items: [notice, person], aside: { state: 'failed', said } } });
  // The hub words a call before it is queued, so going back to the default language here does not
  // change the call read below.
  setLanguage(null);
  const [call] = view.queue.pending;
  expect(call!.arg).toMatchObject({
    items: [{ text: 'That did not work: the agent refused' }, { text: 'Não deu: %@' }],
    aside: { error: 'That did not work: the agent refused' },
  });
});
