import type { App } from '../app.ts';
import { has, setFeatures } from '../features.ts';

/** Switches parts of the window on and off by what the engine announced. */
export function applyFeatures(names: readonly string[], { canvas, keys, sidebar, tools }: App): void {
  setFeatures(names);
  document.body.classList.toggle('cables-on', has('cables'));
  document.getElementById('leader-d')!.hidden = !keys.handles('newNote');
  document.getElementById('leader-j')!.hidden = !has('attention');
  tools.offer();
  sidebar.offer();
  for (const board of canvas.boards.values()) board.render();
}
