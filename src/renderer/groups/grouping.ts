import { has } from '../base/features.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { groupingFor } from '../canvas/gestures/links.ts';
import type { Intents } from '../canvas/intents.ts';

export type GroupAction = 'group' | 'ungroup';

/** What the group button does to the selection: it dissolves exactly one whole group, or one card's membership. */
export function groupAction(board: Board): GroupAction | null {
  const { selection } = board.chosen;
  const chosen = board.store.view.nodes.filter((node) => selection.has(node.id));
  const group = chosen[0]?.group;
  if (chosen.length === 0) return null;
  if (!group) return 'group';
  if (chosen.length === 1) return 'ungroup';
  // those behind folder tabs and at the window's edges cannot be chosen with the others
  const whole = board.members(group).every((id) => selection.has(id) || board.away.isAway(id));
  return whole && chosen.every((node) => node.group === group) ? 'ungroup' : 'group';
}

/** Grouping and ungrouping of the selected cards. */
export class Grouping {
  private readonly canvas: Canvas;
  private readonly intents: Intents;

  constructor(canvas: Canvas, intents: Intents) {
    this.canvas = canvas;
    this.intents = intents;
  }

  get action(): GroupAction | null {
    const board = this.board;
    return board && groupAction(board);
  }

  toggle(): void {
    if (this.action === 'ungroup') this.ungroup();
    else this.group();
  }

  /** What is one group already stays as it is. */
  group(): void {
    const board = this.action === 'group' ? this.board : null;
    const wanted = board && groupingFor(board.chosen.selection, board.store.view);
    if (board && wanted) this.intents.send(board, { kind: 'groupNodes', nodes: wanted.nodes, name: wanted.name });
  }

  ungroup(): void {
    const board = this.board;
    if (!board) return;
    const { selection, selectedGroup: group } = board.chosen;
    if (group && groupAction(board) === 'ungroup') this.intents.send(board, { kind: 'ungroup', group });
    else if (board.store.view.nodes.some((node) => node.group && selection.has(node.id))) {
      this.intents.send(board, { kind: 'ungroup', nodes: [...selection] });
    }
  }

  private get board(): Board | null {
    return has('groups') ? this.canvas.current : null;
  }
}
