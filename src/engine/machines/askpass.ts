// ssh asks for passwords by starting a program that gets the question as its argument and prints the answer. Ours fetches
// it from this process over a socket that only the person's account can reach, and that lasts as long as one log-in.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { report } from '../../shared/report.ts';

// Servers word questions too: without the two dashes one could become an option of the interpreter.
const PROGRAM = `#!/bin/sh
exec "$KEST_ASKPASS_NODE" -e '
const socket = require("node:net").connect(process.env.KEST_ASKPASS_SOCKET);
process.exitCode = 1;
socket.on("data", (answer) => {
  process.exitCode = 0;
  process.stdout.write(answer);
});
socket.on("error", () => {});
socket.end(process.argv[1]);
' -- "$1"
`;

const PROGRAM_NAME = 'askpass';

/** Puts the program in place. Temporary folders, where the socket is, may not allow programs. */
export function installAskpass(folder: string): void {
  writeFileSync(join(folder, PROGRAM_NAME), PROGRAM, { mode: 0o700 });
}

export interface Askpass {
  /** What ssh must find in its environment. */
  readonly env: Readonly<Record<string, string>>;
  close(): void;
}

/** `answer` gets each question; null answers nothing, and ssh gives up. */
export async function openAskpass(folder: string, answer: (question: string) => string | null): Promise<Askpass> {
  const place = mkdtempSync(join(tmpdir(), 'kestrun-'));
  const socket = join(place, 'ask');
  const server = createServer({ allowHalfOpen: true }, (connection) => {
    let question = '';
    connection.setEncoding('utf8');
    connection.on('data', (text) => (question += text));
    connection.on('end', () => {
      const text = answer(question);
      connection.end(text === null ? '' : `${text}\n`);
    });
    connection.on('error', report);
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(socket, () => resolve());
  });
  return {
    env: {
      SSH_ASKPASS: join(folder, PROGRAM_NAME),
      SSH_ASKPASS_REQUIRE: 'force',
      DISPLAY: process.env.DISPLAY || ':0', // older versions of ssh ask no program without one
      KEST_ASKPASS_NODE: process.execPath,
      KEST_ASKPASS_SOCKET: socket,
    },
    close: () => {
      server.close();
      rmSync(place, { recursive: true, force: true });
    },
  };
}
