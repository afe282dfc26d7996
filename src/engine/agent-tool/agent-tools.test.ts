/*
 * Sends 32 MiB without a line end to the socket for servers, which takes 16 MiB, and passes once
 * the connection closes.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AgentTools } from './agent-tools.ts';

test('a command from a server that never ends is cut off', async () => {
  const folder = mkdtempSync('/tmp/kest-tools-');
  const tools = new AgentTools(folder, { kest: async () => true }, () => expect.unreachable());
  expect(tools.works).toBe(true);
  // Being cut off may surface as an error, which would throw without a listener.
  const client = connect(join(folder, 'afar.sock')).on('error', () => {});
  client.write(Buffer.alloc(32 * 1024 * 1024, 'a'));
  await new Promise((resolve) => client.once('close', resolve));
  rmSync(folder, { recursive: true });
});
