/*
 * Turns one tool call into a conversation row. The description by tool supplies icon, label and
 * body, while the call's status and the pending requests decide the row's classes and what ends
 * its meta.
 */
import type { ToolItem } from '../../src/shared/chat.ts';
import { spinner } from '../element.ts';
import { faultMark } from '../fault-mark.ts';
import { stepsOf } from '../conversation/places.ts';
import { row } from '../conversation/row.ts';
import { state } from '../state.ts';
import { t, type Piece } from '../texts.ts';
import { describeTool } from './describe-tool.ts';

/** One call of a tool as a line that opens on what it did. */
export function renderTool(item: ToolItem): HTMLElement {
  const { id, group, tool } = item;
  const view = describeTool(item);
  const failed = tool.status === 'error';
  // A call waits as long as a pending request carries its id; the waiting words then replace the
  // whole meta, progress and spinner included.
  const waits = state.requests.some((request) => request.toolUseID === id);
  const made = row(id, `tool${failed ? ' error' : ''}${waits ? ' waiting' : ''}`, {
    icon: view.icon,
    label: view.label,
    meta: waits ? [t('esperando você')] : progress(item, view.meta ?? []),
    open: view.open === true && group === undefined, // a step of a group opens only by hand
    body: (view.body ?? []).filter((part) => part != null),
  });
  // Filed under the row element itself, so a row built anew has to be entered again.
  if (view.steps) stepsOf.set(made, view.steps);
  return made;
}

function progress({ tool }: ToolItem, meta: readonly Piece[]): readonly Piece[] {
  if (tool.status === 'denied') return [...meta, tool.name === 'AskUserQuestion' ? t('sem resposta') : t('negado')];
  if (tool.status === 'running') return [...meta, tool.progress && ` ${tool.progress}`, spinner()];
  return tool.status === 'error' ? [...meta, faultMark()] : meta;
}
