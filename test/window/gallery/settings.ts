/*
 * Opens the settings, which come as a page of their own beside the window, and turns to one of
 * their sections. The screens return that page and not a locator, so it is pictured whole. Two of
 * them also scroll to a part further down.
 */
import type { Page } from 'playwright';
import type { Screens, Stage } from './stage.ts';

export async function settingsPage(stage: Stage, name: string): Promise<Page> {
  await stage.show('Website');
  // Awaited from before the key press: the page could otherwise open before anyone listens, and
  // the wait would never see it.
  const opened = stage.page.context().waitForEvent('page');
  await stage.page.keyboard.press('Control+,');
  const page = await opened;
  await page.locator(`[name=page-${name}]`).click();
  await page.waitForTimeout(300);
  return page;
}

export const settings: Screens = {
  'settings-general': (stage) => settingsPage(stage, 'general'),
  'settings-agents': (stage) => settingsPage(stage, 'agents'),
  'settings-tasks': async (stage) => {
    const page = await settingsPage(stage, 'agents');
    await page.locator('[data-name=tasks-agent]').scrollIntoViewIfNeeded();
    return page;
  },
  'settings-energy': (stage) => settingsPage(stage, 'energy'),
  'settings-portals': (stage) => settingsPage(stage, 'portals'),
  'settings-alerts': (stage) => settingsPage(stage, 'alerts'),
  'settings-doubt': async (stage) => {
    const page = await settingsPage(stage, 'alerts');
    await page.locator('[name=judge-rules]').scrollIntoViewIfNeeded();
    return page;
  },
  'settings-updates': (stage) => settingsPage(stage, 'updates'),
};
