/*
 * Shows the Clouds workspace as a whole, near one card, with its side panel, and with the account
 * sheet. The sheet is reached through the panel, so that screen opens the panel first.
 */
import type { Locator } from 'playwright';
import type { Screens, Stage } from './stage.ts';

async function panel(stage: Stage): Promise<Locator> {
  await stage.show('Clouds');
  await stage.do('cloud');
  const shown = stage.page.locator('.side-panel');
  await shown.waitFor();
  return shown;
}

export const cloud: Screens = {
  clouds: (stage) => stage.show('Clouds'),
  'cloud-card': async (stage) => {
    await stage.show('Clouds');
    const { id, frame } = await stage.app.card('ACME');
    // Centers on the right edge of the card, not its middle, which leaves room beside it.
    await stage.app.run(`__kest.centerOn(${frame.x + frame.w}, ${frame.y + frame.h / 2}, 1)`);
    await stage.still();
    return stage.page.locator(`.card[data-id="${id}"]`);
  },
  'cloud-panel': panel,
  'cloud-account': async (stage) => {
    const shown = await panel(stage);
    await shown.locator('.kest-button, .pill').last().click();
    await stage.sheet('cloud-account').waitFor();
    return stage.sheet('cloud-account');
  },
};
