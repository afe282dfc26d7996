/*
 * Builds the object through which the canvas reaches the rest of the window. The functions look up
 * their part of app when they are called, not when the object is made. Work that ends later is
 * started without waiting: the canvas gets nothing back from it, and a failure goes to report.
 */
import { report } from '../../../shared/report.ts';
import { native } from '../../base/native.ts';
import type { CanvasHost } from '../../canvas/host.ts';
import type { WindowParts } from '../parts.ts';
import { cardMenu } from './card-menu.ts';
import { emptyMenu } from './empty-menu.ts';
import { groupMenu } from './groups.ts';

/** What the canvas asks of the window. */
export function canvasHost(app: WindowParts): CanvasHost {
  return {
    intent: (board, intent) => app.intents.send(board, intent),
    changed: () => app.canvasChanged(),
    deleted: (result) => app.deleted(result),
    notice: (text) => app.toasts.show(text),
    cardMenu: (card, at, tab) => void cardMenu(app, card, at, tab).catch(report),
    groupMenu: (group, at) => groupMenu(app, group, at),
    newTabMenu: (card, anchor) => app.folders.newTabMenu(card, anchor),
    emptyMenu: (at) => void emptyMenu(app, at).catch(report),
    copyNodes: (board, ids) => void app.copies.copy(board, ids).catch(report),
    duplicate: (board, ids) => app.copies.duplicate(board, ids),
    paste: () => void app.clipboard.paste().catch(report),
    drawCard: (tool, frame) => app.tools.draw(tool, frame),
    clickSize: (tool) => app.tools.size(tool),
    makesCard: (tool) => app.tools.makes(tool),
    // The text comes after this call has returned, and goes to the terminal that was passed in,
    // whatever has the keyboard by then.
    pastePrimary: (terminal) => {
      native()
        .readSelectionClipboard()
        .then((text) => terminal.input.paste(text))
        .catch(report);
    },
    // While extras.now is unset this does nothing; the call is not kept for later.
    showTab: (card, focus) => app.extras.now?.tabs.screen.activate(card, focus),
    splitTab: (card, beside) => app.extras.now?.tabs.screen.splitBeside(card, beside, 'right'),
    clickThrough: (x, y) => void native().portalClick(x, y).catch(report),
    quickLook: (board, ids) => app.extras.use((extras) => extras.quickLookCards(board, ids)),
    undo: () => app.undo.undo(),
    redo: () => app.undo.redo(),
  };
}
