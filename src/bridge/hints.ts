// A browser shows the `title` of what is under the mouse in a look of its own. The app has one look for all hints: while the
// mouse is on a control, its title waits in `data-tip`, which the window shows. At any other time it is where everybody looks.
import { pageOrigin } from '../shared/addresses.ts';

/** Names of whole pages, and what a web page says about itself. */
const OTHERS = 'iframe, .pt-page';

/** Directions of writing, which only say how the text is drawn. */
const MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

const textOf = ({ textContent }: Element): string => textContent!.replace(MARKS, '').trim();

/** The zoom from which text on the canvas reads without effort. */
const LEGIBLE = 0.75;

const isSmall = (el: HTMLElement): boolean => el.getBoundingClientRect().width < el.offsetWidth * LEGIBLE;

function isCut(el: Element): boolean {
  const { textOverflow, webkitLineClamp } = getComputedStyle(el);
  if (textOverflow === 'ellipsis' && el.scrollWidth > el.clientWidth) return true;
  return webkitLineClamp !== 'none' && el.scrollHeight > el.clientHeight;
}

/** What does not fit in the control is told whole, and nothing twice that can be read there. */
function hintOf(control: HTMLElement, title: string): { tip: string; tipLine: string } {
  const cut = [control, ...control.querySelectorAll('*')].find(isCut);
  const whole = cut ? textOf(cut) : '';
  if (whole && !title.includes(whole)) return { tip: whole, tipLine: title };
  return { tip: cut || isSmall(control) || !textOf(control).includes(title) ? title : '', tipLine: '' };
}

/** What stands beside an element, above it or below; of one that stands alone, what is around the one that it is in. */
function around(el: Element): Element[] {
  const found = [el.previousElementSibling, el.nextElementSibling].flatMap((one) =>
    one?.checkVisibility() ? one : [],
  );
  return found.length > 0 || !el.parentElement ? found : around(el.parentElement);
}

/** A row of a list, an entry of a menu: what stands above or below it is read next, so its hint goes beside it. */
function isRow(control: HTMLElement): boolean {
  if (!textOf(control)) return false;
  const { top, bottom } = control.getBoundingClientRect();
  return around(control).every((other) => {
    const place = other.getBoundingClientRect();
    return place.bottom <= top + 1 || place.top >= bottom - 1;
  });
}

/** What the window reads of a control under the mouse. */
const TAKEN = ['tip', 'tipLine', 'tipBeside'];

export class Hints {
  private held: HTMLElement | null = null;
  private text = '';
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
    const text = (this.text = held.title);
    this.isNamed ||= !held.ariaLabel && !textOf(held);
    if (this.isNamed) held.ariaLabel = text;
    for (const name of TAKEN) delete held.dataset[name];
    const { tip, tipLine } = hintOf(held, text);
    if (tip) Object.assign(held.dataset, { tip, tipLine });
    if (isRow(held)) held.dataset.tipBeside = ''; // also for what stands in it and has a hint of its own
    held.title = ''; // without the attribute the browser would show the one of what is around it
    this.changes.takeRecords();
  }

  private letGo(): void {
    const { held } = this;
    this.changes.disconnect();
    if (held?.hasAttribute('title')) {
      held.title = this.text;
      for (const name of TAKEN) delete held.dataset[name];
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
    const end = (): void => {
      if (isShown) tell(null);
    };
    const follow = ({ clientX: x, clientY: y, buttons }: PointerEvent): void => {
      const { held } = this;
      if (held === told || buttons !== 0) return;
      told = held;
      if (!held?.dataset.tip) return end();
      const { left, top, width, height } = held.getBoundingClientRect();
      const control = { x: left, y: top, w: width, h: height };
      const { tip, tipLine, tipBeside } = held.dataset;
      tell({ tip, tipLine, isRow: tipBeside !== undefined, control, mouse: { x, y, w: 0, h: 0 } });
    };
    addEventListener('pointermove', follow, true);
    addEventListener('pointerover', () => this.held !== told && end(), true); // also when the control goes by itself
    addEventListener('pointerout', ({ relatedTarget }) => relatedTarget === null && (told = null), true); // the window sees that
    for (const type of ['pointerdown', 'keydown', 'wheel']) {
      addEventListener(type, end, { capture: true, passive: true });
    }
  }
}
