/*
 * Brings the sidebar, its menus and the attention panel into their different states, starting from
 * the Shop workspace each time. A screen that answers a locator asks for a closer look at that
 * part; one that answers nothing leaves it at the whole window.
 */
import type { Screens } from './stage.ts';

export const sidebar: Screens = {
  'sidebar-filter': async (stage) => {
    await stage.show('Shop');
    await stage.page.locator('aside.sidebar input').first().fill('s');
    return stage.page.locator('aside.sidebar');
  },
  'sidebar-hidden': async (stage) => {
    await stage.show('Shop');
    await stage.do('toggleSidebar');
    // The toggle counts on a visible sidebar, which the stage's rest brings back after a picture.
    await stage.still();
  },
  'sidebar-picker': async (stage) => {
    await stage.show('Shop');
    await stage.do('toggleSidebar');
    await stage.still();
    await stage.page.locator('.picker-capsule').click();
  },
  'workspace-menu': async (stage) => {
    await stage.show('Shop');
    return stage.menuOf(stage.page.locator('aside.sidebar .side-row', { hasText: 'Shop' }).first());
  },
  'server-menu': async (stage) => {
    await stage.show('Shop');
    // No first() here: the click fails if more than one row matches.
    return stage.menuOf(stage.page.locator('aside.sidebar .side-row', { hasText: 'Areia' }));
  },
  'sidebar-archived': async (stage) => {
    await stage.show('Shop');
    const fold = stage.page.locator('.side-fold').last();
    // Clicked only while folded, because a click on an open fold could close it.
    if ((await fold.getAttribute('aria-expanded')) === 'false') await fold.click();
    return stage.page.locator('aside.sidebar');
  },
  now: async (stage) => {
    await stage.show('Shop');
    await stage.do('overview');
    await stage.page.locator('.attn-panel').waitFor();
    return stage.page.locator('.attn-panel');
  },
};
