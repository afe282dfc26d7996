/*
 * Checks alerts, the bell's panel and the icon's number in a whole window, against a page engine
 * whose answers a test may replace. Before each test two workspaces are set, w with card a and x
 * with card b, and one asking alert for a is awaited. A test then pushes events or acts on the
 * page, and reads the outcome from the attention state, the document or the requests the engine
 * received.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../test/pages/window-stage.ts';
import { pageOrigin } from '../../shared/addresses.ts';
import type { AttentionItem } from '../../shared/attention.ts';
import { merge } from '../../shared/settings.ts';
import type { App } from '../app.ts';
import { Sheet } from '../ui/sheet.ts';

let engine: PageEngine;
let app: App;

beforeEach(async () => {
  engine = new PageEngine();
  engine.set(workspaceOf([terminal('a', { title: 'Menu' })]));
  engine.set(workspaceOf([terminal('b', { title: 'Deploy', group: 'g' })], { id: 'x', groups: { g: 'Site' } }));
  // This list holds the alert of a at every call, so a reload after a refused clear brings it
  // back.
  engine.answers['attention.list'] = () => ({ ok: { items: [alert('a', 'w')] } });
  engine.answers['attention.clear'] = () => ({ ok: {} });
  app = await openWindow(engine);
  engine.ready(['attention']);
  // The list arrives asynchronously. Without this wait a test could touch the card before its
  // alert exists, and the clear would count as a blind one.
  await vi.waitFor(() => expect(app.attention.state.alert('a')).not.toBeNull());
});
afterEach(() => document.body.replaceChildren());

const alert = (node: string, workspace: string): AttentionItem => ({
  ...{ node, workspace, kind: 'asking', reason: 'Perguntou', text: 'Qual?', since: '2026-01-01T10:00:00Z' },
});
const clears = () => engine.of('attention.clear').length;

test('an alert goes before the engine answers, and comes back when the engine refuses', async () => {
  engine.answers['attention.clear'] = () => ({ err: { code: 'failed', msg: 'não' } });
  const board = app.canvas.boards.get('w')!;
  board.onTouch!('a');
  // Checked before anything is awaited: the alert is dropped locally in the same call that sends
  // the request.
  expect(app.attention.state.alert('a')).toBeNull();
  await vi.waitFor(() => expect(app.attention.state.alert('a')).not.toBeNull());
});

test('keys typed in a card ask for a clear at most once per second', () => {
  const board = app.canvas.boards.get('w')!;
  // The first touch finds the alert and sends a clear. The other 19 find none and fall within the
  // 1000 ms after it, so they send nothing.
  for (let key = 0; key < 20; key++) board.onTouch!('a');
  expect(clears()).toBe(1);
});

test('a card of a workspace that was never opened is named, and its workspace read once', async () => {
  engine.event('attention.changed', { items: [alert('b', 'x')] });
  // Both events ask the directory for x, but a read under way, or a copy that already holds b,
  // stops a second request. The two alerts have equal times and the sort is stable, so b, listed
  // first, gets the first row.
  engine.event('attention.changed', { items: [alert('b', 'x'), alert('a', 'w')] });
  app.attention.bell.toggle();
  await vi.waitFor(() => expect(document.querySelector('.now-row .what')!.textContent).toBe('Deploy'));
  expect(document.querySelector('.now-row .where')!.textContent).toContain('Site');
  expect(engine.of('workspace.open').filter(({ id }) => id === 'x')).toHaveLength(1);
  expect(app.canvas.boards.has('x')).toBe(false);
});

test('the number on the icon comes and goes with its setting, without the engine telling it again', () => {
  const { current } = app.preferences;
  const shown = (badge: boolean) => app.preferences.apply(merge(current, { alerts: { badge } }));
  // The control keeps the 3, so switching the setting off shows 0 and switching it on shows 3
  // again with no further event.
  engine.event('effect', { kind: 'badge', count: 3 });
  shown(false);
  shown(true);
  expect(app.attention.effects.stats.badges).toEqual([3, 0, 3]);
});

test('a press in the page of a card, and going to one, leaves the panel of the bell', async () => {
  app.attention.bell.toggle();
  const touch = { origin: pageOrigin('chat'), source: window, data: { kestTouch: 1 } };
  dispatchEvent(new MessageEvent('message', touch));
  expect(app.attention.bell.isOpen).toBe(false);
  app.attention.bell.toggle();
  app.goTo('w', 'a');
  expect(app.attention.bell.isOpen).toBe(false);
  await vi.waitFor(() => expect(app.attention.state.alert('a')).toBeNull());
});

test('agents that go on with something else take neither a click nor the keyboard from the panel', () => {
  const work = (kind: string) =>
    engine.event('work.changed', { cards: ['b'], groups: [], workspaces: ['x'], status: { b: { kind } } });
  const row = () => document.querySelector<HTMLElement>('.attn-panel [data-node=a]')!;
  work('turn');
  app.attention.bell.toggle();
  row().focus();
  work('background');
  // The row is looked up anew here, so this holds whether the redraw kept the element or replaced
  // it and moved the focus.
  expect(document.activeElement).toBe(row());

  // The element itself is held this time: a click needs the pressed button to be still in the
  // document, so a redraw between press and release must not replace it.
  const pressed = row();
  pressed.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  work('turn');
  expect(pressed.isConnected).toBe(true);
  pressed.click();
  expect(app.attention.bell.isOpen).toBe(false);
});

test('no panel opens behind a sheet, where it would take the keyboard', () => {
  const sheet = new Sheet({ icon: '', title: 'Novo terminal' }).open();
  for (const kind of ['overview', 'palette'] as const) app.keys.run({ kind });
  expect(app.attention.bell.isOpen).toBe(false);
  expect(document.querySelector('.palette:not([hidden])')).toBeNull();
  sheet.close();
  // With the sheet gone the same command works as a toggle: the first run opens the panel, the
  // second closes it.
  for (const isOpen of [true, false]) {
    app.keys.run({ kind: 'overview' });
    expect(app.attention.bell.isOpen).toBe(isOpen);
  }
});

test('while the sidebar is hidden, the panel of the workspaces leads to the card that waits', async () => {
  app.sidebar.toggle();
  document.querySelector<HTMLElement>('.picker-capsule')!.click();
  // The label and its count run together in textContent, so the 1 at the end stands for the single
  // waiting alert.
  const row = [...document.querySelectorAll<HTMLElement>('.workspace-list .panel-row')].find((one) =>
    one.textContent!.startsWith('Precisam de você1'),
  )!;
  row.click();
  await vi.waitFor(() => expect([...app.canvas.current!.chosen.selection]).toEqual(['a']));
});
