// The ways to a new file tree. The trees themselves load after the start.

import { report } from '../../../shared/report.ts';
import { CLICK_TREE } from '../../canvas/gestures/card-tools.ts';
import type { CardMaker } from '../../canvas/tools.ts';
import type { TreeHub } from '../../filetree/hub.ts';
import { TerminalCard } from '../../terminals/card.ts';
import type { Parts, WindowParts } from '../parts.ts';

type Making = (trees: TreeHub, board: NonNullable<WindowParts['canvas']['current']>) => Promise<void>;

function make({ canvas, extras }: Parts<'canvas' | 'extras'>, run: Making): void {
  const board = canvas.current;
  if (board) extras.use(({ trees }) => void run(trees, board).catch(report));
}

/** The tree tool: on the machine of the last new terminal, unless the person says otherwise. */
export const treeMaker = (app: Parts<'canvas' | 'extras' | 'terminals'>): CardMaker => ({
  size: () => CLICK_TREE,
  create: (frame) => make(app, (trees, board) => trees.newTree(board, app.terminals.lastTargetShown, frame)),
});

/** The terminal's folder, beside it. */
export const treeBeside = (app: Parts<'canvas' | 'extras'>, terminal: TerminalCard): void =>
  make(app, (trees, board) => trees.besideTerminal(board, terminal));

/** The same for the first terminal that is selected, else for the active one. */
export function treeForTerminal(app: Parts<'canvas' | 'extras'>): void {
  const board = app.canvas.current;
  const chosen = [...(board?.chosen.selection ?? []), board?.chosen.activeId ?? ''];
  const terminal = chosen.map((id) => board?.cards.get(id)).find((card) => card instanceof TerminalCard);
  if (terminal) treeBeside(app, terminal);
}
