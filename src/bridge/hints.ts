// A browser shows the `title` of what is under the mouse in a look of its own. The app has one look for all hints: while the
// mouse is on a control, its title waits in `data-tip`, which the window shows. At any other time it is where everybody looks.
import { pageOrigin } from '../shared/addresses.ts';

/** Names of whole pages, and what a web page says about itself. */
const OTHERS = 'iframe, .pt-page';

export class Hints {
  private held: HTMLElement | null = null;
  /** Without its title the control has no name for screen readers. */
  private isNamed = false;
  private readonly changes = new MutationObserver(() => this.take());

  constructor() {
    addEventListener('pointerover', ({ target }) => this.look(target), true);
    addEventListener('pointerout', ({ relatedTarget }) => relatedTarget === null && this.look(null), true);
  }

  private look(target: EventTarget | null): void {
    const control = target instanceof Element ? target.closest<HTMLElement>('[title]') : null;
    if (control === this.held) return;
    this.letGo();
    if (!control || control.matches(OTHERS)) return;
    this.held = control;
    this.take();
    this.changes.observe(control, { attributeFilter: ['title'] });
  }

  private take(): void {
    const { held } = this;
    if (!held?.hasAttribute('title')) return this.letGo();
    const text = held.title;
    this.isNamed ||= !held.ariaLabel && !held.textContent?.trim();
    if (this.isNamed) held.ariaLabel = text;
    if (text) held.dataset.tip = text;
    else delete held.dataset.tip;
    held.title = ''; // without the attribute the browser would show the one of what is around it
    this.changes.takeRecords();
  }

  private letGo(): void {
    const { held } = this;
    this.changes.disconnect();
    if (held?.hasAttribute('title')) {
      held.title = held.dataset.tip ?? '';
      delete held.dataset.tip;
      if (this.isNamed) held.ariaLabel = null;
    }
    this.held = null;
    this.isNamed = false;
  }

  /** A page inside a card may be smaller than a hint, so the window shows it. */
  tellWindow(): void {
    let told: HTMLElement | null = null;
    let isShown = false;
    const tell = (hint: object | null): void => {
      isShown = hint !== null;
      parent.postMessage({ kestHint: hint }, pageOrigin('app'));
    };
    const follow = ({ clientX: x, clientY: y, buttons }: PointerEvent): void => {
      const { held } = this;
      if (held === told || buttons !== 0) return;
      told = held;
      const { left, top, width, height } = held?.getBoundingClientRect() ?? new DOMRect();
      const control = { x: left, y: top, w: width, h: height };
      tell(held && { text: held.dataset.tip ?? '', control, mouse: { x, y, w: 0, h: 0 } });
    };
    const end = (): void => {
      if (isShown) tell(null);
    };
    addEventListener('pointermove', follow, true);
    addEventListener('pointerout', ({ relatedTarget }) => relatedTarget === null && (told = null), true); // the window sees that
    for (const type of ['pointerdown', 'keydown', 'wheel']) {
      addEventListener(type, end, { capture: true, passive: true });
    }
  }
}
