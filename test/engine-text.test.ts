/*
 * Sends each failure over a real socket, from a FakeEngine to an EngineClient, and compares the
 * sentence that failureText makes of it in English. Each row of the table supplies the answer to
 * one method, `ask`: a returned error travels as an error reply, SILENT lets the client's time run
 * out, and dropping the connection stands for an engine that stopped. Engine and client are made
 * anew for each test, because a row may destroy the connection.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import strings from '../gen/strings.json';
import { MissingTool } from '../src/engine/cloud/tools.ts';
import { folderProblem, hostProblem } from '../src/engine/files/problems.ts';
import { loginFailure, missingSecret } from '../src/engine/machines/failures.ts';
import { checkedServer } from '../src/engine/machines/server-check.ts';
import { EngineClient } from '../src/main/engine-client.ts';
import { failureText } from '../src/shared/failure-text.ts';
import { format } from '../src/shared/format.ts';
import type { Server } from '../src/shared/machine-records.ts';
import { reasonOf, told } from '../src/shared/protocol.ts';
import { FakeEngine, SILENT } from './fake-engine.ts';

// What went wrong, as a person reads it in an English window, after it has come the whole way from the engine.

const english: Readonly<Record<string, string>> = strings.en;
/**
 * The strings are looked up by their Portuguese text. One without a translation is used as it is.
 */
const t = (text: string, ...args: readonly unknown[]) => format(english[text] ?? text, args);

let engine: FakeEngine;
let client: EngineClient;

beforeEach(async () => {
  engine = await new FakeEngine().listen();
  client = await EngineClient.connect({
    socketPath: engine.socketPath,
    token: engine.token,
    version: '1',
    variant: 'standard',
  });
});
afterEach(() => {
  client.close();
  return engine.close();
});

const server: Server = {
  ...{ id: 'A', alias: 'areia', name: 'Areia', group: null, host: 'a.example', port: 22, user: 'ana' },
  ...{ auth: 'password', keyPath: null, keyInVault: false, hasSecret: false, jumpServerID: null },
  ...{ environment: [], forwardAgent: false, production: false, trusted: false },
};
const ssh = (printed: string) => () => loginFailure(server, printed);
/**
 * The fake engine sends an error only when it is returned, and does not catch one that is thrown,
 * so this turns the one into the other.
 */
const refusal = (run: () => unknown) => () => {
  try {
    return run();
  } catch (error) {
    return error;
  }
};

/**
 * The answers are functions, so each failure is made only when the engine is asked. In the last
 * row one failure's reason fills the `%@` of another, and the folder's own name holds a `%@` that
 * must come out unchanged.
 */
const failures: [what: string, answer: () => unknown, text: string][] = [
  [
    'the engine stops',
    () => engine.drop(),
    "Kestrun's engine has stopped. It restarts on its own: try again in a moment.",
  ],
  [
    'the engine does not answer',
    () => SILENT,
    "Kestrun's engine did not answer in time. Check whether it is already done before you try again.",
  ],
  [
    'a server is lost',
    ssh('Connection reset by peer'),
    '“Areia” could not be reached. Check the network, and that the machine is on.',
  ],
  [
    'a server takes no connection',
    ssh('Connection refused'),
    'a.example refused the connection on port 22. Check the port, and that the SSH server is running.',
  ],
  ['ssh says something new', ssh('Bad owner: ~/.ssh/config'), 'Could not connect to “Areia”: Bad owner: ~/.ssh/config'],
  [
    'ssh is missing',
    ssh('spawn ssh ENOENT'),
    'The ssh program is not installed on this computer. Install OpenSSH and connect again.',
  ],
  ['another program is missing', () => new MissingTool('gcloud'), 'gcloud is not installed on this computer.'],
  [
    'a password is missing',
    () => missingSecret(server, 'password'),
    "The password for “Areia” is not in this computer's vault. Edit the server to store it again.",
  ],
  [
    'a server is refused',
    refusal(() => checkedServer({ ...server, port: 0 }, [])),
    'the port must be between 1 and 65535.',
  ],
  [
    'a change is refused',
    () => told('refused', 'Os cartões mudaram desde então.'),
    'The cards have changed since then.',
  ],
  ['a file is in the way', () => hostProblem('mv: File exists', '/a'), 'There is already an item with that name.'],
  [
    'one failure explains another',
    () => told('failed', 'A pasta não foi para a lixeira: %@', reasonOf(folderProblem('ENOENT', '~/100%@'))),
    'The folder did not go to the Trash: The folder ~/100%@ no longer exists.',
  ],
];

test.each(failures)('%s', async (_what, answer, text) => {
  engine.answers.ask = answer;
  // Only the silent row waits out these 500 ms.
  const reply = await client.result('ask', {}, 500);
  // A reply without an error makes the left side `false`, which equals no text, so the test fails.
  expect('err' in reply && failureText(reply.err, t)).toBe(text);
});
