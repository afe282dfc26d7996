/*
 * Opens real emulators in the page with the documents from the styles module and checks the
 * computed colour of red text. It covers sharing a sheet, leaving it for another theme, and the
 * sheet outliving one of its users.
 */
import { Terminal } from '@xterm/xterm';
import { expect, test } from 'vitest';
import { makeScrollBarWith } from './private.ts';
import { emulatorDocument, scrollBarDocument } from './styles.ts';

async function open(red: string): Promise<Terminal> {
  const host = document.body.appendChild(document.createElement('div'));
  const term = new Terminal({ documentOverride: emulatorDocument, theme: { red } });
  makeScrollBarWith(term, scrollBarDocument);
  term.open(host);
  // The callback comes once the text is parsed, which may be before it is drawn, so colours are
  // polled afterwards.
  await new Promise<void>((done) => term.write('\x1b[31mvermelho', done));
  return term;
}

/**
 * Null until the red text is drawn, which lets a poll try again.
 */
const colorOf = (term: Terminal) => {
  const text = term.element!.querySelector('.xterm-fg-1');
  return text && getComputedStyle(text).color;
};

test('terminals that look the same share one sheet, and each keeps its own colours', async () => {
  const [one, other] = [await open('#ff0000'), await open('#ff0000')];
  await expect.poll(() => colorOf(other)).toBe('rgb(255, 0, 0)');
  const added: Node[] = [];
  const watch = new MutationObserver((changes) => added.push(...changes.flatMap((one) => [...one.addedNodes])));
  watch.observe(document, { childList: true, subtree: true });
  const same = await open('#ff0000');
  watch.disconnect();
  const tags = added.map(({ nodeName }) => nodeName);
  // Shows that the observer saw the terminal being added; otherwise the next check would prove
  // nothing.
  expect(tags).toContain('DIV');
  expect(tags).not.toContain('STYLE'); // also for one that goes at once, the browser looks at every element of the page

  one.options.theme = { red: '#00ff00' };
  await expect
    .poll(() => [one, other, same].map(colorOf))
    .toEqual(['rgb(0, 255, 0)', 'rgb(255, 0, 0)', 'rgb(255, 0, 0)']);
  // The third terminal still uses the sheet, so it has to stay.
  other.dispose();
  expect(colorOf(same)).toBe('rgb(255, 0, 0)');
});
