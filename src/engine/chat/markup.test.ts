/*
 * Compares the HTML made from short markdown sources with what the page should get, to the letter.
 */
import { expect, test } from 'vitest';
import { loadMarkup } from './markup.ts';

// HTML in the source comes out as text, and a `javascript:` link stays as it was typed. A picture
// from the web becomes a link, while one with its data inline stays a picture. Of `go x` only the
// first word names the language.
test.each([
  ['**forte** e `código`', '<p><strong>forte</strong> e <code>código</code></p>\n'],
  ['```go x\na < b\n```', '<pre data-lang="go"><code>a &lt; b</code></pre>\n'],
  ['```"><script>\nx\n```', '<pre><code>x</code></pre>\n'],
  ['    x = 1', '<pre><code>x = 1</code></pre>\n'],
  ['<style>body{}</style>', '<p>&lt;style&gt;body{}&lt;/style&gt;</p>\n'],
  ['a <img src=x onerror=1> b', '<p>a &lt;img src=x onerror=1&gt; b</p>\n'],
  ['[x](javascript:alert(1))', '<p>[x](javascript:alert(1))</p>\n'],
  ['![foto](https://exemplo.com/a.png)', '<p><a href="https://exemplo.com/a.png">foto</a></p>\n'],
  ['![foto](data:image/png;base64,AAAA)', '<p><img src="data:image/png;base64,AAAA" alt="foto"></p>\n'],
  [
    'leia README.md em https://exemplo.com',
    '<p>leia README.md em <a href="https://exemplo.com">https://exemplo.com</a></p>\n',
  ],
])('%j', async (source, html) => {
  expect((await loadMarkup())(source)).toBe(html);
});

test('a table brings no style of its own', async () => {
  // The second row asks for centred and right-aligned columns, which must leave no trace in the
  // cells.
  const html = (await loadMarkup())('| a | b |\n|:-:|--:|\n| 1 | 2 |');
  expect(html).toContain('<td>1</td>');
  expect(html).not.toContain('style');
});
