import { expect, test } from 'vitest';
import type { ChatItem } from '../../shared/chat.ts';
import { told } from '../../shared/protocol.ts';
import { say } from '../../shared/said.ts';
import type { PageState } from './page-state.ts';
import { ShellCommands } from './shell-commands.ts';

test('why a command did not start goes to the window in a form that it can translate', async () => {
  const shown: ChatItem[] = [];
  const page: Pick<PageState, 'put' | 'unheard'> = { put: (item) => void shown.push(item), unheard: new Set() };
  const text = 'Este servidor não está mais na lista.';
  await new ShellCommands(page as PageState).run('ls', () => Promise.reject(told('missing', text)));
  expect(shown).toContainEqual(expect.objectContaining({ kind: 'notice', said: say(text) }));
  expect(shown.at(-1)).toMatchObject({ tool: { status: 'error', result: { exitCode: 1 } } });
});
