/*
 * Turns a wheel event into a plain sample and lets the canvas's wheel answer whether the card's
 * content, the camera or nothing moves. Tabs mode, an away card and the veil are settled first and
 * never get that far.
 */
import { claim } from '../../ui/element.ts';
import type { Canvas } from '../canvas.ts';

/** A wheel event anywhere on the canvas, before the cards see it. */
export function wheelOnCanvas(canvas: Canvas, event: WheelEvent): void {
  const target = event.target as Element;
  const zooming = event.ctrlKey || event.metaKey;
  if (canvas.tabsMode) {
    if (zooming) event.preventDefault(); // else the browser zooms the page
    return;
  }
  const board = canvas.current;
  const card = canvas.cardOf(target);
  const away = card !== null && board?.away.isAway(card.id) === true;
  if (away || target.closest('.lift-veil')) {
    const scrolls = away && !zooming && card.body.contains(target);
    if (!scrolls) claim(event);
    return;
  }
  // With a second card selected, the wheel goes to the canvas even over the active card's content.
  const onlyOne = card !== null && board?.chosen.activeId === card.id && board.chosen.selection.size === 1;
  const overContent =
    onlyOne && board.chosen.selection.has(card.id) && card.body.contains(target) && !target.closest('.shield');
  const { deltaX, deltaY, deltaMode, timeStamp: time, clientX: x, clientY: y } = event;
  const { ctrlKey: ctrl, altKey: alt, metaKey: meta, shiftKey: shift } = event;
  // Where the field is missing, 0 makes the classifier skip its legacy tests and judge by the
  // other deltas.
  const wheelDeltaY = (event as { wheelDeltaY?: number }).wheelDeltaY ?? 0;
  const dpr = window.devicePixelRatio || 1;
  const sample = { deltaX, deltaY, deltaMode, wheelDeltaY, time, dpr, x, y, ctrl, alt, meta, shift, overContent };
  const action = canvas.wheel.handle(sample, canvas.view.cam);
  if (action.kind === 'content') return;
  // A sample without movement gets 'none' and is claimed as well.
  claim(event);
  if (action.kind !== 'camera' || !board) return;
  canvas.view.byHand();
  canvas.view.set(action.camera);
}
