import type { TerminalCard } from '../terminals/card.ts';

/** Marks the one terminal that a drag would fall into, with words about what will happen. */
export class DropMark {
  private terminal: TerminalCard | null = null;

  show(terminal: TerminalCard | null, text = ''): void {
    const { terminal: before } = this;
    if (terminal === before) return;
    if (before) {
      before.el.classList.remove('drop-target');
      delete before.body.dataset.drop;
    }
    this.terminal = terminal;
    if (!terminal) return;
    terminal.el.classList.add('drop-target');
    terminal.body.dataset.drop = text;
  }
}
