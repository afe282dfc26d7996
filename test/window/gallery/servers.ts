/*
 * Walks through adding, testing and editing servers. The helpers stack up: one opens the panel for
 * adding, the next picks an entry of it and waits for its sheet, and a third fills in the form and
 * tests it until the question about the host key appears. A test leaves a server behind under the
 * name 'Sand', so the screens that run one put its removal into `stage.after`.
 */
import type { Locator } from 'playwright';
import { SSHServer } from '../../ssh-server.ts';
import type { Screens, Stage } from './stage.ts';

/**
 * The section is known by the row of the local machine inside it. The click needs that section to
 * hold a single icon button.
 */
async function addPanel(stage: Stage): Promise<Locator> {
  await stage.show('Shop');
  await stage.page
    .locator('section', { has: stage.page.locator('[data-key=local]') })
    .locator('.icon-button')
    .click();
  return stage.page.locator('.server-add-panel');
}

async function adding(stage: Stage, name: string): Promise<Locator> {
  await addPanel(stage);
  await stage.page.locator(`[name=${name}]`).click();
  await stage.sheet().waitFor();
  return stage.sheet();
}

/** A new server whose connection is tried. */
async function askedForKey(stage: Stage, { host, port, user }: SSHServer): Promise<Locator> {
  const sheet = await adding(stage, 'new-server');
  // Each key is also the name of its field, and the port becomes text because `fill` takes
  // strings.
  for (const [name, text] of Object.entries({ name: 'Sand', host, port: String(port), user, password: 'x' })) {
    await sheet.locator(`[name=${name}]`).fill(text);
  }
  await sheet.locator('[name=test]').click();
  stage.after = async () => {
    // Looked up when the cleanup runs, as the id is not known here. If no server has the name by
    // then, reading `id` throws.
    const id = await stage.app.run(`__kest.servers().find(({ name }) => name === 'Sand').id`);
    await stage.app.ask('server.remove', { id });
  };
  const question = stage.sheet('host-key');
  await question.waitFor();
  return question;
}

export const servers: Screens = {
  'server-add': addPanel,
  'server-new': (stage) => adding(stage, 'new-server'),
  'server-group': (stage) => adding(stage, 'new-group'),
  'server-import': (stage) => adding(stage, 'import'),
  'server-problem': async (stage) => {
    const sheet = await adding(stage, 'new-server');
    await sheet.locator('[name=name]').fill('Sand');
    // Saved with the name alone, so that the sheet stays open and shows what it lacks.
    await sheet.locator('[name=save]').click();
    return sheet;
  },
  'server-away': async (stage) => {
    const sheet = await adding(stage, 'new-server');
    for (const [name, text] of Object.entries({
      name: 'Sand',
      host: '127.0.0.1',
      port: '1',
      user: 'ana',
      password: 'x',
    })) {
      await sheet.locator(`[name=${name}]`).fill(text);
    }
    // Nothing is expected to answer on port 1 of this machine: the screen is complete only when
    // the test has failed.
    await sheet.locator('[name=test]').click();
    stage.after = async () => {
      const id = await stage.app.run(`__kest.servers().find(({ name }) => name === 'Sand').id`);
      await stage.app.ask('server.remove', { id });
    };
    await sheet.locator('.test-result.failed').waitFor();
    return sheet;
  },
  'server-edit': async (stage) => {
    await stage.show('Shop');
    await stage.page.locator('aside.sidebar .side-row', { hasText: 'Areia' }).click({ button: 'right' });
    // The second item of the menu, counted from zero; the editor has to keep that place.
    await stage.page.locator('.kest-menu-item').nth(1).click();
    await stage.sheet('server-editor').waitFor();
    return stage.sheet('server-editor');
  },
  'server-host-key': (stage) => askedForKey(stage, stage.agents.server),
  'server-new-key': async (stage) => {
    // A server of its own, because its key is changed below and the one of `stage.agents` serves
    // other screens too.
    const server = await new SSHServer().start();
    const question = await askedForKey(stage, server);
    const { after } = stage;
    // First the entry is removed from the list, then the server behind it is shut down.
    stage.after = async () => {
      await after?.();
      await server.dispose();
    };
    // Accepts the first key, so that the later one counts as changed. The test goes on and fails
    // at the password, which shows that this step is over.
    await question.locator('[name=confirm]').click();
    const result = stage.sheet('server-editor').locator('.test-result.failed'); // there is no such password
    await result.waitFor();
    await server.stop();
    server.newHostKey();
    // The form is not filled in again, so the server has to come back at the same address and
    // port.
    await server.start();
    await stage.sheet('server-editor').locator('[name=test]').click();
    // A locator searches anew at each use, so the same one finds the second question.
    await question.waitFor();
    return question;
  },
};
