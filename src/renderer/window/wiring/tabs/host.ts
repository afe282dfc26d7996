/*
 * Builds the object through which the tabs screen reads the window and passes on what the person
 * does. Menus and new tabs go to the sibling modules, closing and view changes go to the mode, and
 * edits go to the board as intents. Boards and the sidebar are looked up at each call, so
 * switching workspaces needs no new host.
 */
import { report } from '../../../../shared/report.ts';
import { showsTabs } from '../../../../shared/tabs.ts';
import { has } from '../../../base/features.ts';
import { placeText, serverName, tabCardIcon } from '../../../cards/beside-name.ts';
import type { CardStatus, TabsHost } from '../../../tabs/host.ts';
import type { WindowParts } from '../../parts.ts';
import type { Notes } from '../notes.ts';
import { newTab } from './actions.ts';
import { paneItems } from './menus-pane.ts';
import { tabMenu } from './menus-tab.ts';
import type { TabsMode } from './mode.ts';

/** The tabs screen and the workspace corners in their window. */
export function tabsHost(app: WindowParts, mode: TabsMode, notes: Notes): TabsHost {
  const { attention, canvas, intents, sidebar } = app;
  // An attention signal outranks unsaved work: a card that is both asking and unsaved shows as
  // asking. The search for unsaved work covers all boards in memory, since only an id is given.
  const status = (id: string): CardStatus | null => {
    const signal = attention.state.signal(id);
    if (signal) return signal.kind;
    return [...canvas.boards.values()].some((board) => board.isUnsaved(id)) ? 'unsaved' : null;
  };
  return {
    canvas,
    intent: (board, intent) => intents.send(board, intent),
    status,
    cardIcon: tabCardIcon,
    serverName,
    placeText,
    paneItems: (board, card) => paneItems(app, notes, board, card),
    tabMenu: (board, card, at) => void tabMenu(app, mode, board, card, at).catch(report),
    newTab: (kind) => newTab(app, kind),
    closeCards: (board, cards) => mode.close(board, cards),
    // Does nothing when no board is shown or the board has no touch handler.
    used: (card) => canvas.current?.onTouch?.(card),
    typed: (card) => attention.clear(card),
    sidebarHidden: () => sidebar.sidebar.hidden,
    floatingRight: () => sidebar.sidebar.floatingRight,
    leftInset: () => canvas.areas.leftInset,
    togglePalette: () => app.serverPalette.toggle(),
    setView: (view) => mode.setView(view),
    // Three conditions in this order: the feature is on, a board is shown, and its stored view
    // asks for tabs. The null check has to precede the read of the store.
    showsTabs: () => has('tabs') && canvas.current !== null && showsTabs(canvas.current.store.view),
  };
}
