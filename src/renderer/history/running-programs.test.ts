/*
 * Checks how `runningPrograms` treats late answers and which commands it counts, with a local
 * terminal in an editor, one still at tmux, and one on a server.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { terminal } from '../../../test/cards.ts';
import type { Target } from '../../shared/target.ts';
import type { HistoryHost } from './host.ts';
import { runningPrograms } from './running-programs.ts';

test('a busy computer is waited for, a slow server is not; a shell that has not begun is no program', async () => {
  const onServer = { target: { kind: 'host', alias: 'prod' }, agent: 'shell', chat: false, color: null } as const;
  const nodes = [terminal('here'), terminal('new'), terminal('there', { terminal: onServer })];
  const sessions = [
    { name: 's', path: '/', command: 'vim', cards: [{ workspace: 'w', node: 'here' }] },
    { name: 't', path: '/', command: 'tmux', cards: [{ workspace: 'w', node: 'new' }] },
  ];
  const request = async (_: string, { target }: { target: Target }) => {
    // The local answer takes 1000 ms, longer than the 800 ms a server gets, and still counts; the
    // server's stays pending, so the race ends with an empty list.
    await (target.kind === 'local' ? pause(1000) : new Promise(() => {}));
    return { ok: { target, tmux: true, sessions } };
  };
  const host = { api: { request }, online: () => true } as unknown as HistoryHost;
  expect([...(await runningPrograms(host, nodes))]).toEqual(['here']);
});
