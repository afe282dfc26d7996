/*
 * Checks which badges a terminal node gets and in what order, then how a list of them is drawn
 * into a real element. The account comes in through the shared hook, which is why it is put back
 * after each test.
 */
import { afterEach, expect, test } from 'vitest';
import type { Node } from '../../shared/workspace.ts';
import { accountBadgeHook, renderBadges, terminalBadges } from './badges.ts';

/**
 * The detail is a single space, which must count as blank and give no tooltip.
 */
const account = { text: 'Trabalho', icon: 'account', color: 'teal', detail: ' ' };
const role = { name: 'Revisor', color: 'ultraviolet', instructions: 'Revise' };
const frame = { x: 0, y: 0, w: 1, h: 1 };
const terminal = { target: { kind: 'local' }, agent: 'claude', chat: false, color: null, maestro: true, role } as const;
const node: Node = { id: 'a', kind: 'terminal', frame, z: 0, title: '', group: null, terminal, pinned: true };

afterEach(() => {
  accountBadgeHook.badge = () => null;
});

test('badges come in their order, and a pin counts only in a group', () => {
  accountBadgeHook.badge = () => account;
  const texts = (group: string | null) => terminalBadges({ ...node, group }).map(({ text }) => text);
  // The node is pinned in both cases; without a group the pin is left out.
  expect(texts(null)).toEqual(['Maestro', 'Revisor', 'Trabalho']);
  expect(texts('g')).toEqual(['Fixado', 'Maestro', 'Revisor', 'Trabalho']);
});

test('a pill shows text as text, an unknown colour as gray and no blank tooltip', () => {
  const container = document.createElement('span');
  renderBadges(container, [{ ...account, text: '<b>x</b>', color: 'unknown' }]);
  const pill = container.firstElementChild as HTMLElement;
  expect(pill.textContent).toBe('<b>x</b>');
  expect(pill.style.getPropertyValue('--badge')).toBe('#B4B7CC');
  expect(pill.hasAttribute('title')).toBe(false);
  // Drawing an empty list into the same container removes the old pill and hides the container.
  renderBadges(container, []);
  expect(container.hidden).toBe(true);
});
