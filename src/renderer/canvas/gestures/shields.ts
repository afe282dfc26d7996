import type { CardView } from '../../cards/card.ts';
import { claim, listen } from '../../ui/element.ts';
import type { Canvas } from '../canvas.ts';
import { followPointer, pointOf, travelled } from './pointer.ts';

// The first press on a card selects it, and its shield holds that press back from the content. What the person wanted of
// the content still happens: a terminal gets the press at once, a page inside a card gets a real click on release.

const MOUSE_WATCH_MS = 500;
const STILL_PX = 4;
const CLICK_AFTER_MS = 50;

/** Hands the press to the terminal's screen: a selection starts there, or the program that reads the mouse gets it. */
export function pressThrough(card: CardView, event: PointerEvent): void {
  const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
  followPointer(event, { end: () => {} }); // what begins here ends with the release, wherever that is
  const under = document.elementFromPoint(clientX, clientY);
  if (under && card.el.contains(under) && under.closest('.xterm')) {
    const buttons = event.buttons || 1;
    const place = { clientX, clientY, screenX, screenY, buttons, button: 0, detail: 1 };
    const keys = { ctrlKey, shiftKey, altKey, metaKey };
    under.dispatchEvent(
      new MouseEvent('mousedown', { ...place, ...keys, bubbles: true, cancelable: true, composed: true }),
    );
  }
  // The page's own mouse-down follows, still aimed at the shield: it would take the keyboard away again.
  const unwatch = listen(
    window,
    'mousedown',
    (mouse) => {
      if (!mouse.isTrusted) return;
      stop();
      if (mouse.target !== card.shield) return;
      claim(mouse);
    },
    true,
  );
  const timer = setTimeout(unwatch, MOUSE_WATCH_MS);
  const stop = () => {
    clearTimeout(timer);
    unwatch();
  };
}

/** Holds the shield until the release, then has the click made for real where the pointer was released. */
export function clickOnRelease(canvas: Canvas, card: CardView, event: PointerEvent): void {
  const press = pointOf(event);
  card.el.classList.add('shield-holding');
  followPointer(event, {
    end: (released) => {
      card.el.classList.remove('shield-holding');
      if (released.type === 'pointercancel' || travelled(press, released) > STILL_PX) return;
      let sent = false;
      const click = () => {
        if (!sent) canvas.hooks.clickThrough?.(released.clientX, released.clientY);
        sent = true;
      };
      requestAnimationFrame(click); // the shield must be gone on screen; a hidden window has no frames
      setTimeout(click, CLICK_AFTER_MS);
    },
  });
}
