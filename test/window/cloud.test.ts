/*
 * Takes one cloud account from its creation to its first use by an agent. The account is made by
 * keys and clicks, its card is connected to an agent's terminal, and a command typed to that agent
 * waits until it is allowed. It is a single test because each step needs what the last one left,
 * such as the account's card id for the connection. The labels looked up are Portuguese, in line
 * with the `LANG` given at the start.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { CloudHome } from '../cloud-home.ts';
import { WholeApp } from './whole-app.ts';

// From a new account to an agent's command that the person allows; small programs stand in for the provider's tool and the agent.

const home = new CloudHome();
let app: WholeApp;
let workspace: string;

beforeAll(async () => {
  app = await WholeApp.start({ env: { ...home.env, KEST_LANG: '', LANG: 'pt_BR.UTF-8' } });
  workspace = await app.firstWorkspace('Loja');
});
afterAll(async () => {
  await app?.stop();
  await home.dispose();
});

test('an account is made, joined to an agent, and asks before the agent uses it', async () => {
  const { page } = app;
  await app.until('__kest.cloud().enabled');
  await page.keyboard.press('Control+Shift+Space');
  await page.keyboard.press('KeyU');
  const panel = page.getByRole('dialog', { name: 'Contas na nuvem' });
  await panel.getByRole('button', { name: 'Nova conta' }).click();
  const sheet = page.locator('[data-sheet=cloud-account]');
  await sheet.locator('[name=name]').fill('ACME');
  await sheet.locator('[name=login-google]').click();
  // The address appears in the sheet once the login has come through; confirming waits for it.
  await sheet.getByText('ana@acme.com').first().waitFor();
  await sheet.locator('[name=confirm]').click();
  await app.until(`__kest.cards().some((card) => card.title === 'ACME')`);
  const { id: account } = await app.card('ACME');

  const frame = { x: -700, y: 0, w: 600, h: 360 };
  const target = { kind: 'local' } as const;
  const [agent] = await app.send(workspace, [{ kind: 'createTerminal', frame, target, title: 'Ana', agent: 'claude' }]);
  await app.send(workspace, [{ kind: 'connectNodes', from: agent!, to: account, connectionKind: 'context' }]);
  // The agent prints this line itself, so the command is not typed before the program runs.
  await app.until(`__kest.terminal('${agent}')?.lines.includes('[pronto]')`);
  await app.type(agent!, 'gcloud run deploy site');
  const request = page.locator('[data-sheet=cloud-command]');
  await request.getByText('gcloud run deploy site').waitFor();
  await request.getByRole('button', { name: 'Permitir' }).click();
  // The output names the address that logged in above, which ties the run to this account.
  await app.until(`__kest.terminal('${agent}').lines.some((line) => line.includes('by:ana@acme.com'))`);
  const card = page.locator(`.card[data-id="${account}"]`);
  await expect.poll(() => card.locator('.cloud-command').allTextContents()).toHaveLength(1);
});
