/*
 * Stages an agent that uses the messenger through `kest whatsapp`, and the sheets that ask whether
 * it may. The workspace with the terminal and the portal is built once and found again by name
 * afterwards. A command typed into the terminal brings up a sheet, and `stage.after` holds what
 * must be undone once the picture is taken. The sending screen goes one step further: it approves
 * the batch and pictures the card at work.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Locator } from 'playwright';
import type { Screens, Stage } from './stage.ts';

const target = { kind: 'local' } as const;
const LIST = [
  { chat: 'Bia Souza', text: 'Oi, Bia! Seu pedido já pode ser retirado.\n\nAbraço da Padaria' },
  { chat: 'Caio', text: 'Oi, Caio! Seu pedido sai hoje às 17 h.' },
  { chat: 'Dona Lurdes', text: '' },
];

/** An agent beside the messenger, which it may use. */
async function joined(stage: Stage): Promise<{ agent: string; portal: string }> {
  const { app } = stage;
  // The workspace outlives a picture, so a second call must not build it again.
  const isThere = await app.run(`__kest.workspaces().some(({ name }) => name === 'Messages')`);
  if (!isThere) {
    const workspace = await app.workspace('Messages');
    const agent = { target, title: 'Vendas', agent: 'antigravity', directory: '~/loja' } as const;
    // The ids come back in the order of the commands. The terminal ends at x 560 and the portal
    // starts at 620, which leaves 60 between them for the link.
    const [terminal, portal] = await app.send(workspace, [
      { kind: 'createTerminal', frame: { x: 0, y: 0, w: 560, h: 460 }, ...agent },
      { kind: 'createPortal', frame: { x: 620, y: 0, w: 560, h: 460 }, target, url: `http://${stage.messenger}/` },
    ]);
    // Sent apart from the creation, since it needs the ids that the first call answers.
    await app.send(workspace, [
      { kind: 'connectNodes', from: terminal!, to: portal!, connectionKind: 'context' },
      { kind: 'setPortal', node: portal!, whatsapp: true },
    ]);
  }
  await stage.show('Messages');
  // The portal was created without a title, so its card can be looked up by this name only after
  // it has taken it.
  await app.until(`__kest.cards().some(({ title }) => title === 'WhatsApp')`, 30);
  const [agent, portal] = [await app.card('Vendas'), await app.card('WhatsApp')];
  // Callers type into this terminal at once, so it has to be live before its id is given out.
  await app.until(`__kest.terminal('${agent.id}')?.state === 'live'`, 15);
  return { agent: agent.id, portal: portal.id };
}

async function asked(stage: Stage, command: string, sheet: string): Promise<Locator> {
  const { agent } = await joined(stage);
  await stage.app.type(agent, `kest whatsapp ${command}`);
  await stage.sheet(sheet).waitFor();
  await pause(900); // it is deaf to keys at first
  // Kept for later because the picture needs the sheet open.
  stage.after = async () => {
    await stage.sheet(sheet).locator('[name=refuse]').click();
    await stage.show('Shop'); // keys would reach the terminal
  };
  return stage.sheet(sheet);
}

/**
 * JSON turns the line breaks of a text into `\n`, so the command stays on one line of the shell.
 * The single quotes hold it together as one argument, so no text in the list may contain one.
 */
const batch = `batch '${JSON.stringify(LIST)}'`;

export const messenger: Screens = {
  'whatsapp-menu': async (stage) => {
    await joined(stage);
    const menu = await stage.menuOf(await stage.app.tab('WhatsApp'));
    await stage.page.locator('.kest-menu [name=agent-send]').hover(); // another submenu may have opened under the pointer
    await stage.page.waitForTimeout(250);
    return menu;
  },
  'whatsapp-message': (stage) => asked(stage, `send 'Bia Souza' 'Oi, Bia! Seu pedido chegou.'`, 'agent-command'),
  'whatsapp-control': (stage) => asked(stage, `click 'button.new-chat'`, 'agent-command'),
  'whatsapp-batch': (stage) => asked(stage, batch, 'whatsapp-batch'),
  'whatsapp-sending': async (stage) => {
    const sheet = await asked(stage, batch, 'whatsapp-batch');
    await sheet.locator('[name=approve]').click();
    // Called again just for the id of the portal: the workspace exists by now, so nothing is
    // created.
    const { portal } = await joined(stage);
    const card = await stage.near(portal);
    const stop = card.locator('[name=stop-sending]');
    await stop.waitFor();
    // Replaces the refusal that `asked` left, as an approved batch has no sheet to refuse any
    // more.
    stage.after = () => stop.click();
    return card;
  },
};
