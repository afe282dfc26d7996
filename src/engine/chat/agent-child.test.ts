/*
 * Uses `printf` as the agent, with a handler that throws on the first record.
 */
import { spawn } from 'node:child_process';
import { expect, test } from 'vitest';
import { AgentChild } from './agent-child.ts';

test('a record that fails does not cost those behind it', async () => {
  const heard: unknown[] = [];
  const record = ({ id }: { id?: unknown }): void => {
    heard.push(id);
    if (id === 1) throw new Error('the disk is full');
  };
  // The doubled backslash leaves `\n` for `printf` to turn into line ends.
  await new AgentChild(spawn('printf', ['{"id":1}\\n{"id":2}\\n']), { record, exited: () => {} }).ended;
  expect(heard).toEqual([1, 2]);
});
