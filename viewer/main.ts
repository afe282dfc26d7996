// One file beside its tree, or inside its card, as a page of its own: read with its colours, as a diff, or edited. The
// window reads and writes the file; the page keeps the person's edit and says when it has one.
//
//   link       the way to the window and back        text-edit   which edit is unsaved, and what a save is about
//   pane       puts the page together                text-view   the editor; diff-view  what changed
//   head       the bar over the file                 find-panel, ask-box, conflict-bar, notice
import { followTheme, reportErrors } from '../src/framed/window-link.ts';
import { hearCalls, post, relayToWindow } from './link.ts';
import { Pane } from './pane.ts';
import { LOCALE } from './texts.ts';

reportErrors(post);
document.documentElement.lang = LOCALE;
followTheme();
relayToWindow();
const pane = new Pane();
document.body.append(pane.el);
hearCalls(pane.calls);
post({ type: 'ready' });
requestIdleCallback(() => pane.rehearse());
