import { listOf, mapOf, optional, type Parser } from '../../shared/record.ts';
import { bool, optStr, str } from '../../shared/validate.ts';
import { parseFrame, type Frame } from '../../shared/workspace.ts';
import { params } from '../method.ts';

const frameOrNull: Parser<Frame | null> = (value, path) => (value == null ? null : parseFrame(value, path));

export const parseViewState = params({
  /** The window has the focus. */
  frontmost: bool,
  workspace: optStr,
  /** Cards shown large, in front of the canvas. */
  lifted: listOf(str),
  /** Cards laid out to be read. */
  standard: listOf(str),
  selection: listOf(str),
  /** In canvas units. */
  visible: frameOrNull,
  /** The room for reading, in window pixels. */
  area: optional(frameOrNull),
  /** Where cards stand when they are not laid out to be read. */
  resting: optional(mapOf(parseFrame)),
});

export type ViewState = ReturnType<typeof parseViewState>;
