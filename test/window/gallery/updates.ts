// A new version is there. The test says what the updater would say.
import type { UpdateState } from '../../../src/shared/updates.ts';
import { settingsPage } from './settings.ts';
import type { Screens, Stage } from './stage.ts';

/**
 * The keys are printed as headings, so each language is written the way it names itself.
 */
const NEWS = {
  Português: ['O Maestro monta o próprio time de agentes', 'A voz também escreve em outros programas'],
  English: ['The Maestro puts together its own team of agents', 'The voice also writes into other programs'],
  Español: ['El Maestro arma su propio equipo de agentes', 'La voz también escribe en otros programas'],
};
/**
 * Joins the three languages into one piece of HTML, each a heading followed by a list with its two
 * items.
 */
const notes = Object.entries(NEWS)
  .map(([language, items]) => `<h2>${language}</h2><ul>${items.map((item) => `<li>${item}</li>`).join('')}</ul>`)
  .join('');

const READY: UpdateState = { state: 'ready', version: '1.4.0', notes, onQuit: true };

/**
 * Pushes the state to the page as the main process would, and leaves behind how to take it back.
 */
async function told(stage: Stage, state: UpdateState): Promise<void> {
  await stage.tell('update:state', state);
  // Escape does not withdraw an update, so without this the state would still be there in the next
  // pictures.
  stage.after = () => stage.tell('update:state', { state: 'off', reason: '' });
}

async function noticed(stage: Stage, state: UpdateState) {
  await stage.show('Website');
  await told(stage, state);
  return stage.page.locator('#update-toast');
}

export const updates: Screens = {
  'update-ready': (stage) => noticed(stage, READY),
  'update-failed': (stage) =>
    noticed(stage, {
      ...READY,
      failed: { kind: 'deb', command: 'sudo apt install ~/.config/kestrun/updates/kestrun_1.4.0_amd64.deb' },
    }),
  'update-news': async (stage) => {
    // The notes open from the notice, so the notice has to be told first.
    await (await noticed(stage, READY)).locator('[data-action=notes]').click();
    return stage.sheet('release-notes');
  },
  'update-settings': async (stage) => {
    const page = await settingsPage(stage, 'updates');
    await told(stage, READY);
    // The page is already open when the state arrives; the install button shows that it has taken
    // it in.
    await page.locator('[name=update-install]').waitFor();
    return page;
  },
};
