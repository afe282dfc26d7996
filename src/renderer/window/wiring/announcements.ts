/*
 * Connects the announcements controller to the engine's requests, the settings, the external
 * browser and the updates part, and leaves it to the caller to say when the window is covered.
 */
import { AnnouncementsController } from '../../announcements/controller.ts';
import { api } from '../../base/api.ts';
import { currentLanguage } from '../../base/i18n.ts';
import { native } from '../../base/native.ts';
import { changelogURL } from '../../base/site.ts';
import { PAGES } from '../../settings/panel.ts';
import type { Parts } from '../parts.ts';

export function announcementsController(
  app: Parts<'extras' | 'info' | 'settings'>,
  covered: () => boolean,
): AnnouncementsController {
  // Worked out once. Without an address the controller gets no changelog member at all.
  const changelog = changelogURL(currentLanguage(), app.info.version);
  return new AnnouncementsController({
    request: api.request,
    covered,
    // The lookup turns a plain name into a known page; an unknown one becomes undefined.
    openSettings: (page) => app.settings.open(PAGES.find((one) => one === page)),
    openExternal: (address) => void native().openExternal(address),
    ...(changelog && { changelog: () => void native().openExternal(changelog) }),
    changed: () => app.extras.now?.updates.changed(),
  });
}
