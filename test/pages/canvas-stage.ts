/*
 * Puts the canvas's elements into the page, joins a `Canvas` to one `Board` and makes workspaces
 * to show on it. `openStage` replaces the whole body, so a page holds one stage at a time. An
 * intent from the canvas is recorded first and then handed to the board's store, whose change
 * callback draws the board again.
 */
import { Board } from '../../src/renderer/canvas/board.ts';
import { Canvas } from '../../src/renderer/canvas/canvas.ts';
import type { CanvasHost } from '../../src/renderer/canvas/host.ts';
import { WorkspaceStore } from '../../src/renderer/workspaces/store.ts';
import type { Intent } from '../../src/shared/intents.ts';
import type { Connection, Frame, Node, Workspace } from '../../src/shared/workspace.ts';
import { card, workspaceOf } from '../cards.ts';

// A real canvas with a real board, without a window around it. Its engine never answers, so the board shows what the
// intents do at once, and `sent` holds them.

export const node = (id: string, frame: Frame, more: Partial<Node> = {}): Node =>
  card(id, { kind: 'fileTree', frame, title: `Cartão ${id}`, ...more });

export const workspace = (nodes: readonly Node[], more: Partial<Workspace> = {}): Workspace =>
  workspaceOf(nodes, { camera: { x: 0, y: 0, zoom: 1 }, ...more });

const VIEWPORT =
  '<div id="viewport"><canvas id="grid"></canvas><div id="worlds"></div><div id="marquee" hidden></div></div>';

export interface Stage {
  canvas: Canvas;
  board: Board;
  sent: Intent[];
}

export function openStage(shown: Workspace, host: Partial<CanvasHost> = {}): Stage {
  document.body.innerHTML = `<div id="app" style="position:fixed;inset:0">${VIEWPORT}</div>`;
  const sent: Intent[] = [];
  const canvas = new Canvas({
    // `host` is spread after these defaults, so a test that passes its own `intent` replaces this
    // one, and `sent` then stays empty.
    intent: (board, intent) => {
      sent.push(intent);
      void board.store.intent(intent);
    },
    changed: () => {},
    deleted: () => {},
    notice: () => {},
    ...host,
  });
  const board = new Board(new WorkspaceStore({ request: () => new Promise(() => {}) }, shown, 1), {
    x: 0,
    y: 0,
    zoom: 1,
  });
  board.store.onChange = () => board.render();
  canvas.addBoard(board);
  canvas.show(board.id);
  canvas.themeChanged();
  return { canvas, board, sent };
}

/** A wall of cards, some of them grouped, linked, waiting or working. */
export function manyCards(count: number): Workspace {
  // The factor makes the wall wider than it is high: 200 cards give ceil(sqrt(280)) = 17 columns
  // and 12 rows.
  const columns = Math.ceil(Math.sqrt(count * 1.4));
  const place = (i: number) => ({
    x: 100 + (i % columns) * 460,
    y: 140 + Math.floor(i / columns) * 400,
    w: 400,
    h: 300,
  });
  const nodes = Array.from({ length: count }, (_, i) => {
    // The first three of every ten cards share a group: n0 to n2 are in g0, n10 to n12 in g1.
    const group = i % 10 < 3 ? `g${Math.floor(i / 10)}` : null;
    return node(`n${i}`, place(i), { kind: ['fileTree', 'browser', 'cloud', 'file'][i % 4]!, z: i, group });
  });
  const connections: Connection[] = [];
  // The bound keeps the last link from pointing at a card that does not exist: with 199 cards,
  // n198 has no neighbour and gets no link.
  for (let i = 0; i + 1 < count; i += 3)
    connections.push({ id: `c${i}`, from: `n${i}`, to: `n${i + 1}`, kind: 'context' });
  // Each member yields an entry for its group, and `fromEntries` folds the repeated keys into one.
  const groups = Object.fromEntries(nodes.flatMap(({ group }) => (group ? [[group, `Grupo ${group}`]] : [])));
  return workspace(nodes, { connections, groups });
}
