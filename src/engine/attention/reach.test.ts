/*
 * Drives `Reach` with a server that refuses until `isMended` turns true.
 */
import { assert, test, vi } from 'vitest';
import type { TerminalCard } from '../sessions/terminal-cards.ts';
import { told } from '../method.ts';
import { Reach } from './reach.ts';

test('a server that waited for its password is watched as soon as the person has saved it', async () => {
  const card = { terminal: { agent: 'claude', target: { kind: 'host', alias: 'areia' } } } as TerminalCard;
  let [isMended, isConnected] = [false, false];
  const reach = async (): Promise<void> => {
    if (!isMended) throw told('refused', 'Não achei a senha.');
    isConnected = true;
  };
  const watched = new Reach({ reach, isConnected: () => isConnected }, { all: () => [card] });
  // This try fails with `refused`, which deletes the wait; another code would block the next try
  // for 60 s.
  watched.keep();
  isMended = true;
  // Repeated, since `keep` does nothing until the failed try has settled.
  await vi.waitFor(() => {
    watched.keep();
    assert.isTrue(isConnected);
  });
});
