/*
 * The tests follow one new person: an agent is installed and signed in, the app is ended and
 * started again in the middle of the setup, and a second agent is installed later from the sheet
 * for a new terminal. A single home, given to the app through its environment, outlives these
 * restarts, which is what lets the later tests find the progress and the cards of the earlier
 * ones. They have to run in order.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SetupHome } from '../setup-home.ts';
import { WholeApp } from './whole-app.ts';

// From the first start of a new computer to an agent in a terminal. Stand-ins take the place of installers and agents.

const home = new SetupHome();
let app: WholeApp;

beforeAll(async () => {
  app = await WholeApp.start({ env: { ...home.env, KEST_SETUP_FORCE: '1' } });
});
// The app stops before its home is removed, as it runs on the environment taken from there.
afterAll(async () => {
  await app?.stop();
  await home.dispose();
});

const action = (name: string) => app.page.locator(`[data-action=${name}]`);
/**
 * Waits for the step that is really drawn; while there is no setup yet, the expression is simply
 * not true.
 */
const drawn = (step: string) => app.until(`__kest.setup()?.drawn === '${step}'`);

test('a new person installs an agent, signs in, and opens it', async () => {
  const { page } = app;
  await drawn('welcome');
  expect(await page.locator('.sheet').count()).toBe(0);
  // Elsewhere this opens the sheet for a new terminal, and the next keys the hint. The Enter
  // further down has to lead on to the tools all the same, so none of these keys may get in its
  // way.
  await page.keyboard.press('Control+Shift+KeyT');
  await page.keyboard.press('Control+Shift+Space');
  expect(await page.locator('#leader-hint').isHidden()).toBe(true); // its keys do nothing here
  await page.keyboard.press('Escape');
  await page.keyboard.press('Enter');
  await drawn('tools');

  await page.locator('[data-tool=claude]').getByRole('button', { name: 'Instalar' }).click();
  const asks = `__kest.setup()?.terminal?.text.includes('Continue?')`;
  await app.until(asks);
  const loaded = page.waitForEvent('load');
  // The timer lets this call return before its page goes away; a reload within the call could cut
  // off its own answer. The wait for the load is set up before it.
  await app.run('void setTimeout(() => kestNative.reload())');
  await loaded;
  await app.until(asks); // it goes on in the page that comes after
  // While one installation waits for its answer, another cannot be started.
  expect(await action('install-codex').isDisabled()).toBe(true);
  // The press gives the terminal the keyboard, so that “yes” reaches the installer.
  await page.locator('.setup-terminal-body').click();
  await page.keyboard.type('yes\n');
  await page.locator('[data-tool=claude][data-state=installed]').getByText('2.1.7').waitFor();
  await app.until(`__kest.setup().terminal.state === 'ok'`);

  await action('continue').click();
  await action('signin-claude').click();
  // The sign-in is under way once it can be cancelled, and only then does the browser's part
  // follow.
  await action('cancel-claude').waitFor();
  home.browser();
  await page.getByText('ana@acme.com · Claude Max').waitFor();
});

test('it comes back where it was left, until it is finished', async () => {
  await app.end('SIGTERM');
  await app.again();
  await app.run(`localStorage.setItem('kest.newSession.chat', 'false')`);
  const { page } = app;
  // This is the step where the first test stopped, so the progress has survived the end of the
  // app.
  await drawn('accounts');
  await action('continue').click();
  await drawn('voice');
  await action('continue').click();
  await page.getByText('1 conta conectada').waitFor();
  // Tab has to keep the focus inside the setup and not let it slip to the window behind.
  await page.keyboard.press('Tab');
  expect(await page.locator('#setup :focus').count()).toBe(1);
  await action('quick-agent').click();
  await page.locator('[data-sheet=new-terminal] [name=title]:focus').waitFor();
  await app.until('__kest.setup().status.completed');
  await page.keyboard.press('Enter');
  await app.until(`__kest.cards().length === 1`);
  const [card] = await app.cards();
  await app.until(`__kest.terminal('${card!.id}')?.lines.includes('[claude is open]')`);

  await app.end('SIGTERM');
  await app.again();
  // Waits for the status first, because before it has arrived the setup might count as not shown
  // for the wrong reason.
  await app.until(`__kest.setup()?.status && __kest.current()`);
  expect(await app.run('__kest.setup().shown')).toBe(false);
  await app.until(`document.activeElement.closest('.card')?.dataset.id === '${card!.id}'`); // the person goes on there
});

test('an agent that is missing is offered, installed in a card, and opens by itself', async () => {
  const { page } = app;
  await page.keyboard.press('Control+Shift+KeyT');
  await page.locator('[data-sheet=new-terminal] [name=title]:focus').waitFor();
  await page.locator('.sheet [data-value=codex]').click();
  await page.locator('.sheet [name=title]').fill('Codex da loja');
  await page.keyboard.press('Enter');
  const offer = page.locator('[data-sheet=agent-install]');
  await offer.getByText('O Codex não está instalado em Este computador').waitFor();
  // Declining leads back to the sheet with the title still filled in, so Enter can bring the offer
  // up a second time.
  await offer.locator('[name=cancel]').click();
  await page.locator('[data-sheet=new-terminal] [name=title]:focus').waitFor();
  expect(await page.locator('.sheet [name=title]').inputValue()).toBe('Codex da loja');
  await page.keyboard.press('Enter');
  await offer.getByRole('button', { name: 'Instalar o Codex' }).click();
  await app.until(`__kest.cards().some((card) => card.title === 'Instalando Codex')`);
  // One card is left from the test before, one runs the installation, and the third is the agent
  // that was asked for.
  await app.until(`__kest.cards().length === 3`);
  const codex = (await app.cards()).find(({ title }) => title === 'Codex da loja')!;
  await app.until(`__kest.terminal('${codex.id}')?.lines.includes('[codex is open]')`);
});
