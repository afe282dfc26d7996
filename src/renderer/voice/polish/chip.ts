// The small button that offers to polish a text, with a pointer to where the text begins.
import type { Frame } from '../../../shared/frame.ts';
import { SPARK } from '../../../shared/voice/spark.ts';
import { t } from '../../base/i18n.ts';
import { drawn, h, leavesKeyboard, listen } from '../../ui/element.ts';
import { drawing } from '../../ui/icons/drawing.ts';

/** Room that the chip needs above a text; without it, it stands below. */
const ABOVE = 40;
const GAP = 7;
/** From the chip's left edge to the tip of its pointer. */
const POINTER = 17;
const EDGE = 4;

export class PolishChip {
  readonly el = h('button', 'voice-polish-chip');
  private readonly label = h('span');
  private readonly app: HTMLElement;

  constructor(app: HTMLElement, click: () => void) {
    this.app = app;
    this.el.type = 'button';
    this.el.hidden = true;
    this.el.append(drawn('spark', drawing(SPARK, 13, { grid: 16 })), this.label);
    leavesKeyboard(this.el); // the text stays selected
    listen(this.el, 'click', click);
    app.append(this.el);
  }

  get isWorking(): boolean {
    return this.el.dataset.state === 'working';
  }

  /** `limit`: the text's own surroundings begin there, and the chip does not stand above them. */
  offer(text: Frame, limit: number): void {
    this.show('ready', t('Arrumar'));
    this.place(text, limit);
  }

  work(): void {
    this.show('working', t('Arrumando…'));
  }

  hide(): void {
    if (this.el.hidden) return;
    this.el.hidden = true;
    this.el.dataset.state = '';
  }

  private show(state: 'ready' | 'working', label: string): void {
    this.el.hidden = false;
    this.el.dataset.state = state;
    this.label.textContent = label;
  }

  private place(text: Frame, limit: number): void {
    const { el } = this;
    const app = this.app.getBoundingClientRect();
    const isBelow = text.y - Math.max(app.top, limit) < ABOVE;
    const left = Math.max(EDGE, text.x - app.left - POINTER);
    el.classList.toggle('up', isBelow);
    el.style.top = `${(isBelow ? text.y + text.h + GAP : text.y - GAP - 30) - app.top}px`;
    el.style.left = `${Math.min(left, app.width - el.offsetWidth - EDGE)}px`;
  }
}
