import { AnnouncementsController } from '../../announcements/controller.ts';
import type { App } from '../../app.ts';
import { api } from '../../base/api.ts';
import { native } from '../../base/native.ts';
import { PAGES } from '../../settings/panel.ts';

export function announcementsController(app: App, covered: () => boolean): AnnouncementsController {
  return new AnnouncementsController({
    request: api.request,
    covered,
    openSettings: (page) => app.settings.open(PAGES.find((one) => one === page)),
    openExternal: (address) => void native().openExternal(address),
    changed: () => {}, // no page of the settings shows them yet
  });
}
