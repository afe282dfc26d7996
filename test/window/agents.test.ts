/*
 * Opens agents through the New terminal sheet and checks what each small program reports about its
 * conversation, folder and account. The tests share one window and one home and build on each
 * other: the number of cards grows from test to test, and the second test looks for the
 * conversation that the first one started. They therefore have to run in order and together. Most
 * steps drive the sheet with keys and clicks, then wait on the page's own state through `__kest`.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { AgentHome } from '../agent-home.ts';
import { settingsOf } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// From the New terminal sheet to running agents, here and on a server; small programs stand in for the agents.

const agentHome = new AgentHome();
const { path: home, server } = agentHome;
let app: WholeApp;

beforeAll(async () => {
  await agentHome.open();
  app = await WholeApp.start({ env: agentHome.env });
  await app.firstWorkspace('Loja');
  // Trust needs the fingerprint that the connection test brings back, so the server is saved,
  // tested and trusted in this order.
  await app.run(`(async () => {
    await kestNative.request('server.save', { server: ${JSON.stringify(settingsOf(server))} });
    const { ok } = await kestNative.request('server.test', { id: 'A' });
    await kestNative.request('server.trustHost', { alias: 'areia', fingerprint: ok.hostKey.fingerprint });
  })()`);
  await app.end(); // the next window knows the server from the start
  await app.again();
  await app.until('__kest.current() !== null');
  await app.run(`localStorage.setItem('kest.newSession.chat', 'false')`); // these agents are watched in their terminals
});

afterAll(async () => {
  // `app` is still undefined when the setup failed early, and the agents' home must be cleared
  // away even then.
  await app?.stop();
  await agentHome.dispose();
});

/**
 * Waits until the title field has the focus. Keys pressed sooner could land in the card behind the
 * sheet.
 */
const openSheet = async () => {
  await app.page.keyboard.press('Control+Shift+T');
  await app.page.locator('[data-sheet=new-terminal] [name=title]:focus').waitFor();
};
/**
 * Takes the last match, since the same name can occur more than once while sheets are open.
 */
const press = (name: string) => app.page.locator(`.sheet [name="${name}"]`).last().click();
const fill = (name: string, text: string) => app.page.locator(`.sheet [name="${name}"]`).last().fill(text);

