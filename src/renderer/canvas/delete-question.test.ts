/*
 * Runs a table of card selections through deleteQuestion, checking the title exactly and the
 * message by pattern. The cards are bare objects with just the fields the question reads, cast to
 * Node on the way in. The expected texts are the Portuguese strings that the code passes to t, so
 * the table relies on t giving them back in that language with the placeholders filled.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Node } from '../../shared/workspace.ts';
import { deleteQuestion } from './delete-question.ts';

const own = { kind: 'note', title: 'Ideias', note: {} };
const fromOutside = { ...own, note: { outside: true } };
const portal = { kind: 'browser', title: 'Loja' };
/**
 * A portal with a profile adds nothing to the message, so alone it must give an empty one.
 */
const signedIn = { ...portal, browser: { profile: 'work' } };
const text = { kind: 'text', title: 'Solto' };

const cases: [cards: object[], title: string, message: RegExp][] = [
  [[own], 'Excluir "Ideias"?', /^O arquivo da nota vai para a Lixeira\.$/],
  [[fromOutside], 'Excluir "Ideias"?', /^O arquivo da nota fica onde está/],
  [[own, own], 'Excluir 2 notas?', /^Os arquivos das notas vão/],
  [[own, fromOutside], 'Excluir 2 notas?', /^As notas criadas no Kestrun vão .* ficam onde estão\.$/],
  [[own, portal], 'Excluir 2 itens?', /Lixeira\. Os cookies e dados de sites do portal são apagados\.$/],
  [[signedIn], 'Excluir "Loja"?', /^$/],
  [[text, signedIn, portal], 'Excluir 3 itens?', /^Os cookies e dados de sites do portal são apagados\.$/],
  [[text, portal, portal], 'Excluir 3 itens?', /^Os cookies e dados de sites dos portais são apagados\.$/],
];

for (const [cards, title, message] of cases) {
  test(`deleting ${cards.length}: ${title} ${message.source}`, () => {
    const question = deleteQuestion(cards as Node[]);
    assert.equal(question.title, title);
    assert.match(question.message, message);
  });
}
