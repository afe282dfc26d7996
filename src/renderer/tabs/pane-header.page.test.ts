/*
 * Puts a PaneHeader into a real page with the app's stylesheet, since the widths and visibility
 * checked here come from layout. Both tests pass update() a spec and a width and then read the
 * buttons back from the DOM. The header is kept in a shared variable so that it can be removed
 * after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import '../styles/app.css';
import { PaneHeader, type PaneSpec } from './pane-header.ts';

const handlers = { more() {}, unsplit() {}, closePane() {}, menu() {}, dragStart() {}, voice() {} };
const drawing = '<svg width="16" height="16"></svg>';
const spec = (run = () => {}, more: Partial<PaneSpec> = {}): PaneSpec => ({
  title: 'API',
  icon: drawing,
  place: 'Este computador · ~/api',
  status: null,
  items: [
    { key: 'link', icon: drawing, title: 'Ligar', count: 2, run },
    { key: 'rename', icon: drawing, title: 'Renomear', run },
  ],
  split: false,
  voice: false,
  ...more,
});

let header: PaneHeader;
afterEach(() => header.el.remove());

/**
 * offsetParent is null for a button that is hidden itself or stands in a hidden parent, so both
 * ways of giving way count. The names come in DOM order.
 */
const shown = () =>
  [...header.el.querySelectorAll<HTMLElement>('.pane-button')]
    .filter((button) => button.offsetParent)
    .map((button) => button.dataset.test);

test('a pane that is laid out again keeps its buttons, and they do what they do now', () => {
  header = new PaneHeader('a', handlers);
  document.body.append(header.el);
  header.update(spec(), 600);
  const link = header.el.querySelector<HTMLElement>('[data-test=pane-link]')!;
  expect(link.textContent).toBe('2');
  const run = vi.fn();
  header.update(spec(run), 600);
  expect(link.isConnected).toBe(true);
  link.click();
  expect(run).toHaveBeenCalledWith(link);
});

// The bar draws rename before link, but link comes first in items, so rename is the first to go.
test('in a narrow part the buttons used least give way, at last all but the ones to close it', () => {
  header = new PaneHeader('a', handlers);
  document.body.append(header.el);
  const fixed = ['pane-more', 'pane-unsplit', 'pane-close'];
  header.update(spec(undefined, { split: true }), 600);
  expect(shown()).toEqual(['pane-rename', 'pane-link', ...fixed]);
  header.update(spec(undefined, { split: true }), 280);
  expect(shown()).toEqual(['pane-link', ...fixed]);
  header.update(spec(undefined, { split: true }), 200);
  expect(shown()).toEqual(['pane-more', 'pane-close']);
});
