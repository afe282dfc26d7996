/*
 * Hovers a real pointer over a titled button in three styles and checks when the title turns up in
 * `data-tip`: not while its text can be read whole, but when it is cut or shrunk.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test } from 'vitest';
import { Hints } from './hints.ts';

// One instance serves all cases, since its listeners are on the window.
new Hints();

const styles: [what: string, style: string, hint: string | undefined][] = [
  ['whole', '', undefined],
  ['cut', 'width: 60px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap', 'Nota do site'],
  ['too small to be read', 'scale: 0.5', 'Nota do site'],
];

test.each(styles)('a name that is %s on its control', async (_what, style, hint) => {
  const control = document.body.appendChild(document.createElement('button'));
  control.textContent = control.title = 'Nota do site';
  control.style.cssText = style;
  await userEvent.hover(control);
  expect(control.dataset.tip).toBe(hint);
  control.remove();
});
