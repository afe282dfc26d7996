/*
 * Checks how a terminal card switches between its terminal and its chat: which face is visible,
 * where the keyboard goes, and when either side attaches again. The tests run cards against a
 * bench that answers requests at once and notes their names in order. Those names are compared as
 * whole lists, so one attach too many fails a test just as a missing one does. Features, the
 * request log and the chat factory are shared state, set up anew before each test.
 */
import '../styles/chat.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bench, liveCard, makeCard } from '../../../test/pages/terminal-bench.ts';
import { setFeatures } from '../base/features.ts';
import { CHAT_ORIGIN } from '../chat/hub.ts';
import { ChatView } from '../chat/view.ts';
import { terminalsServerChanged } from './all-terminals.ts';
import type { TerminalCard } from './card.ts';
import { terminalHooks } from './channel.ts';
import { chatFace } from './face.ts';

const AGENT = { agent: 'claude' } as const;

let asked: string[];

const turn = (card: TerminalCard, chat: boolean): void =>
  card.update({ ...card.node, terminal: { ...card.node.terminal!, chat } });
/**
 * Without the option, checkVisibility would count an element with `visibility: hidden` as visible.
 * A missing element gives false, so a card without a chat can be passed in as it is.
 */
const isVisible = (el: Element | null | undefined) => el?.checkVisibility({ visibilityProperty: true }) === true;

beforeEach(() => {
  setFeatures(['chat']);
  asked = [];
  bench.request = (method) => {
    asked.push(method);
    return { ok: {} };
  };
  // Set for each test, since one of them deletes it to play a chat that has not loaded.
  chatFace.make = (node, workspace) => new ChatView(node, workspace);
});
afterEach(() => setFeatures([]));

test('a card turns to its chat and back to the same session', async () => {
  const card = await liveCard(AGENT);
  card.focusContent();
  turn(card, true);
  await vi.waitFor(() => expect(card.chat?.attached).toBe(true));
  expect([isVisible(card.chat?.el), isVisible(card.term.element)]).toEqual([true, false]);
  await vi.waitFor(() => expect(card.chat?.hasFocus).toBe(true)); // the keyboard goes with the face
  turn(card, false);
  expect([isVisible(card.chat?.el), isVisible(card.term.element)]).toEqual([false, true]);
  expect(card.hasFocus).toBe(true);
  turn(card, true);
  await vi.waitFor(() => expect(asked).toEqual(['chat.attach', 'chat.attach'])); // everything comes anew
  // Still the one attach from liveCard: the terminal went on behind the chat and was not started
  // again.
  expect(bench.attaches).toHaveLength(1);
});

test('a server that was lost behind the chat connects as soon as its terminal shows again', async () => {
  const card = await liveCard({ ...AGENT, target: { kind: 'host', alias: 'areia' } });
  turn(card, true);
  bench.end.tell({ t: 'exit', code: 255 });
  await vi.waitFor(() => expect(card.phase.kind).toBe('reconnecting'));
  await new Promise((resolve) => setTimeout(resolve, 1100)); // the first attempt would have come
  expect(bench.attaches).toHaveLength(1);
  // The phase is not 'ended', so the face calls the channel's resume, which ends the wait.
  turn(card, false);
  await vi.waitFor(() => expect(card.state).toBe('live'));
});

test('a chat whose server shows another key asks about it before it connects again', async () => {
  const card = makeCard({ ...AGENT, chat: true, target: { kind: 'host', alias: 'areia' } });
  card.setEngine(true);
  await vi.waitFor(() => expect(asked).toEqual(['chat.attach']));
  // One answer per retry: the no lets nothing through, the yes leads to the single chat.post. The
  // empty list at the end proves that both retries asked.
  const answers = [false, true];
  terminalHooks.pendingKey = () => ({ alias: 'areia', name: 'Areia', host: 'a', fingerprint: 'b', keyType: 'c' });
  terminalHooks.trustKey = async () => answers.shift()!;
  const source = card.chat!.frame.contentWindow;
  const retry = () =>
    dispatchEvent(new MessageEvent('message', { origin: CHAT_ORIGIN, source, data: { kestChat: { type: 'retry' } } }));
  retry();
  retry();
  await vi.waitFor(() => expect(asked).toEqual(['chat.attach', 'chat.post']));
  expect(answers).toEqual([]);
  delete terminalHooks.pendingKey;
});

test('a chat card attaches no terminal, and gets its chat, with the keyboard, as soon as that has loaded', async () => {
  const { make } = chatFace;
  delete chatFace.make;
  const card = makeCard({ ...AGENT, chat: true, target: { kind: 'host', alias: 'areia' } });
  card.setEngine(true);
  // There is no chat to focus yet, so the card's content takes the keyboard. It is handed on once
  // the chat is made.
  card.focusContent();
  expect(card.chat).toBeNull();
  chatFace.make = make!;
  card.face.apply();
  expect(card.chat?.hasFocus).toBe(true);
  await vi.waitFor(() => expect(card.chat?.attached).toBe(true));
  // Another server's change must not reach this card: only the one for 'areia' adds the second
  // attach.
  terminalsServerChanged('outro');
  terminalsServerChanged('areia'); // its agent may start now
  await vi.waitFor(() => expect(asked).toEqual(['chat.attach', 'chat.attach']));
  expect(bench.attaches).toEqual([]);
});

test('a chat that was released stays away until its workspace shows again', async () => {
  const card = makeCard({ ...AGENT, chat: true });
  card.setEngine(true);
  await vi.waitFor(() => expect(card.chat?.attached).toBe(true));
  card.chat!.holds = true; // such as a picture for the next message
  // Returns early because the chat holds something, so the only detach in the final list comes
  // from the second release.
  card.face.release();
  expect(card.chat).not.toBeNull();
  card.chat!.holds = false;
  card.face.release();
  // An update alone must not bring a released chat back; only restore() clears that state.
  card.update({ ...card.node, title: 'Outro' });
  expect(card.chat).toBeNull();
  card.face.restore();
  await vi.waitFor(() => expect(asked).toEqual(['chat.attach', 'chat.detach', 'chat.attach']));
});

test('an engine without the chat shows the terminal', async () => {
  setFeatures([]);
  const card = await liveCard({ ...AGENT, chat: true });
  expect([card.chat, isVisible(card.term.element)]).toEqual([null, true]);
});
