// What a command in the background printed, read through the engine when the person opens it.
import { button, el, wrap } from '../element.ts';
import { post } from '../link.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { terminalPre } from '../tools/terminal-pre.ts';
import { linesChanged } from './lines-changed.ts';

/** Answers whether it is open now. */
export function toggleOpen(id: string): boolean {
  const { openOutputs } = state;
  // Set.delete answers whether the id was there, so one call both tests and closes.
  if (openOutputs.delete(id)) return false;
  openOutputs.add(id);
  state.revealOutput = id;
  return true;
}

export function toggleOutput(id: string): void {
  // The output is requested on each opening and never on closing. The signal goes out either way,
  // so the panel appears at once with its hint while the answer is awaited.
  if (toggleOpen(id)) post({ type: 'taskOutput', id });
  linesChanged.emit();
}

export function taskOutputPanel(id: string, running: boolean): HTMLElement {
  const output = state.status.outputs?.[id];
  const loading = output?.state === 'loading';
  const panel = el('div', 'work-output');
  // Text from an earlier reading stays in view while a new one loads; the reading hint is only for
  // when there is nothing to show yet.
  if (!output || (loading && !output.text)) panel.append(el('p', 'hint', t('Lendo a saída…')));
  else if (output.state === 'missing') panel.append(el('p', 'hint', t('A saída desta tarefa não está disponível.')));
  else panel.append(output.text ? printed(id, output.text) : el('p', 'hint', t('(nada impresso ainda)')));
  if (output?.truncated) {
    panel.append(el('p', 'hint', t('Mostrando o começo: a saída é maior do que o que se lê de uma vez.')));
  }
  // Before the first answer there is nothing to read again, and a missing output or an ended task
  // gets no button either.
  if (running && output && output.state !== 'missing') panel.append(readAgain(id, loading));
  return panel;
}

function printed(id: string, text: string): HTMLElement {
  const block = terminalPre(text, 'printed');
  block.dataset.key = `output ${id}`;
  // Only the first drawing of an output jumps to its end. Later drawings find the id here and
  // leave the scroll position alone.
  if (!state.shownOutputs.has(id)) {
    state.shownOutputs.add(id);
    // The block is not in the page yet and has no height to scroll by, so this waits for the next
    // frame.
    requestAnimationFrame(() => (block.scrollTop = block.scrollHeight));
  }
  return block;
}

function readAgain(id: string, loading: boolean): HTMLElement {
  const again = button(loading ? t('Lendo…') : t('Ler de novo'), 'link-button', () => {
    // Forgets the id, so that the next drawing of the text scrolls to its end again.
    state.shownOutputs.delete(id);
    post({ type: 'taskOutput', id });
  });
  again.disabled = loading;
  again.dataset.key = `again ${id}`;
  return wrap('p', 'hint', again);
}
