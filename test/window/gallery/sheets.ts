/*
 * Brings the window to its dialogs, one entry for each picture, and answers the sheet that is
 * worth a closer look. Every screen starts from the Shop workspace, which also clears the
 * selection. The terminal variants share one helper and add a single step to the sheet it opened.
 */
import type { Locator } from 'playwright';
import type { Screens, Stage } from './stage.ts';

async function newTerminal(stage: Stage): Promise<Locator> {
  await stage.show('Shop');
  await stage.do('newTerminal');
  const sheet = stage.sheet('new-terminal');
  // Waits for the title to take the focus, so that a later fill or click does not race the sheet
  // while it is still opening.
  await sheet.locator('[name=title]:focus').waitFor();
  return sheet;
}

export const sheets: Screens = {
  'new-terminal': newTerminal,
  'new-terminal-server': async (stage) => {
    const sheet = await newTerminal(stage);
    await sheet.locator('[name=where]').click();
    await stage.page.getByRole('menuitem', { name: 'Areia' }).click();
    // Nothing on the page is awaited for the chosen server, so a fixed time lets the sheet settle.
    await stage.page.waitForTimeout(600);
    return sheet;
  },
  'new-terminal-where': async (stage) => {
    const sheet = await newTerminal(stage);
    await sheet.locator('[name=where]').click();
    return sheet;
  },
  'new-terminal-command': async (stage) => {
    const sheet = await newTerminal(stage);
    await sheet.locator('[name=command]').fill('codex resume 1f0c9f6e-2c1c-4b7f-9f6e-2c1c4b7f9f6e');
    await stage.page.waitForTimeout(300);
    return sheet;
  },
  'new-terminal-account': async (stage) => {
    const sheet = await newTerminal(stage);
    await sheet.locator('[name=account-add]').click();
    // Without a name this takes the last sheet in the document, which need not be the one the
    // button was in.
    return stage.sheet();
  },
  'new-workspace': async (stage) => {
    await stage.show('Shop');
    await stage.do('newWorkspace');
    return stage.sheet();
  },
  'rename-card': async (stage) => {
    await stage.show('Shop');
    await stage.select('Menu');
    await stage.page.locator('[data-action=rename]').click();
    return stage.sheet();
  },
  'delete-working': async (stage) => {
    await stage.show('Shop');
    await stage.select('Cart');
    await stage.do('deleteSelected');
    // A locator finds nothing by itself, so the wait is what makes sure the sheet is there.
    await stage.sheet().waitFor();
    return stage.sheet();
  },
  'delete-several': async (stage) => {
    await stage.show('Shop');
    await stage.select('Cart', 'Menu', 'Tests');
    await stage.do('deleteSelected');
    await stage.sheet().waitFor();
    return stage.sheet();
  },
  'save-group': async (stage) => {
    await stage.show('Shop');
    await stage.page.locator('.group-badge').first().click();
    await stage.page.locator('[data-action=save-group]').click();
    await stage.sheet('save-group').waitFor();
    return stage.sheet('save-group');
  },
};
