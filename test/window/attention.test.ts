/*
 * Starts the whole app once, with an agent home that supplies its environment, and plays a person
 * who works in two workspaces, Loja and Infra. Cards are created by intents, their programs get
 * typed words, and what comes of it is read through the page's __kest object. The two tests share
 * one app and run in order: the second finds Menu and Carrinho, made by the first, by their
 * titles. Nearly every step waits for a state of the page before the next acts, because terminals
 * print in their own time.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Intent } from '../../src/shared/intents.ts';
import { AgentHome } from '../agent-home.ts';
import { WholeApp } from './whole-app.ts';

// From an agent that works to the person who goes to it; small programs stand in for the agents.

const agentHome = new AgentHome();
let app: WholeApp;
let shop: string;
let infra: string;

beforeAll(async () => {
  await agentHome.open();
  app = await WholeApp.start({ env: agentHome.env });
  shop = await app.firstWorkspace('Loja');
  infra = await app.workspace('Infra');
});

afterAll(async () => {
  await app?.stop();
  await agentHome.dispose();
});

/**
 * Cards are 440 wide, so callers step x by 460 to keep a gap of 20 between neighbours.
 */
const agent = (title: string, agent: string, x: number): Intent => ({
  ...{ kind: 'createTerminal', title, agent, target: { kind: 'local' }, directory: '~/loja' },
  frame: { x, y: 0, w: 440, h: 300 },
});
const bell = () => app.page.locator('button.bell');
const panel = () => app.page.locator('.attn-panel');
/**
 * Returns the source of an expression, which until evaluates in the page. The lines are joined
 * with nothing between them, so a word that wraps at the edge of a narrow card is still found.
 */
const heard = (card: string) => `__kest.terminal('${card}')?.lines.join('').includes('lamp')`;

test('cards of two workspaces ask and finish, and the person goes to the one that waits longest', async () => {
  const [menu, cart, tests] = await app.send(shop, [
    agent('Menu', 'claude', 0),
    agent('Carrinho', 'codex', 460),
    agent('Testes', 'claude', 920),
  ]);
  for (const card of [menu, cart, tests]) await app.until(heard(card!));
  await app.run(`__kest.open('${infra}')`);
  const [deploy] = await app.send(infra, [agent('Deploy', 'codex', 0)]);
  await app.until(heard(deploy!));
  // Deploy asks first, and its alert is awaited from the other workspace before anything else is
  // typed; the order of the rows checked later rests on this.
  await app.type(deploy!, 'ask');
  await app.run(`__kest.open('${shop}')`);
  await app.until(`__kest.attention().some((alert) => alert.node === '${deploy}')`);
  // The longer work is still going on when the test ends, while the one with 5000 finishes: that
  // makes three alerts and one working card.
  await app.type(tests!, 'work 60000');
  await app.type(menu!, 'ask');
  await app.type(cart!, 'work 5000');
  await app.run('__kest.select([])');
  await app.until(`__kest.attention().length === 3 && __kest.workingCards().length === 1`);
  await app.until(`__kest.effects().sounds === 3 && __kest.effects().badges.at(-1) === 3`);

  expect(await bell().getAttribute('aria-label')).toBe('Agora (Ctrl⇧O): 3 precisam de você · 1 rodando');
  await app.page.locator('#viewport').focus();
  await app.page.keyboard.press('Control+Shift+KeyO');
  // Those who wait come first, the oldest on top, and Testes, which needs nobody, stands last.
  expect(await panel().locator('.now-row .what').allTextContents()).toEqual(['Deploy', 'Menu', 'Carrinho', 'Testes']);
  expect(await panel().locator('.why').allTextContents()).toEqual([
    'Pediu permissão',
    'Pediu permissão',
    'Terminou: ok',
    'Trabalhando no terminal',
  ]);
  // The digit picks the third row, Carrinho. Going there settles its alert, so three become two.
  await app.page.keyboard.press('3');
  await app.until(`__kest.terminal('${cart}').focused && __kest.attention().length === 2`);

  await app.page.keyboard.press('Control+Shift+Space');
  await app.page.keyboard.press('j');
  await app.until(`__kest.current().id === '${infra}' && __kest.terminal('${deploy}').focused`);
  await app.until(`__kest.attention().map(({ node }) => node).join() === '${menu}'`);

  // The listener must stand before the reload is asked for, or the event could pass unheard.
  const loaded = app.page.waitForEvent('load');
  await app.run('void setTimeout(() => kestNative.reload())');
  await loaded;
  await app.until(`__kest.workingCards().join() === '${tests}'`);
});

test('an Enter that follows a closed terminal reaches no agent that works or asks', async () => {
  const { keyboard } = app.page;
  const idOf = (title: string) => app.run<string>(`__kest.cards().find((card) => card.title === '${title}').id`);
  const close = async (card: string) => {
    await app.run(`__kest.focusCard('${card}')`);
    // The close waits for a terminal that has the keyboard and has been quiet for a while, so that
    // no late output mixes with the keys.
    await app.until(`__kest.terminal('${card}').focused && __kest.terminal('${card}').quiet > 3000`);
    await keyboard.press('Control+Shift+KeyW');
    await app.until(`!__kest.view().nodes.some(({ id }) => id === '${card}')`);
    // Enter comes right after the card has left the view, just when the keyboard passes on to a
    // neighbour.
    await keyboard.press('Enter');
  };
  await app.run(`__kest.open('${shop}')`);
  const [menu, cart] = [await idOf('Menu'), await idOf('Carrinho')];
  const [first, rest] = await app.send(shop, [agent('Antes', 'claude', -460), agent('Resto', 'claude', 1380)]);
  await app.until(`${heard(first!)} && ${heard(rest!)}`);
  await close(cart);
  await app.until(`__kest.terminal('${rest}').focused || __kest.terminal('${first}').focused`);

  await app.run(`__kest.setView('tabs')`); // where the next tab is the only one to have the keyboard
  await close(first!);
  await app.until(`__kest.terminal('${menu}').focused`);
  await app.type(menu, 'sim');
  await app.until(`__kest.terminal('${menu}').lines.join('').includes('[heard sim]')`);
  // An Enter that got through would have shown as an empty "[heard ]". Since "sim" was typed later
  // and its echo is already there, the absence means something.
  expect(await app.run(`__kest.terminal('${menu}').lines.join('')`)).not.toContain('[heard ]');
});
