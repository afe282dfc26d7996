// Runs before every page and frame that a portal shows. What a browser window does around a page has no window here: its
// menus, lists, questions and notifications are told to the card, which shows them.
import { PORTAL_HEAR, type PortalHears } from '../../shared/portal-link.ts';
import { takeBrowserKeys } from './browser-keys.ts';
import { hold, tellCopies } from './copying.ts';
import { tellCursor } from './cursor.ts';
import { tellDrags } from './drags.ts';
import { FindInPage } from './find.ts';
import { chosen, tellFields } from './fields.ts';
import { tellLocks, unlock } from './locks.ts';
import { tellMenu } from './menu.ts';
import { noticeClicked, tellNotices } from './notices.ts';
import { answered, askFirst } from './permissions.ts';
import { printed, tellPrints } from './printing.ts';
import { canSay } from './say.ts';
import { tellSuggestions } from './suggestions.ts';
import { tellTitle } from './title.ts';

if (canSay && !(PORTAL_HEAR in globalThis)) {
  const find = new FindInPage();
  const hear: PortalHears = {
    answered,
    chosen,
    noticeClicked,
    hold,
    find: (text, forward, fresh) => find.run(text, forward, fresh),
    printed,
    unlock,
  };
  Object.defineProperty(globalThis, PORTAL_HEAR, { value: Object.freeze(hear) });
  tellTitle();
  tellCursor();
  tellDrags();
  tellLocks();
  tellMenu();
  tellFields();
  tellSuggestions();
  tellCopies();
  tellNotices();
  askFirst();
  tellPrints();
  takeBrowserKeys();
}
