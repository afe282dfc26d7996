/*
 * Drives a real Notifier through `engineEvent` and watches a fake system that records each
 * notification in `shown`, with a flag that turns false on close. `send` passes an event in and
 * then lets pending promises finish, so that the expectations see a settled state. The recorded
 * list, the settings and the log are shared by the tests and set anew before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { DEFAULTS, merge } from '../shared/settings.ts';
import type { SystemNotice } from './desktop.ts';
import { localizedBody } from '../shared/alert-reasons.ts';
import { engineEvent } from './engine-events.ts';
import { Notifier } from './notifier.ts';
import { translator } from './translate.ts';

interface Shown extends SystemNotice {
  /**
   * Closing only turns this false; the entry stays in `shown`, so a test can still call its
   * `onClick`.
   */
  there: boolean;
}
let shown: Shown[];
let notifier: Notifier;
const log = vi.fn();
const settings = { value: DEFAULTS };
const keepAwake = { setWork: vi.fn(), setAttention: vi.fn() };
const t = translator(
  () => ({ en: { Terminou: 'Finished', '%@ de %@': '%2$@ of %1$@' }, es: {} }),
  () => 'en',
);

beforeEach(() => {
  shown = [];
  settings.value = DEFAULTS;
  log.mockClear();
  const show = async (notice: SystemNotice) => {
    const entry = { ...notice, there: true };
    shown.push(entry);
    return { close: () => void (entry.there = false) };
  };
  notifier = new Notifier({ show }, log);
});

const send = async (name: string, payload: unknown): Promise<void> => {
  engineEvent(name, payload, { notifier, keepAwake, settings, t, log });
  // The promise callbacks already queued run before setImmediate fires, so by then the notifier
  // holds the handle that closes the notification.
  await new Promise((done) => setImmediate(done));
};
const notify = (node: string | null, body: string) =>
  send('effect', { kind: 'notify', title: 'T', body, node, workspace: node && 'w' });
const there = (): string[] => shown.filter((notice) => notice.there).map((notice) => notice.body);

test('a card has one notification, which goes when the card no longer waits', async () => {
  for (const [node, body] of [
    ['a', '1'],
    ['a', '2'],
    ['b', '3'],
    [null, '4'],
    [null, '5'],
  ] as const)
    await notify(node, body);
  // '2' took the place of '1' under the key of card a. The two without a card get a key each, so
  // both stay.
  expect(there()).toEqual(['2', '3', '4', '5']);
  // Only b still waits, so '2' of card a goes; '4' and '5' belong to no card and are left alone.
  await send('attention.changed', { items: [{ kind: 'asking', node: 'b', workspace: 'w' }] });
  expect(there()).toEqual(['3', '4', '5']);
});

test('notifications that come faster than the system shows them do not pile up', async () => {
  // Not awaited, so '2' comes while '1' is still being shown and has no close handle. '1' is only
  // marked closed then, and really closed once its handle arrives.
  void notify('a', '1');
  await notify('a', '2');
  expect(there()).toEqual(['2']);
});

test('the first click leads to the card', async () => {
  const clicked = vi.fn();
  notifier.onClick = clicked;
  await notify('a', '1');
  expect(notifier.click(-1)).toBe(true);
  // The same notification is clicked a second time; its entry is already marked as clicked, so
  // `onClick` does not run again.
  shown[0]!.onClick();
  expect(clicked).toHaveBeenCalledExactlyOnceWith({ node: 'a', workspace: 'w' });
  expect(there()).toEqual([]);
});

test('nothing is shown where the person does not want it, and a malformed event is only logged', async () => {
  settings.value = merge(DEFAULTS, { alerts: { notify: false } });
  await notify('a', '1');
  await send('effect', { kind: 7 });
  expect(shown).toEqual([]);
  // The unwanted notice leaves no line in the log; the single call comes from the event with kind
  // 7.
  expect(log).toHaveBeenCalledExactlyOnceWith('[motor] effect inválido:', expect.any(Error));
});

// A text counts as known when it stands alone or before a colon, and what follows the colon stays
// as it is. The small catalogue has no entry for 'Perguntou'.
test('only the known beginning of a text is translated', () => {
  const bodies = ['Terminou', 'Terminou: Terminou', 'Terminou agora', 'Perguntou: x'];
  expect(bodies.map((body) => localizedBody(body, t))).toEqual([
    'Finished',
    'Finished: Terminou',
    'Terminou agora',
    'Perguntou: x',
  ]);
  // The numbers in '%2$@ of %1$@' choose the argument, so a translation may change the order: 1
  // and 2 give '2 of 1'.
  expect(t('%@ de %@', 1, 2)).toBe('2 of 1');
});
