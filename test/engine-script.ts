// The smallest program that a link can start and connect to, as an executable file named like the engine.
import { chmodSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PROOF_LABEL } from '../src/shared/protocol.ts';

/**
 * A file named `mode` beside the socket chooses how a start goes: digits such as `75` end it at
 * once with that exit code, `deaf` makes it ignore SIGTERM, and `busy` loops forever once it
 * listens, so it can be connected to but never answers. Every start first adds its pid as a line
 * to `starts`, even one that ends at once. In a frame the length counts the type byte too, so the
 * JSON begins at `at + 5` and the next frame at `at + 4 + length`. Backslashes are doubled because
 * this is a template string.
 */
const source = `#!/usr/bin/env node
const { createHmac } = require('node:crypto');
const { appendFileSync, existsSync, readFileSync, rmSync, writeFileSync } = require('node:fs');
const { createServer } = require('node:net');
const { dirname, join } = require('node:path');
const socketPath = process.env.KEST_ENGINE_SOCKET;
const folder = dirname(socketPath);
appendFileSync(join(folder, 'starts'), process.pid + '\\n');
const mode = existsSync(join(folder, 'mode')) ? readFileSync(join(folder, 'mode'), 'utf8') : '';
if (/^\\d+$/.test(mode)) process.exit(Number(mode));
if (mode === 'deaf') process.on('SIGTERM', () => {});
writeFileSync(join(folder, 'engine.token'), 'secret');
writeFileSync(join(folder, 'engine.pid'), process.pid + ' old-build\\n');
rmSync(socketPath, { force: true });
const answers = {
  'hello.prove': ({ nonce }) => ({ proof: createHmac('sha256', 'secret').update('${PROOF_LABEL}' + nonce).digest('hex') }),
  hello: () => ({ protocol: 1, engine: process.env.KEST_APP_VERSION, features: [process.env.KEST_ENVIRONMENT ?? 'standard'] }),
};
createServer((socket) => {
  socket.on('error', () => {});
  socket.on('data', (bytes) => {
    for (let at = 0; at < bytes.length; ) {
      const length = bytes.readUInt32BE(at);
      const { id, m, p } = JSON.parse(bytes.toString('utf8', at + 5, at + 4 + length));
      const text = Buffer.from('\\0' + JSON.stringify({ t: 'res', id, ok: answers[m]?.(p) ?? {} }));
      const head = Buffer.alloc(4);
      head.writeUInt32BE(text.length);
      socket.write(Buffer.concat([head, text]));
      at += 4 + length;
    }
  });
}).listen(socketPath, () => {
  while (mode === 'busy');
});
`;

export function writeEngineScript(folder: string): string {
  const file = join(folder, 'kest-engine');
  writeFileSync(file, source);
  // Without the executable bit the file could not be started by its path through its first line.
  chmodSync(file, 0o755);
  return file;
}
