import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { AgentHome } from '../agent-home.ts';
import { StandInInhibitor } from '../stand-in-inhibitor.ts';
import { WholeApp } from './whole-app.ts';

// The computer stays awake while an agent works, with the lid as the person wants it, and not a moment longer than the app
// lives. Small programs stand in for the agent and for the one that asks the system.

const agentHome = new AgentHome();
const system = new StandInInhibitor();
let app: WholeApp;

beforeAll(async () => {
  await agentHome.open();
  app = await WholeApp.start({ env: { ...agentHome.env, KEST_SYSTEMD_INHIBIT: system.program } });
});

afterAll(async () => {
  // The app goes first, since it still uses the other two.
  await app?.stop();
  await agentHome.dispose();
  system.dispose();
});

/**
 * Polls, because a lock is taken and let go by another process some time after the action.
 */
const locks = () => expect.poll(() => system.locks);

async function energyPage(): Promise<Page> {
  // Listening starts before the key is pressed, or the new page could open unnoticed.
  const opened = app.page.context().waitForEvent('page');
  await app.page.keyboard.press('Control+,');
  const settings = await opened;
  await settings.locator('[name=page-energy]').click();
  return settings;
}

test('an agent at work keeps the computer awake, and a killed app lets it sleep', async () => {
  const shop = await app.firstWorkspace('Loja');
  const frame = { x: 0, y: 0, w: 440, h: 300 };
  const target = { kind: 'local' } as const;
  const [card] = await app.send(shop, [
    { kind: 'createTerminal', title: 'Menu', agent: 'claude', target, directory: '~/loja', frame },
  ]);
  await app.until(`__kest.terminal('${card}')?.lines.join('').includes('lamp')`);
  // An agent that has started but has nothing to do holds no lock.
  expect(system.locks).toEqual([]);
  await app.type(card!, 'work 120000');
  await locks().toEqual(['sleep:idle']);

  const settings = await energyPage();
  const line = (name: string) => settings.locator(`[data-name=${name}]`);
  await expect.poll(() => line('awake-status').textContent()).toBe('Acordado: um agente trabalhando.');
  await settings.locator('[name=awake-lid]').click();
  await locks().toEqual(['sleep:idle:handle-lid-switch']);
  await expect.poll(() => line('lid-status').getAttribute('data-state')).toBe('on');
  await settings.locator('[name=awake-test]').click();
  await expect.poll(() => line('awake-test-result').getAttribute('data-state')).toBe('on');
  await settings.locator('[name=awake-off]').click();
  await locks().toEqual([]);
  await expect.poll(() => settings.locator('.settings-section[inert]').count()).toBe(2);
  await settings.locator('[name=awake-always]').click();
  await locks().toEqual(['sleep:idle:handle-lid-switch']);

  // A killed app cannot let go of anything itself, so the lock has to end without its help.
  await app.end('SIGKILL');
  await locks().toEqual([]);
  await app.again();
  // The choice made before the kill was kept.
  await locks().toEqual(['sleep:idle:handle-lid-switch']);
  await app.quit();
  // Not polled: the lock must be gone by the time `quit` returns.
  expect(system.locks).toEqual([]);
  await app.again();
});
