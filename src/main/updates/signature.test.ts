import assert from 'node:assert/strict';
import { generateKeyPairSync, sign } from 'node:crypto';
import { test } from 'vitest';
import { SIGNATURE_MARK, signedMessage, verifyUpdateText } from './signature.ts';

const { publicKey, privateKey } = generateKeyPairSync('ed25519');
const raw = Buffer.from(publicKey.export({ format: 'jwk' }).x!, 'base64url');
const keys = [{ id: '5e1f0a01', publicKey: raw.toString('base64') }];

const NAME = 'latest-linux.yml';
const BODY = 'version: 1.2.3\r\nfiles: []\n';
const signature = sign(null, signedMessage(NAME, BODY), privateKey).toString('base64');
const line = (id = '5e1f0a01', text = signature) => `${SIGNATURE_MARK}ed25519 ${id} ${text}`;
const good = BODY + line();
const verify = (text: unknown, name = NAME) => {
  const answer = verifyUpdateText(text, name, keys);
  return 'body' in answer ? answer.body : answer.reason;
};

const cases: [what: string, text: unknown, answer: string, name?: string][] = [
  ['as it was signed', good, BODY],
  ['with lines after it', `${good}\n\n\n`, BODY],
  ['with the line ends of another system', `${good}\r\n`, BODY],
  ['with a blank after it', `${good}\n \n`, `${NAME} sem a assinatura do Kestrun`],
  ['with one letter changed', good.replace('1.2.3', '1.2.4'), `a assinatura de ${NAME} não confere`],
  ['that was signed for another system', good, 'a assinatura de latest.yml não confere', 'latest.yml'],
  ['signed by somebody else', BODY + line('00000000'), `${NAME} assinado por uma chave desconhecida (00000000)`],
  ['with its key in capitals', BODY + line('5E1F0A01'), `${NAME} sem a assinatura do Kestrun`],
  ['with half a signature', BODY + line(undefined, 'AAAA'), `${NAME} sem a assinatura do Kestrun`],
  ['with something behind the signature', `${good} x`, `${NAME} sem a assinatura do Kestrun`],
  ['that is empty', '', `${NAME} veio vazio`],
  ['that never came', undefined, `${NAME} veio vazio`],
];
for (const [what, text, answer, name] of cases) {
  test(`a channel file ${what}`, () => assert.equal(verify(text, name), answer));
}

test('a key that is none is told, not thrown', () => {
  const answer = verifyUpdateText(good, NAME, [{ id: '5e1f0a01', publicKey: 'AAAA' }]);
  assert.deepEqual(answer, {
    reason: `não deu para conferir a assinatura de ${NAME}: a chave pública Ed25519 tem 32 bytes`,
  });
});
