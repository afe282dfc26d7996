/*
 * Checks that copyOf keeps a typed value and turns a canvas into an image, drops the script, and
 * constructs the custom element no second time while copying.
 */
import { expect, test } from 'vitest';
import { copyOf } from './document-copy.ts';

test('a copy has what was written and drawn, and nothing in the page runs for it', () => {
  let made = 0;
  customElements.define(
    'x-clock',
    class extends HTMLElement {
      constructor() {
        super();
        made++;
      }
    },
  );
  document.body.innerHTML = '<x-clock></x-clock><input><canvas></canvas><script>0</script>';
  document.querySelector('input')!.value = 'Ana';
  expect(copyOf(document)).toMatch(/<x-clock><\/x-clock><input value="Ana"><img [^>]*src="data:[^>]*><\/body>/);
  expect(made).toBe(1);
});
