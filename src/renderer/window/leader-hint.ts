/** As long as the keys wait for the second half of a leader shortcut. */
const ARMED_MS = 1500;

export class LeaderHint {
  private readonly el: HTMLElement;
  private timer = 0;

  constructor(el: HTMLElement) {
    this.el = el;
  }

  show(armed: boolean): void {
    clearTimeout(this.timer);
    this.el.hidden = !armed;
    if (armed) this.timer = window.setTimeout(() => this.show(false), ARMED_MS);
  }
}
