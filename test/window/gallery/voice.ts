/*
 * Opens the settings' page about the voice with a chosen key, or none, and brings one part of it
 * into view. The key is stored before the page is opened. Some screens then press a button and
 * wait for the answer, which comes from the test's own voice service.
 */
import type { Page } from 'playwright';
import { GOOD_KEY } from '../../voice-service.ts';
import { settingsPage } from './settings.ts';
import type { Screens, Stage } from './stage.ts';

/** The settings' page about the voice, with this key in the vault and this part of it in view. */
async function voicePage(stage: Stage, key: string | null, name?: string): Promise<Page> {
  await stage.app.ask('voice.key.set', { key });
  const page = await settingsPage(stage, 'voice');
  if (name) await page.locator(`[name=${name}]`).evaluate((el) => el.scrollIntoView({ block: 'center' }));
  return page;
}

/**
 * The key is already stored; saving it from the page is what brings up the words about whether it
 * works.
 */
async function tested(stage: Stage, key: string): Promise<Page> {
  const page = await voicePage(stage, key);
  await page.locator('[name=voice-key-save]').click();
  await page.locator('.voice-key-words').waitFor();
  return page;
}

export const voice: Screens = {
  'voice-settings-new': (stage) => voicePage(stage, null),
  'voice-settings-works': (stage) => tested(stage, GOOD_KEY),
  'voice-settings-refused': (stage) => tested(stage, 'outra'),
  'voice-settings-polish': (stage) => voicePage(stage, GOOD_KEY, 'voice-fallback'),
  'voice-settings-answer': async (stage) => {
    const page = await voicePage(stage, GOOD_KEY, 'voice-restore');
    await page.locator('[name=voice-test]').press('Enter');
    await page.locator('.voice-test-text').waitFor();
    return page;
  },
  'voice-settings-anywhere': async (stage) => {
    const page = await voicePage(stage, GOOD_KEY);
    const toggle = page.locator('[name=voice-anywhere]');
    // The setting may still be on from an earlier picture, and another click would turn it off.
    if ((await toggle.getAttribute('aria-checked')) === 'false') await toggle.click();
    // A trial goes through all the checks before a click but does not click.
    await page.locator('[name=voice-anywhere-allow]').click({ trial: true }); // scrolls to it, also when it is drawn anew
    return page;
  },
  'voice-settings-hint': (stage) => voicePage(stage, null, 'voice-restore'),
};
