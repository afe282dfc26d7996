import { button, el, wrap } from '../element.ts';
import { post } from '../link.ts';
import { t } from '../texts.ts';

const COPIED_MS = 1200;

/** Frames the code blocks of the engine's markup: a bar with the language, and a button that copies the code. */
export function decorate(box: ParentNode): void {
  for (const block of box.querySelectorAll('pre')) {
    if (block.parentElement?.classList.contains('code-block')) continue;
    const copy = button(t('Copiar'), 'quiet-button code-copy', () => {
      const code = copy.closest('.code-block')?.querySelector('code'); // the frame may have got this button later
      post({ type: 'copy', text: code?.textContent ?? '' });
      copy.textContent = t('Copiado');
      setTimeout(() => (copy.textContent = t('Copiar')), COPIED_MS);
    });
    const frame = wrap('div', 'code-block', wrap('div', 'code-bar', el('span', '', block.dataset.lang), copy));
    block.replaceWith(frame);
    frame.append(block);
  }
}
