import type { ToolItem } from '../../src/shared/chat.ts';
import type { BodyPart } from '../conversation/row.ts';
import type { IconName } from '../icons.ts';
import type { Piece } from '../texts.ts';

export interface ToolView {
  readonly icon: IconName;
  readonly label: readonly Piece[];
  readonly meta?: readonly Piece[];
  readonly body?: readonly (BodyPart | null)[];
  readonly open?: boolean;
  /** The box in the body that takes a subagent's steps. */
  readonly steps?: HTMLElement;
}

/** How one tool is told, by its name. */
export type ToolViews = Readonly<Record<string, (item: ToolItem) => ToolView>>;
