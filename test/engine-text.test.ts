import { expect, test } from 'vitest';
import strings from '../gen/strings.json';
import { HostKeyQuestion, loginFailure, missingSecret } from '../src/engine/machines/failures.ts';
import { checkedServer } from '../src/engine/machines/server-check.ts';
import { SENTENCES, sentenceText } from '../src/shared/engine-sentences.ts';
import { format } from '../src/shared/format.ts';
import type { Server } from '../src/shared/machine-records.ts';

// What the engine says in Portuguese, as a person reads it who has chosen another language.

const english: Readonly<Record<string, string>> = strings.en;
const engineText = (message: string) => sentenceText(message, (text, ...args) => format(english[text] ?? text, args));

const server: Server = {
  ...{ id: 'A', alias: 'areia', name: 'Areia', group: null, host: 'a.example', port: 22, user: 'ana' },
  ...{ auth: 'password', keyPath: null, keyInVault: false, hasSecret: false, jumpServerID: null },
  ...{ environment: [], forwardAgent: false, production: false, trusted: false },
};
const hostKey = { alias: 'areia', name: 'Areia', host: 'a.example', fingerprint: 'SHA256:x', keyType: 'ED25519' };

const printed: [ssh: string, told: string][] = [
  ['Connection refused', 'a.example refused the connection on port 22.'],
  ['Could not resolve hostname', 'The address a.example was not found.'],
  ['Permission denied', '“Areia” did not accept the password of ana.'],
  ['Connection timed out', '“Areia” did not answer in time.'],
  ['No route to host', '“Areia” could not be reached.'],
  ['Bad owner: ~/.ssh/config', 'Could not connect to “Areia”: Bad owner: ~/.ssh/config'],
  ['', 'Could not connect to “Areia”.'],
];

test.each(printed)('after ssh printed “%s”', (ssh, told) => {
  expect(engineText(loginFailure(server, ssh).message)).toBe(told);
});

test('every other reason why a server does not connect or is not stored is told in that language too', () => {
  const wrong = [{ host: 'a b' }, { port: 0 }, { user: '-x' }, { keyPath: '\n' }, { environment: ['x'] }];
  const refusals = wrong.map((change) => () => checkedServer({ ...server, ...change }, []));
  const messages = [
    ...(['password', 'privateKey', 'passphrase'] as const).map((kind) => missingSecret(server, kind).message),
    ...(['key', 'system'] as const).map((auth) => loginFailure({ ...server, auth }, 'Permission denied').message),
    new HostKeyQuestion(hostKey).message,
    new HostKeyQuestion({ ...hostKey, known: 'SHA256:y' }).message,
    ...refusals.map((refused) => {
      try {
        return String(refused());
      } catch (error) {
        return (error as Error).message;
      }
    }),
  ];
  expect(messages.filter((message) => engineText(message) === message)).toEqual([]);
  expect(SENTENCES.filter((sentence) => !Object.hasOwn(english, sentence))).toEqual([]);
  expect(engineText('ssh: something new')).toBe('ssh: something new');
});
