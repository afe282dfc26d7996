/*
 * Runs the real `sessionsHost` and `Reopening` against a made-up host, to check that keys pressed
 * before a card appears reach that card and not the field that had the focus.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import type { SessionEntry } from '../../shared/history.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { Reopening } from './reopening.ts';
import { sessionsHost } from './sessions-host.ts';

// The two states take different ways through `resume`: archived sends `history.reopen`, outside
// opens the workspace and sends `history.resume`.
test.each(['archived', 'outside'])('what is typed for a conversation that is %s waits for its card', async (status) => {
  const inUse = document.createElement('textarea');
  document.body.append(inUse);
  inUse.focus();
  let answer!: (reply: EngineReply) => void;
  // The answer is held back until the test gives it, so the typing falls into the wait.
  const request = vi.fn(() => new Promise<EngineReply>((resolve) => (answer = resolve)));
  const goOnTyping = vi.fn();
  // The node is in view from the start, so `whenShown` finds it at its first look.
  const board = { store: { view: { nodes: [{ id: 'c' }] } }, cards: new Map([['c', { goOnTyping }]]) };
  const open = () => Promise.resolve(board);
  const more = { focus: vi.fn(), current: () => 'w', chatAvailable: () => true, freeFrame: () => null };
  const host = { parent: document.body, api: { request }, open, ...more } as never;

  const sessions = sessionsHost(host, new Reopening(host, vi.fn()), null as never, vi.fn());
  const entry = { status, workspace: 'w', node: 'c', conversation: 'x', title: 'Loja' };
  sessions.resume(entry as unknown as SessionEntry, 'w', true);
  await userEvent.keyboard('siga');
  await vi.waitFor(() => expect(request).toHaveBeenCalled());
  answer({ ok: { workspace: 'w', nodes: ['c'] } });
  await vi.waitFor(() => expect(goOnTyping).toHaveBeenCalledWith('siga'));
  expect(inUse.value).toBe('');
  inUse.remove();
});
