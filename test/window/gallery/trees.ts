/*
 * Shows file trees in the Files workspace, together or one at a time at its own size, and the
 * sheet for a new tree in Website. The trees' titles are the names of their folders.
 */
import type { Locator } from 'playwright';
import type { Screens, Stage } from './stage.ts';

/** One tree at its own size. */
async function tree(stage: Stage, title: string): Promise<Locator> {
  await stage.show('Files');
  return stage.near((await stage.app.card(title)).id);
}

export const trees: Screens = {
  trees: (stage) => stage.show('Files'),
  'tree-changes': async (stage) => {
    const card = await tree(stage, 'loja');
    const folder = card.locator('.ft-row', { hasText: 'src' }).first();
    // Fewer than seven rows is taken to mean that src is still folded; a click on an open folder
    // would fold it again.
    if ((await card.locator('.ft-row').count()) < 7) await folder.click();
    await card.locator('.ft-row', { hasText: 'coupon' }).waitFor();
    return card;
  },
  'tree-empty': (stage) => tree(stage, 'empty'),
  'tree-missing': (stage) => tree(stage, 'gone'),
  'tree-menu': async (stage) => {
    const card = await tree(stage, 'loja');
    await card.locator('.ft-row', { hasText: 'package' }).click();
    return stage.menuOf(card.locator('.ft-row', { hasText: 'package' }));
  },
  'tree-new': async (stage) => {
    await stage.show('Website');
    await stage.app.run(`__kest.setTool('fileTree')`);
    const { width, height } = stage.page.viewportSize()!;
    // With the tool set, a click on the canvas asks for the new tree. It lands in the middle, 120
    // pixels above the lower edge.
    await stage.page.mouse.click(width / 2, height - 120);
    await stage.sheet().waitFor();
    return stage.sheet();
  },
};
