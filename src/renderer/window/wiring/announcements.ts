import { AnnouncementsController } from '../../announcements/controller.ts';
import { api } from '../../base/api.ts';
import { native } from '../../base/native.ts';
import { PAGES } from '../../settings/panel.ts';
import type { Parts } from '../parts.ts';

export function announcementsController(app: Parts<'settings'>, covered: () => boolean): AnnouncementsController {
  return new AnnouncementsController({
    request: api.request,
    covered,
    openSettings: (page) => app.settings.open(PAGES.find((one) => one === page)),
    openExternal: (address) => void native().openExternal(address),
    changed: () => {}, // no page of the settings shows them yet
  });
}
