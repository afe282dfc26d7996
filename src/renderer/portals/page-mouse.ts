/*
 * Turns pointer and wheel events over an element into input messages in the page's measures. A
 * press hands the gesture to `followPointer`, and while `held` is true the element's own move and
 * leave listeners keep quiet, so nothing is told twice. Moves wait in `moved` for the next frame,
 * and press and release flush them first, which keeps the order in which things happened.
 */
import { Disposers } from '../../shared/disposers.ts';
import type { PortalInput } from '../../shared/portal-bridge.ts';
import type { Point, Size } from '../../shared/workspace.ts';
import { followPointer, travelled } from '../canvas/gestures/pointer.ts';
import { claim, listen } from '../ui/element.ts';

const DOUBLE_MS = 500;
const STILL_PX = 4;
const LINE = 40;

/**
 * A set of bits: Alt is 1, Ctrl 2, Meta 4, Shift 8, so Ctrl with Shift gives 10. The keyboard's
 * own ALT and CTRL constants must agree with these.
 */
export const modifiers = ({ altKey, ctrlKey, metaKey, shiftKey }: MouseEvent | KeyboardEvent): number =>
  Number(altKey) + 2 * Number(ctrlKey) + 4 * Number(metaKey) + 8 * Number(shiftKey);

/** The person's mouse over a page's picture, in the page's own measures whatever the zoom. */
export class PageMouse {
  /** Where the pointer is, in the window. */
  at: Point = { x: 0, y: 0 };
  private readonly el: HTMLElement;
  private readonly size: () => Size;
  private readonly send: (input: PortalInput) => void;
  private readonly focus: () => void;
  private readonly owned = new Disposers();
  private last = { time: 0, x: 0, y: 0, button: 0, clicks: 0 };
  private moved: PointerEvent | null = null;
  private held = false;

  constructor(el: HTMLElement, size: () => Size, send: (input: PortalInput) => void, focus: () => void) {
    this.el = el;
    this.size = size;
    this.send = send;
    this.focus = focus;
    this.owned.add(listen(el, 'pointerdown', (event) => this.press(event)));
    this.owned.add(listen(el, 'pointermove', (event) => !this.held && this.move(event)));
    this.owned.add(listen(el, 'pointerleave', () => this.held || this.leave()));
    this.owned.add(listen(el, 'contextmenu', claim)); // the page may have a menu of its own
    this.owned.add(listen(el, 'wheel', (event) => this.wheel(event), { passive: false }));
  }

  press(event: PointerEvent): void {
    if (event.button === 1 || event.button > 2) return; // the canvas moves with the middle button
    event.preventDefault();
    event.stopPropagation();
    this.focus();
    const { last } = this;
    // Time and distance are measured from the press before, not from the first of the series.
    // Three quick presses in place count 1, 2, 3; another button, 500 ms or 4 pixels begin again
    // at 1.
    const again =
      event.button === last.button && event.timeStamp - last.time < DOUBLE_MS && travelled(last, event) < STILL_PX;
    const { clientX: x, clientY: y, timeStamp: time, button } = event;
    this.last = { time, x, y, button, clicks: again ? last.clicks + 1 : 1 };
    this.held = true;
    this.flush();
    this.tell('press', event);
    followPointer(event, {
      move: (next) => this.move(next),
      end: (released) => {
        // Flushed while `held` is still true, so that the last move of a drag carries the held
        // button.
        this.flush();
        this.held = false;
        // The button of the press is named, whatever the event that ended the gesture carries.
        this.tell('release', released, button);
        const { x, y } = this.place(released);
        const { w, h } = this.size();
        // The leave listener was quiet during the gesture, so a release outside is told here: at x
        // 812 of a page 800 wide, the pointer has left.
        if (x < 0 || y < 0 || x > w || y > h) this.leave();
      },
    });
  }

  dispose(): void {
    this.owned.dispose();
  }

  /** What a page opens under the mouse closes when it goes elsewhere. */
  private leave(): void {
    // A move still waiting would otherwise go out at the next frame and bring the pointer back.
    this.moved = null;
    this.send({ kind: 'move', x: -1, y: -1, button: 0, buttons: 0, clicks: 0, mods: 0 });
  }

  /** One for each picture is enough. */
  private move(event: PointerEvent): void {
    // Only the first move asks for a frame; later ones replace it, and the newest is sent.
    if (!this.moved) requestAnimationFrame(() => this.flush());
    this.moved = event;
  }

  private flush(): void {
    if (this.moved) this.tell('move', this.moved, this.held ? this.last.button : undefined); // the held one selects text
    this.moved = null;
  }

  private wheel(event: WheelEvent): void {
    event.preventDefault();
    event.stopPropagation();
    // Wheels count in pixels, lines or whole pages. Three lines become 120, and a page is the
    // height of the page's view.
    const unit = event.deltaMode === 0 ? 1 : event.deltaMode === 1 ? LINE : this.size().h;
    const [dx, dy] = [event.deltaX * unit, event.deltaY * unit];
    // With Shift an upright turn goes sideways: 0 and 120 become 120 and 0. A turn that already
    // has a sideways part is left as it is.
    const sideways = event.shiftKey && dx === 0;
    const turned = sideways ? { dx: dy, dy: 0 } : { dx, dy };
    this.send({ kind: 'wheel', ...this.place(event), ...turned, mods: 0 });
  }

  private tell(kind: 'press' | 'release' | 'move', event: PointerEvent, button = event.button): void {
    this.at = { x: event.clientX, y: event.clientY };
    const clicks = kind === 'move' ? 0 : this.last.clicks;
    this.send({ kind, ...this.place(event), button, buttons: event.buttons, clicks, mods: modifiers(event) });
  }

  private place({ clientX, clientY }: MouseEvent): Point {
    const { left, top, width, height } = this.el.getBoundingClientRect();
    const { w, h } = this.size();
    // The share of the drawn width is taken of the page's width: 100 pixels into a picture 400
    // wide, for a page of 800, is 200.
    return { x: ((clientX - left) / width) * w, y: ((clientY - top) / height) * h };
  }
}
