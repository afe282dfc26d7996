import { report } from '../../shared/report.ts';
import { screenFrame } from '../geometry/camera.ts';
import { nearestVisible } from '../geometry/reading-order.ts';
import { findGpu } from '../terminals/gpu.ts';
import type { Canvas } from './canvas.ts';

/** Terminals that hold a GPU context at once. The browser drops the oldest of more than 16. */
const MAX_WEBGL = 8;

let looked = false;

/** Gives the terminals nearest to the middle of the view the GPU, and the lifted one always. */
export function planTerminals(canvas: Canvas): void {
  const { current: board, tabsMode, areas, view } = canvas;
  if (!board) return;
  if (!looked) {
    looked = true;
    findGpu().then(() => canvas.planTerminals(), report);
  }
  const { terminals } = board;
  if (tabsMode) {
    for (const card of terminals) {
      if (!card.tabPane && card.isPlain) continue; // closed tabs cost nothing
      card.plan(card.tabPane && !card.showsChat ? 'webgl' : 'dom', false, 1);
    }
    return;
  }
  const screens = terminals.filter((card) => !card.showsChat);
  const frames = screens.map((card) => card.lift?.screen ?? screenFrame(view.cam, card.frame));
  const chosen = nearestVisible(frames, { x: 0, y: 0, ...areas.size }, MAX_WEBGL);
  const lifted = screens.findIndex((card) => card.id === board.away.liftedId);
  if (lifted >= 0 && !chosen.includes(lifted)) {
    if (chosen.length === MAX_WEBGL) chosen.pop(); // the farthest
    chosen.push(lifted);
  }
  const fast = new Set(chosen.map((index) => screens[index]));
  for (const card of terminals) {
    const isAway = board.away.isAway(card.id); // shown at the size of the screen
    if (card.showsChat) card.plan('dom', false, 1);
    else
      card.plan(
        fast.has(card) ? 'webgl' : 'dom',
        isAway || card.id === board.chosen.activeId,
        isAway ? 1 : view.cam.zoom,
      );
  }
}
