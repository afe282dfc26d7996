/*
 * Opens the menus of cards, groups and the canvas, and the two palettes. Card menus build on each
 * other: one helper shows the workspace and opens the menu of a tab, the next hovers an item of it
 * to unfold a submenu. The palettes come by key action and are searched through the page's
 * keyboard, so they must hold the focus before anything is typed.
 */
import type { Locator } from 'playwright';
import type { Screens, Stage } from './stage.ts';

async function cardMenu(stage: Stage, title: string): Promise<Locator> {
  await stage.show('Shop');
  return stage.menuOf(await stage.app.tab(title));
}

/**
 * Answers the locator of the outer menu, taken before the hover. `name` goes unquoted into the
 * selector, so it has to be a plain identifier such as `link-to`.
 */
async function submenu(stage: Stage, title: string, name: string): Promise<Locator> {
  const menu = await cardMenu(stage, title);
  await stage.page.locator(`.kest-menu [name=${name}]`).hover();
  await stage.page.waitForTimeout(250);
  return menu;
}

export const menus: Screens = {
  'menu-agent': (stage) => cardMenu(stage, 'Menu'),
  'menu-shell': (stage) => cardMenu(stage, 'Tests'),
  'menu-link-to': (stage) => submenu(stage, 'Menu', 'link-to'),
  'menu-unlink': (stage) => submenu(stage, 'Menu', 'unlink-from'),
  'menu-move': (stage) => submenu(stage, 'Menu', 'move'),
  'menu-account': (stage) => submenu(stage, 'Menu', 'account'),
  'menu-agent-commands': (stage) => submenu(stage, 'Server', 'agent-commands'),
  role: async (stage) => {
    const menu = await cardMenu(stage, 'Menu');
    await menu.locator('[name=role]').click();
    return stage.sheet('role');
  },
  'menu-several': async (stage) => {
    await stage.show('Shop');
    // The menu is then opened on 'Tests', which is one of the selected cards, so it speaks for the
    // selection.
    await stage.select('Menu', 'Cart', 'Tests');
    return stage.menuOf(await stage.app.tab('Tests'));
  },
  'menu-folder': (stage) => cardMenu(stage, 'Database migrations of the shop'),
  'menu-group': async (stage) => {
    await stage.show('Shop');
    return stage.menuOf(stage.page.locator('.group-badge').first());
  },
  'menu-canvas': async (stage) => {
    await stage.show('Website');
    const { width, height } = stage.page.viewportSize()!;
    // Aims at the canvas below the cards: at 1440 × 900 the click lands on 720, 780 and at 1000 ×
    // 640 on 500, 520. A card placed there would show its own menu instead.
    await stage.page.mouse.click(width / 2, height - 120, { button: 'right' });
    return stage.page.locator('.kest-menu');
  },
  palette: async (stage) => {
    await stage.show('Shop');
    await stage.do('palette');
    return stage.page.locator('.palette.panel');
  },
  'palette-nothing': async (stage) => {
    await stage.show('Shop');
    await stage.do('palette');
    await stage.page.keyboard.type('zzz');
    return stage.page.locator('.palette.panel');
  },
  'server-palette': async (stage) => {
    await stage.show('Shop');
    await stage.do('serverPalette');
    const palette = stage.page.locator('.server-palette');
    await palette.waitFor();
    return palette;
  },
  'server-palette-search': async (stage) => {
    // Run for its effect alone: it returns once the palette is visible, and its locator is
    // dropped.
    await menus['server-palette']!(stage);
    await stage.page.keyboard.type('da');
    await stage.page.waitForTimeout(200);
    return stage.page.locator('.server-palette');
  },
};