/** What the stand-in in the newest card told when it opened. */
async function opened(count: number): Promise<Record<string, string | undefined>> {
  // `count` is the total number of cards after opening, and the newest one is the last in the
  // list.
  await app.until(`__kest.cards().length === ${count}`);
  const { id } = (await app.cards()).at(-1)!;
  const text = `__kest.terminal('${id}').lines.join('')`;
  // Reads a line such as `[claude new:c1 in:/h/loja of:/h/.claude key` into program, how it began,
  // conversation, folder and account.
  const line = /\[([a-z-]+) (\w+):(\S+) in:(\S+) of:(\S+) key/;
  // The expression goes into the page as source text, so the wait and the reading below use the
  // same pattern.
  await app.until(`${line.toString()}.test(${text})`);
  const [, program, how, conversation, folder, account] = line.exec(await app.run<string>(text))!;
  return { id, program, how, conversation, folder, account };
}

/**
 * Set by the first test and read by the second.
 */
let conversation: string;

test('an agent opens in a new account and a folder, all from the sheet', async () => {
  await openSheet();
  await fill('directory', '~/loja');
  await press('account-add');
  await fill('account-name', 'Trabalho');
  // This Enter only confirms the new account's name. The sheet must show the account before the
  // next Enter, which opens the agent.
  await app.page.keyboard.press('Enter');
  await expect.poll(() => app.page.locator('.sheet [name=account]').textContent()).toBe('Trabalho');
  await app.page.keyboard.press('Enter');
  const agent = await opened(1);
  expect(agent).toMatchObject({
    program: 'claude',
    how: 'new',
    folder: join(home, 'loja'),
    account: join(home, '.claude-trabalho'),
  });
  // The conversation needs something said in it, and the program's echo shows that the words
  // arrived.
  await app.type(agent.id!, 'conserte o menu');
  await app.until(`__kest.terminal('${agent.id}').lines.join('').includes('[heard conserte o menu]')`);
  conversation = agent.conversation!;
});

test('its conversation is listed there, and leads to its card', async () => {
  await openSheet();
  await press('account');
  await app.page.getByRole('menuitem', { name: 'Trabalho' }).click();
  await app.page.locator(`[data-key="${conversation}"]`).click();
  // Choosing a conversation that already has a card changes the button: it leads to that card, and
  // the count stays at 1.
  expect(await app.page.locator('[name=create]').textContent()).toBe('Ir para o cartão');
  await press('create');
  expect(await app.cards()).toHaveLength(1);
});

test('a pasted command line resumes a conversation on a server', async () => {
  await openSheet();
  await press('where');
  await app.page.getByRole('menuitem', { name: 'Areia' }).click();
  await fill('directory', '~/loja');
  await press('account');
  // The first entry is the default account, which the check below finds in `.codex`.
  await app.page.getByRole('menuitem').first().click();
  await fill('command', 'codex');
  await app.page.keyboard.press('Enter');
  const first = await opened(2);
  expect(first).toMatchObject({ program: 'codex', how: 'new', account: join(home, '.codex') });
  await app.type(first.id!, 'pinte a porta');
  await app.until(`__kest.terminal('${first.id}').lines.join('').includes('[heard pinte a porta]')`);

  await openSheet();
  // The pasted line names the conversation of the second card. The third card must report the same
  // one, as `resumed` and no longer `new`.
  await fill('command', `codex resume ${first.conversation}`);
  await app.page.keyboard.press('Enter');
  expect(await opened(3)).toMatchObject({ program: 'codex', how: 'resumed', conversation: first.conversation });
});

test('an agent started by hand is marked, and converted on its card', async () => {
  await openSheet();
  await fill('directory', '~/loja');
  // With Shift, Enter opens a plain terminal, in which the agent is then started by typing its
  // name.
  await app.page.keyboard.press('Shift+Enter');
  await app.until('__kest.cards().length === 4');
  const { id } = (await app.cards()).at(-1)!;
  await app.until(`__kest.terminal('${id}').state === 'live'`);
  await app.type(id, 'claude');
  // Waits for the program to report itself before more is typed, or the words would go to the
  // shell.
  await opened(4);
  await app.type(id, 'troque o rodapé');
  // The card counts as external only after the agent has been spoken to, so this has to be waited
  // for.
  await app.until(`__kest.external().cards['${id}'] === 'claude'`);
  const card = app.page.locator(`.card[data-id="${id}"]`);
  expect(await card.locator('.badge').allTextContents()).toContain('externo');
  await app.run(`__kest.select(['${id}'])`);
  await app.page.locator('[data-action=convert]').click();
  await app.page.locator('[data-sheet=convert] .primary').click();
  await app.until(`__kest.view().nodes.find((node) => node.id === '${id}').terminal.agent === 'claude'`);
  // The badge goes once the card's own record names the agent.
  await expect.poll(() => card.locator('.badge').allTextContents()).toEqual([]);
});

test('a session of the person’s own tmux is brought onto the canvas, and ended from the list', async () => {
  // A detached session made outside the app. `/dev/null` as its configuration keeps the machine's
  // own tmux settings out of the test.
  agentHome.tmux('-f', '/dev/null', 'new-session', '-d', '-s', 'fora', '-c', join(home, 'loja'), 'bash --norc -i');
  await openSheet();
  const row = app.page.locator('[data-session=fora]');
  await row.hover();
  await row.locator('[name=bring]').click();
  await app.until('__kest.cards().length === 5');
  await openSheet();
  await row.hover();
  await row.locator('[name=end]').click();
  await app.page.locator('[data-sheet=end-session] [name=confirm]').click();
  // Ending the session takes its card along, so the count falls from 5 back to 4, and the row
  // leaves the list too.
  await app.until('__kest.cards().length === 4');
  await expect.poll(() => row.count()).toBe(0);
});

test('the person chooses who does the small tasks, and sees whether it can', async () => {
  // The wait is set up before the shortcut is pressed. A window that opened faster would otherwise
  // be missed.
  const opened = app.page.context().waitForEvent('page');
  await app.page.keyboard.press('Control+,');
  const settings = await opened;
  await settings.locator('[name=page-agents]').click();
  const told = () => settings.locator('[data-name=tasks-agent] .settings-status').textContent();
  await expect.poll(told).toContain('Claude Code · Haiku');
  await settings.locator('[name=tasks-agent]').click();
  await settings.getByRole('menuitem', { name: 'Codex' }).click();
  // Codex has no login in this home, and the choice must say so instead of looking ready.
  await expect.poll(told).toBe('Codex · sem login');
  await settings.close();
});

test('right after the start an agent opens in its default account, however long the person’s shell takes', async () => {
  const account = { agent: 'codex', kind: 'subscription', name: 'Obra', folder: '~/.codex-obra', isDefault: true };
  const made = await app.ask<{ account: { id: string } }>('agents.accounts.create', { target: LOCAL, ...account });
  await app.run(`__kest.open('${await app.workspace('Vazio')}')`); // changes elsewhere would bring the accounts sooner
  // An empty workspace makes the count start again from 0, so the agent opened below is node 0.
  await app.until('__kest.cards().length === 0');
  const profile = join(home, '.bash_profile');
  // The delay goes in front of the old profile, which still runs after it. A login shell now takes
  // at least 3 seconds to answer.
  writeFileSync(profile, `sleep 3\n${readFileSync(profile, 'utf8')}`);
  await app.end();
  // The engine outlives the window, so ending the app is not enough to make it forget what it
  // learnt from the shell.
  process.kill(app.enginePid); // the next one has not seen the shell yet
  await app.again();
  await app.until('__kest.current() !== null');
  await openSheet();
  await app.page.getByRole('radio', { name: 'Codex' }).click();
  await app.page.keyboard.press('Enter');
  await app.until('__kest.cards().length === 1');
  // No account was picked in the sheet, so the new default must already be known although the
  // shell is still starting.
  expect(await app.run('__kest.view().nodes[0].terminal.account')).toBe(made.account.id);
});
