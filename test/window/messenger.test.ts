/*
 * Runs a local messenger site in a portal card, joins an agent's terminal to it and checks what
 * the agent's commands print and return at each level of permission. The one test walks through
 * these levels in order: no access, reading, a single message, free control, a batch, sending
 * blocked, and no access again. Each step starts from the setting that the step before has left.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { CloudHome } from '../cloud-home.ts';
import { MessengerSite } from '../messenger-site.ts';
import { WholeApp } from './whole-app.ts';

// An agent uses the messenger in a web page, as far as the person lets it. The site has a stand-in.

const home = new CloudHome(); // with an agent that runs what it is told
/**
 * The first message holds markup and a shell substitution, to see that both come out of the
 * terminal as plain text. The second chat is there for the batch.
 */
const site = new MessengerSite([
  { id: '5511911111111@c.us', name: 'Bia', messages: [{ from: 'Bia', text: '<img src=x onerror=alert(1)> $(kest)' }] },
  { id: '5511922222222@c.us', name: 'Caio', messages: [] },
]);
let host: string;
let app: WholeApp;

beforeAll(async () => {
  // The site starts first, because its host goes into the environment of the app.
  host = await site.start();
  const env = { ...home.env, KEST_WHATSAPP_TEST_HOST: host, KEST_LANG: '', LANG: 'pt_BR.UTF-8' };
  app = await WholeApp.start({ env });
});
afterAll(async () => {
  await app?.stop();
  site.stop();
  await home.dispose();
});

test('an agent reads and sends messages only where, and as far as, the person agrees', async () => {
  const workspace = await app.firstWorkspace('Loja');
  const [agent, portal] = await app.send(workspace, [
    { kind: 'createTerminal', frame: { x: -800, y: 0, w: 750, h: 500 }, target: LOCAL, title: 'Ana', agent: 'claude' },
    { kind: 'createPortal', frame: { x: 0, y: 0, w: 500, h: 500 }, target: LOCAL, url: `http://${host}/` },
  ]);
  await app.send(workspace, [{ kind: 'connectNodes', from: agent!, to: portal!, connectionKind: 'context' }]);
  // One string with line breaks lets a pattern with the `s` flag reach from a message to the exit
  // code below it.
  const printed = async () => (await app.run<string[]>(`__kest.terminal('${agent}')?.lines ?? []`)).join('\n');
  const shows = (text: string | RegExp) => expect.poll(printed).toMatch(text);
  // Clears the screen and waits until the last exit code is gone, so that a match cannot come from
  // the command before. The typed `[$?]` has no digit and does not match; the printed `[0]` or
  // `[1]` does.
  const run = async (command: string) => {
    await app.type(agent!, 'clear');
    await expect.poll(printed).not.toMatch(/\[\d]/); // the answer before has gone
    await app.type(agent!, `kest ${command}; echo "[$?]"`);
  };
  await shows('[pronto]');
  await app.until(`__kest.cards().some(({ title }) => title === 'WhatsApp')`);

  // Without permission the general portal commands are refused as well, scripts included.
  for (const command of ['portal chats', 'portal text', 'portal cookies', `portal eval 'document.body.innerText'`]) {
    await run(command);
    await shows(/the person does not let agents use this WhatsApp.*\[1]/s);
  }
  await app.cardMenu('WhatsApp', 'Deixar agentes ligados usarem este WhatsApp');
  await run('whatsapp chats');
  await shows(/5511911111111@c\.us {2}Bia {2}\(1 unread\)/);
  // The chat is found although its name is written in small letters.
  await run('whatsapp messages bia');
  await shows('<- Bia: <img src=x onerror=alert(1)> $(kest)');

  const sheet = app.page.locator('[data-sheet=agent-command]');
  await run(`portal send Bia 'Oi, tudo bem?'`);
  await sheet.getByText('Ana quer mandar uma mensagem no WhatsApp').waitFor();
  expect(await sheet.locator('.request-command').textContent()).toBe('Bia (+5511911111111)\n\nOi, tudo bem?');
  await sheet.getByRole('button', { name: 'Mandar' }).click();
  await shows(/sent to Bia.*\[0]/s);
  await run('portal text');
  await shows('Oi, tudo bem?');

  // The permission to use the messenger does not cover clicking in it, which has a question of its
  // own.
  await run('portal click pre');
  await sheet.getByText('Ana quer controlar o WhatsApp livremente').waitFor();
  await sheet.getByRole('button', { name: 'Recusar' }).click();
  await shows(/the person refused it.*\[1]/s);

  // There is no chat for the third name. The sheet therefore speaks of 2 messages, and the answer
  // tells who was left out.
  const list = ['Bia', 'Caio', 'Davi'].map((chat) => ({ chat, text: `Olá, ${chat}` }));
  await run(`portal batch '${JSON.stringify(list)}'`);
  const batch = app.page.locator('[data-sheet=whatsapp-batch]');
  await batch.getByText('Ana quer disparar 2 mensagens no WhatsApp').waitFor();
  expect(await batch.locator('.request-command').textContent()).toMatch(/Olá, Bia.*Olá, Caio.*Davi/);
  await batch.getByRole('button', { name: 'Disparar' }).click();
  await shows(/2 messages go out.*left out: Davi/s);
  // The agent has its answer while the messages are still going out, so the person can stop the
  // batch after the first of two.
  const row = app.page.locator('.pt-sending .pt-download');
  await row.getByText('1 de 2').waitFor();
  await row.getByRole('button', { name: 'Parar' }).click();
  await row.getByText('Disparo de Ana parado').waitFor();

  await app.cardMenu('WhatsApp', 'Envio pelos agentes', 'Bloqueado');
  await run(`portal send Bia 'Mais uma'`);
  await shows(/lets agents read this WhatsApp, and not send messages.*\[1]/s);
  // The same menu entry takes the permission back, and now reading is refused too.
  await app.cardMenu('WhatsApp', 'Deixar agentes ligados usarem este WhatsApp');
  await run('portal messages Bia');
  await shows(/does not let agents use this WhatsApp.*\[1]/s);
});
