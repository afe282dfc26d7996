import { EditorSelection, type Line } from '@codemirror/state';
import type { BlockInfo, EditorView } from '@codemirror/view';

/** Lines of the file, counted from 1, that the person marked. */
export interface Picked {
  readonly from: number;
  readonly to: number;
  excerpt(): string;
}

/** A press on a line's number marks the line, and a drag from there the lines up to the pointer. */
export function pickLines(view: EditorView, { from }: BlockInfo, event: Event): boolean {
  const press = event as MouseEvent;
  if (press.button !== 0) return false;
  const anchor = press.shiftKey ? view.state.doc.lineAt(view.state.selection.main.anchor) : view.state.doc.lineAt(from);
  const mark = (head: Line): void => {
    const { doc } = view.state;
    const after = (line: Line) => Math.min(line.to + 1, doc.length);
    const range = head.from < anchor.from ? [after(anchor), head.from] : [anchor.from, after(head)];
    view.dispatch({ selection: EditorSelection.single(range[0]!, range[1]), userEvent: 'select.pointer' });
  };
  const moved = ({ clientY }: MouseEvent): void => {
    const { from: start } = view.lineBlockAtHeight(clientY - view.documentTop);
    mark(view.state.doc.lineAt(start));
  };
  const released = (): void => {
    removeEventListener('mousemove', moved);
    removeEventListener('mouseup', released);
  };
  mark(view.state.doc.lineAt(from));
  addEventListener('mousemove', moved);
  addEventListener('mouseup', released);
  press.preventDefault();
  view.focus();
  return true;
}
