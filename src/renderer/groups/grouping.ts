import type { Node } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { groupingFor } from '../canvas/gestures/links.ts';
import type { Intents } from '../canvas/intents.ts';

export type GroupAction = 'group' | 'ungroup';

/** What the group button does to the selection: it dissolves exactly one whole group, or one card's membership. */
export function groupAction(nodes: readonly Node[], selection: ReadonlySet<string>): GroupAction | null {
  const chosen = nodes.filter((node) => selection.has(node.id));
  const group = chosen[0]?.group;
  if (chosen.length === 0) return null;
  if (!group) return 'group';
  if (chosen.length === 1) return 'ungroup';
  const whole = nodes.filter((node) => node.group === group).length === chosen.length;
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
    return board && groupAction(board.store.view.nodes, board.chosen.selection);
  }

  toggle(): void {
    if (this.action === 'ungroup') this.ungroup();
    else this.group();
  }

  group(): void {
    const board = this.board;
    const wanted = board && groupingFor(board.chosen.selection, board.store.view);
    if (board && wanted) this.intents.send(board, { kind: 'groupNodes', nodes: wanted.nodes, name: wanted.name });
  }

  ungroup(): void {
    const board = this.board;
    if (!board) return;
    const { selection, selectedGroup: group } = board.chosen;
    const nodes = board.store.view.nodes;
    const members = group ? nodes.filter((node) => node.group === group) : [];
    if (group && members.length === selection.size && members.every((node) => selection.has(node.id))) {
      this.intents.send(board, { kind: 'ungroup', group });
    } else if (nodes.some((node) => node.group && selection.has(node.id))) {
      this.intents.send(board, { kind: 'ungroup', nodes: [...selection] });
    }
  }

  private get board(): Board | null {
    return has('groups') ? this.canvas.current : null;
  }
}
