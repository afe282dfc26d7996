/*
 * Starts one terminal card with an agent and then moves it between terminal and chat with the same
 * shortcut, writing to it by keyboard and reading the answers from the chat's frame. The single
 * test is one long conversation, so each step builds on the state left by the one before. `app`
 * and `card` are set once in `beforeAll` and used by the small helpers below, which poll because
 * the window, the frame and the agent answer in their own time.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { AgentHome } from '../agent-home.ts';
import { WholeApp } from './whole-app.ts';

// A person speaks with an agent in its card: the real window, page and engine, with a small program in the agent's place.

const agentHome = new AgentHome();
let app: WholeApp;
let card: string;

beforeAll(async () => {
  await agentHome.open();
  app = await WholeApp.start({ env: agentHome.env });
  const workspace = await app.firstWorkspace('Loja');
  const frame = { x: 0, y: 0, w: 760, h: 620 };
  const target = { kind: 'local' } as const;
  const made = { kind: 'createTerminal', frame, target, title: 'Menu', agent: 'claude', directory: '~/loja' } as const;
  // The new card's id comes back from the command. The helpers put it into the expressions that
  // run in the page.
  [card = ''] = await app.send(workspace, [made]);
  await app.until(`__kest.terminal('${card}')?.state === 'live'`);
});

afterAll(async () => {
  await app?.stop();
  await agentHome.dispose();
});

const part = (place: string) => app.page.frameLocator('iframe.chat-frame').locator(place);
const reads = (place: string, text: string) => expect.poll(() => part(place).innerText()).toContain(text);
/** Its turn is over: what is written next begins another one. */
const rests = () => expect.poll(() => part('#status').isVisible()).toBe(false);
const turn = () => app.page.keyboard.press('Control+Shift+KeyJ');
const write = async (text: string) => {
  // The keys go to whatever has the focus, so the card must take it before typing.
  await app.run(`__kest.focusCard('${card}')`);
  await app.page.keyboard.type(text);
  await app.page.keyboard.press('Enter');
};

test('an agent goes from its terminal into the chat and back, but not while it works', async () => {
  await app.run(`__kest.focusCard('${card}')`);
  await turn();
  await app.until(`__kest.chat('${card}')?.ready`);
  await write('rode make test');
  await reads('#dock', 'Rodar este comando?');
  await part('.choices .allow').click();
  await reads('#log', 'Ouvi: rode make test');
  await write('leia a.ts b.ts');
  await reads('#log', 'Leu 2 arquivos');
  await reads('#log', 'Ouvi: leia');
  // The next message has to begin a turn of its own and not join the one that is ending.
  await rests();
  await write('trabalhe pronto');
  await reads('body', 'esc para parar');
  // Written while the agent is still busy, so it must show up as queued.
  await write('isto espera');
  await reads('#log', 'Na fila');
  // Asked for during the work, so the switch is put off until the turn is over.
  await turn();
  await reads('body', 'o terminal abre quando terminar');
  // This file is what the working agent waits for. Once it exists the turn ends, and the postponed
  // switch resumes the agent in the terminal.
  writeFileSync(join(agentHome.path, 'loja/pronto'), '');
  await app.until(`__kest.terminal('${card}').lines.join('').includes('[claude resumed:')`);

  await turn();
  await reads('#log', 'Ouvi: trabalhe pronto');
  await write('de volta');
  await reads('#log', 'Ouvi: de volta');

  // its page goes on in a pane, and stays when other cards stand beside it
  const [note] = await app.send(await app.run('__kest.current().id'), [
    { kind: 'createNote', frame: { x: 800, y: 0, w: 340, h: 300 }, text: '' },
  ]);
  // Changing views moves the card about. The single load checked below shows that the chat's page
  // was never started again.
  for (const view of ['tabs', 'canvas', 'tabs']) await app.run(`__kest.setView('${view}')`);
  await app.run(`__kest.tabsSplit('${note}', '${card}')`);
  await app.run(`__kest.focusCard('${card}')`);
  await app.until(`__kest.chat('${card}').focused`);
  await write('numa aba');
  await reads('#log', 'Ouvi: numa aba');
  expect(await app.run(`[__kest.chat('${card}').loads, __kest.chat('${card}').jsErrors]`)).toEqual([1, []]);
  await turn();
  await app.until(`__kest.terminal('${card}')?.state === 'live'`);
});
