// Making tabs, and closing them into the history.

import { report } from '../../../../shared/report.ts';
import { activeTabCard, isTabCard } from '../../../../shared/tabs.ts';
import type { Frame } from '../../../../shared/workspace.ts';
import { ARM_MS } from '../../../base/typing-watch.ts';
import type { Board } from '../../../canvas/board.ts';
import type { CardTool } from '../../../canvas/gestures/card-tools.ts';
import type { NewTabKind } from '../../../tabs/host.ts';
import { typeAhead } from '../../../ui/type-ahead.ts';
import type { Parts } from '../../parts.ts';
import { newNote } from '../new-note.ts';
import type { TabsMode } from './mode.ts';

/** Only the size counts: the place is chosen when the card is made. */
const TOOLS: Readonly<Partial<Record<NewTabKind, { tool: CardTool; frame: Frame }>>> = {
  tree: { tool: 'fileTree', frame: { x: 0, y: 0, w: 420, h: 360 } },
  portal: { tool: 'portal', frame: { x: 0, y: 0, w: 1000, h: 700 } },
  draw: { tool: 'draw', frame: { x: 0, y: 0, w: 840, h: 600 } },
};

/**
 * Opens a new card of the given kind on the shown board, and does nothing when no board is shown.
 * Kinds listed in TOOLS are drawn with their preset size; the others go to the part that makes
 * them. A kind that matches no branch is passed to terminals.open as the agent to start.
 */
export function newTab(
  app: Parts<'canvas' | 'extras' | 'intents' | 'preferences' | 'terminals' | 'tools'>,
  kind: NewTabKind,
): void {
  const { canvas, extras, terminals, tools } = app;
  if (!canvas.current) return;
  const drawn = TOOLS[kind];
  if (drawn) tools.draw(drawn.tool, drawn.frame);
  else if (kind === 'terminal') terminals.open();
  else if (kind === 'note') newNote(app);
  else if (kind === 'files') extras.use(({ attachments }) => void attachments.pick().catch(report));
  else if (kind === 'cloud') extras.use(({ cloud }) => cloud.togglePanel());
  else terminals.open(undefined, undefined, kind);
}

/**
 * Closes the cards and then moves the focus to the tab that took their place. A false answer from
 * settle() or closeTerminals() ends it early, and the focus stays as it is.
 */
export async function closeCards(
  app: Parts<'canvas' | 'history' | 'intents' | 'unsaved'>,
  mode: TabsMode,
  board: Board,
  ids: readonly string[],
): Promise<void> {
  const { history, intents, unsaved } = app;
  if (!(await unsaved.settle(ids))) return;
  // Looked up after the wait, because the board may have changed meanwhile. Ids that are gone or
  // are no tab cards drop out here.
  const nodes = board.store.view.nodes.filter((node) => ids.includes(node.id) && isTabCard(node));
  if (nodes.length === 0) return;
  // Without a history there is nowhere to keep the cards, so they are deleted.
  if (!history.enabled) {
    intents.send(board, { kind: 'deleteNodes', nodes: nodes.map((node) => node.id) });
    return;
  }
  // Terminals and other cards are split because closing a terminal can be refused. The others go
  // along in the same call, so a refusal is handled for both together.
  const terminals = nodes.filter((node) => node.terminal).map((node) => node.id);
  const others = nodes.filter((node) => !node.terminal).map((node) => node.id);
  if (terminals.length === 0) history.closing.archiveCards(board, others);
  else if (!(await history.closeTerminals(board, terminals, others))) return;
  // Read only after the closing, so that it names the new active tab. If another board has come on
  // screen during the wait, its focus is left alone.
  const next = activeTabCard(board.store.view);
  if (next === null || mode.board !== board) return;
  // Compared with false on purpose: a board without attention gives undefined and is focused at
  // once.
  if (board.attention?.isQuiet(next) === false) focusLater(app, board, next);
  else mode.screen.focusCard(next);
}

/** An Enter meant for a question about the closed tab would stop the agent in this one, or allow what it asks. */
function focusLater({ canvas, intents }: Parts<'canvas' | 'intents'>, board: Board, id: string): void {
  // Starts before the timer, so that it covers the keys typed during the wait.
  const ahead = typeAhead(canvas.viewport);
  setTimeout(() => {
    const card = board.cards.get(id);
    // The card may have closed meanwhile. If it is there and ahead.left is not set, ahead goes
    // along with the opening; otherwise it is called here, so each path deals with it once.
    if (card && !ahead.left) intents.open(board, card, { ahead, drawn: true });
    else ahead();
  }, ARM_MS);
}
