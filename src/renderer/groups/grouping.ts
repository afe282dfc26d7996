/*
 * Decides whether a selection is to be grouped or ungrouped, and sends the matching intent for the
 * current board. groupAction works on a view and a set of ids alone; Grouping reads both from the
 * board anew at every call and keeps no copy of them. With the 'groups' feature off, or without a
 * current board, the action is null and nothing is sent.
 */
import { groupMembers } from '../../shared/beside.ts';
import type { Workspace } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { groupingFor, isChosenWhole } from '../canvas/gestures/links.ts';
import type { Intents } from '../canvas/intents.ts';

export type GroupAction = 'group' | 'ungroup';

/** The group that the selection is, with nothing beside it. */
function chosenGroup(view: Workspace, selection: ReadonlySet<string>): string | null {
  // The Set leaves one entry per distinct group. Choosing c, d and the ungrouped e gives 'h' and
  // null, so others is not empty and the answer is null; an empty selection falls to the default
  // null.
  const [group = null, ...others] = new Set(
    view.nodes.filter((node) => selection.has(node.id)).map((node) => node.group),
  );
  const members = others.length === 0 && group !== null && groupMembers(view).get(group);
  return members && isChosenWhole(view, selection, members) ? group : null;
}

/** What the group button does to the selection: it dissolves exactly one whole group, or one card's membership. */
export function groupAction(view: Workspace, selection: ReadonlySet<string>): GroupAction | null {
  const chosen = view.nodes.filter((node) => selection.has(node.id));
  if (chosen.length === 0) return null;
  // A single card is judged by its own group, even when the rest of that group is not chosen.
  const leaves = chosen.length === 1 ? chosen[0]!.group : chosenGroup(view, selection);
  return leaves === null ? 'group' : 'ungroup';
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
    return board && groupAction(board.store.view, board.chosen.selection);
  }

  toggle(): void {
    if (this.action === 'ungroup') this.ungroup();
    else this.group();
  }

  group(): void {
    const board = this.action === 'group' ? this.board : null; // what is one group already stays that one
    const wanted = board && groupingFor(board.chosen.selection, board.store.view);
    if (board && wanted) this.intents.send(board, { kind: 'groupNodes', nodes: wanted.nodes, name: wanted.name });
  }

  ungroup(): void {
    const board = this.board;
    if (!board) return;
    const { selection } = board.chosen;
    const { view } = board.store;
    // A whole group is sent by its id, which also reaches members that are not in the selection,
    // such as a docked card. Otherwise the chosen ids are sent, provided that at least one of them
    // is in a group.
    const group = chosenGroup(view, selection);
    if (group !== null) {
      this.intents.send(board, { kind: 'ungroup', group });
    } else if (view.nodes.some((node) => node.group && selection.has(node.id))) {
      this.intents.send(board, { kind: 'ungroup', nodes: [...selection] });
    }
  }

  private get board(): Board | null {
    return has('groups') ? this.canvas.current : null;
  }
}
