import assert from 'node:assert/strict';
import { test } from 'vitest';
import { currentLanguage, format, pt, setLanguage, t } from './i18n.ts';

const filled: [text: string, args: unknown[], result: string][] = [
  ['%@ de %@', [3, 7], '3 de 7'],
  ['%@ de %@', [3], '3 de %@'],
  ['%2$@ %@', ['a', 'b'], 'b a'],
  ['%1$@ %@ %@', ['a', 'b'], 'a a b'],
  ['%3$@', ['a'], '%3$@'],
  ['%lld%%', [42], '42%'],
  ['100%%', [], '100%%'],
  ['Leitura: a tela a 100%.', ['x'], 'Leitura: a tela a 100%.'],
  ['%.1f', [2.25], '2.3'],
  ['%.1f', ['x'], 'x'],
  ['“%@” copiado', ['$&'], '“$&” copiado'],
];

for (const [text, args, result] of filled) {
  test(`"${text}" with ${JSON.stringify(args)}`, () => assert.equal(format(text, args), result));
}

test('a text without translation shows as it was written, also one named like an inherited member', () => {
  setLanguage('en', { en: { ' e ': ' and ', '%lld itens': '%lld items' }, es: {} });
  assert.deepEqual(
    [t(' e '), t('%lld itens', 2), t('Sem %@', 'rede'), t('constructor'), pt('%lld itens', 2)],
    [' and ', '2 items', 'Sem rede', 'constructor', '2 itens'],
  );
  setLanguage('fr');
  assert.equal(currentLanguage(), 'pt-BR');
});

test('this computer is no name within a sentence', () => {
  const en = { 'Este computador': 'This computer', 'Novo terminal em %@': 'New terminal on %@', '%@ · %@': '%@ · %@' };
  setLanguage('en', { en, es: {} });
  const here = t('Este computador');
  assert.deepEqual(
    [t('Novo terminal em %@', here), t('Novo terminal em %@', 'API'), t('%@ · %@', 'api', here)],
    ['New terminal on this computer', 'New terminal on API', 'api · This computer'],
  );
  setLanguage('pt-BR');
});
