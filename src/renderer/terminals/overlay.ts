import { claim, h, leavesKeyboard, listen } from '../ui/element.ts';
import type { OverlayInfo } from './phase.ts';

/** What lies over a terminal that is not live: how it stands, a spinner while something happens, and at most one button. */
export class TerminalOverlay {
  readonly el = h('div', 'term-overlay');
  info: OverlayInfo | null = null;
  private readonly spinner = h('i', 'spinner');
  private readonly text = h('span', 'to-text');
  private readonly reason = h('span', 'to-text to-reason');
  private readonly button = h('button', 'to-button kest-button secondary small');

  constructor(act: () => void) {
    this.button.type = 'button';
    this.el.append(this.spinner, this.text, this.reason, this.button);
    for (const type of ['pointerdown', 'mousedown', 'dblclick'] as const) {
      listen(this.button, type, (event) => event.stopPropagation());
    }
    leavesKeyboard(this.button); // it goes with its click, and the terminal below is live then
    listen(this.button, 'click', act);
  }

  /** The keyboard is in the terminal below: there Enter presses the button. */
  keyDown(event: KeyboardEvent): void {
    const { key, ctrlKey, shiftKey, altKey, metaKey, repeat } = event;
    if (key !== 'Enter' || ctrlKey || shiftKey || altKey || metaKey || repeat || !this.info?.action) return;
    claim(event);
    this.button.click();
  }

  show(info: OverlayInfo | null): void {
    this.info = info;
    this.el.hidden = info === null;
    if (!info) return;
    this.text.textContent = info.text;
    this.text.title = info.text;
    this.reason.hidden = !info.reason;
    this.reason.textContent = info.reason ?? '';
    this.spinner.hidden = !info.busy;
    this.button.hidden = info.action === null;
    this.button.textContent = info.action;
  }
}
