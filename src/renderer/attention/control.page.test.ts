import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../test/pages/window-stage.ts';
import type { AttentionItem } from '../../shared/attention.ts';
import type { App } from '../app.ts';

let engine: PageEngine;
let app: App;

beforeEach(async () => {
  engine = new PageEngine();
  engine.set(workspaceOf([terminal('a', { title: 'Menu' })]));
  engine.set(workspaceOf([terminal('b', { title: 'Deploy', group: 'g' })], { id: 'x', groups: { g: 'Site' } }));
  engine.answers['attention.list'] = () => ({ ok: { items: [alert('a', 'w')] } });
  engine.answers['attention.clear'] = () => ({ ok: {} });
  app = await openWindow(engine);
  engine.ready(['attention']);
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
  expect(app.attention.state.alert('a')).toBeNull();
  await vi.waitFor(() => expect(app.attention.state.alert('a')).not.toBeNull());
});

test('keys typed in a card ask for a clear at most once per second', () => {
  const board = app.canvas.boards.get('w')!;
  for (let key = 0; key < 20; key++) board.onTouch!('a');
  expect(clears()).toBe(1);
});

test('a card of a workspace that was never opened is named, and its workspace read once', async () => {
  engine.event('attention.changed', { items: [alert('b', 'x')] });
  engine.event('attention.changed', { items: [alert('b', 'x'), alert('a', 'w')] });
  app.attention.bell.toggle();
  await vi.waitFor(() => expect(document.querySelector('.now-row .what')!.textContent).toBe('Deploy'));
  expect(document.querySelector('.now-row .where')!.textContent).toContain('Site');
  expect(engine.of('workspace.open').filter(({ id }) => id === 'x')).toHaveLength(1);
  expect(app.canvas.boards.has('x')).toBe(false);
});
