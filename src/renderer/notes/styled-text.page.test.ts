/*
 * Runs each note text of a table through `styledText` and compares the resulting HTML string
 * exactly, so one extra blank or another nesting fails the case.
 */
import { expect, test } from 'vitest';
import { styledText } from './styled-text.ts';

/**
 * In the third pair the indented `mais` stays in its item as a new line, while `fora` at the
 * margin ends the list, so `dois` opens a second one.
 */
const texts: [written: string, styled: string][] = [
  [
    '## Decisões\num **forte** e *leve*\noutra linha',
    '<h2>Decisões</h2><p>um <strong>forte</strong> e <em>leve</em><br>outra linha</p>',
  ],
  ['- [ ] ligar à Inês\n- [x] ~~café~~', '<ul><li>☐ ligar à Inês</li><li>☑ <s>café</s></li></ul>'],
  ['- um\n  mais\nfora\n- dois', '<ul><li>um<br>mais</li></ul><p>fora</p><ul><li>dois</li></ul>'],
  ['1. um\n   - dentro\n2. dois', '<ol><li>um<ul><li>dentro</li></ul></li><li>dois</li></ol>'],
  ['```js\na < b\n  c\n```\n> dito', '<pre>a &lt; b\n  c</pre><blockquote><p>dito</p></blockquote>'],
  [
    '[site](https://a.example/x) e https://b.example',
    '<p><a href="https://a.example/x">site</a> e <a href="https://b.example">https://b.example</a></p>',
  ],
  ['[x](javascript:alert) <b>', '<p>[x](javascript:alert) &lt;b&gt;</p>'],
];

test.each(texts)('%j', (written, styled) => {
  expect(styledText(written)).toBe(styled);
});
