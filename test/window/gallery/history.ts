/*
 * Brings up side panels and sheets about past work, each over a workspace that is shown first. The
 * panels differ just in the key action and the workspace, so one helper serves them all. The
 * sheets are reached by key action, by script or through a menu, and are awaited before their
 * locator goes back to the caller.
 */
import type { Locator } from 'playwright';
import type { KeyAction } from '../../../src/shared/keymap.ts';
import type { Screens, Stage } from './stage.ts';

async function panel(stage: Stage, kind: KeyAction['kind'], workspace = 'Shop'): Promise<Locator> {
  await stage.show(workspace);
  await stage.do(kind);
  const shown = stage.page.locator('.side-panel');
  await shown.waitFor();
  // The wait above ends once the panel is visible; this leaves it time to come to rest.
  await stage.page.waitForTimeout(300);
  return shown;
}

export const history: Screens = {
  history: (stage) => panel(stage, 'history'),
  'history-empty': (stage) => panel(stage, 'history', 'Website'),
  'saved-groups': (stage) => panel(stage, 'savedGroups'),
  'saved-groups-empty': (stage) => panel(stage, 'savedGroups', 'Website'),
  sessions: async (stage) => {
    await stage.show('Shop');
    await stage.do('allSessions');
    await stage.sheet().waitFor();
    await stage.page.waitForTimeout(500);
    return stage.sheet();
  },
  'archived-workspace': async (stage) => {
    await stage.show('Shop');
    // Needs at least one archived workspace: with an empty list, reading `id` throws in the page.
    await stage.app.run(`__kest.openArchived(__kest.history().archived[0].id)`);
    await stage.sheet('archived-workspace').waitFor();
    await stage.page.waitForTimeout(500);
    return stage.sheet('archived-workspace');
  },
  'archive-workspace': async (stage) => {
    await stage.show('Shop');
    await stage.menuOf(stage.page.locator('aside.sidebar .side-row', { hasText: 'Shop' }).first());
    // Chosen by place and not by name, so archiving has to stay the last item of this menu.
    await stage.page.locator('.kest-menu-item').last().click();
    await stage.sheet().waitFor();
    return stage.sheet();
  },
};
