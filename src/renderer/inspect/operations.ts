/*
 * Gives the calls that drive the window: switching workspaces, running key actions, moving the
 * camera, choosing and lifting cards. Each hands over to the part that owns the behaviour and
 * keeps no state here. Those that act on one card share onCard for the lookup.
 */
import type { KeyAction } from '../../shared/keymap.ts';
import type { Camera } from '../../shared/workspace.ts';
import type { Tool } from '../canvas/gestures/card-tools.ts';
import type { CardView } from '../cards/card.ts';
import type { Tone } from '../ui/toasts.ts';
import type { WindowParts } from '../window/parts.ts';

/**
 * Blocks the thread on purpose: no timer, event or paint gets through until the time is up. Zero
 * or less returns at once.
 */
function keepBusy(ms: number): void {
  const end = performance.now() + ms;
  while (performance.now() < end);
}

/** Each takes the very road of the gesture that it stands for. */
export function operations({ canvas, keys, outside, switching, toasts }: WindowParts) {
  // Looks the card up at call time and does nothing for an unknown id or without an open board. So
  // run may count on canvas.current being set.
  const onCard = (run: (card: CardView) => void) => (id: string) => {
    const card = canvas.current?.cards.get(id);
    if (card) run(card);
  };
  return {
    open: (id: string) => switching.open(id),
    requestOpen: (id: string) => switching.request(id),
    slowNextSwitch: (ms: number) => {
      // Holds one function, so a second call before it is used replaces the first delay.
      switching.beforeNext = () => keepBusy(ms);
    },
    action: (action: KeyAction) => keys.run(action),
    showToast: (text: string, tone: Tone = 'info') => toasts.show(text, tone),
    /** The window's buttons look as if another window were in front. */
    windowInactive: (inactive: boolean) => {
      // The second argument sets the class outright, so repeating a call does not flip it back.
      for (const el of document.querySelectorAll('.traffic-lights')) el.classList.toggle('inactive', inactive);
    },
    convert: onCard((card) => void outside.confirm(canvas.current!.id, card.id, card.node.title)),

    setTool: (tool: Tool) => canvas.setTool(tool),
    zoomTo: (zoom: number) => canvas.view.zoomTo(zoom),
    setCam: (camera: Camera) => canvas.view.set(camera, true),
    centerOn: (x: number, y: number, zoom: number) => {
      const { left, top, w, h } = canvas.areas.area;
      // Puts the board point x, y in the middle of the area. With left 200, w 800, x 100 and zoom
      // 2, the camera's x is 200 + 400 - 200 = 400, and the point lands at 400 + 100 * 2 = 600,
      // the area's centre.
      canvas.view.set({ x: left + w / 2 - x * zoom, y: top + h / 2 - y * zoom, zoom }, true);
    },
    select: (ids: readonly string[]) => canvas.select(ids),
    selectGroup: (group: string) => canvas.selectGroup(group),
    focusCard: onCard((card) => canvas.focusCard(card)),
    lift: onCard((card) => canvas.focus.lift(card)),
    putBack: () => canvas.focus.putBack(false),
  };
}
