// Agents that ask for something, and the Maestro among them.
import { setTimeout as pause } from 'node:timers/promises';
import type { Locator } from 'playwright';
import type { AgentCommand } from '../../../src/shared/approvals.ts';
import type { Screens, Stage } from './stage.ts';

/**
 * Sheets name their refusing button either way. A click wants exactly one match, so a sheet may
 * not have both.
 */
const NO = '[name=refuse], [name=keep]';

/** The sheet of a request, which is refused again: it would come back over another screen. */
async function shown(stage: Stage, name: string): Promise<Locator> {
  const sheet = stage.sheet(name);
  await sheet.waitFor();
  // Whatever an earlier step left to undo is kept and runs after the refusal.
  const { after } = stage;
  stage.after = async () => {
    await sheet.locator(NO).click();
    await after?.();
  };
  await pause(900); // it is deaf to keys at first
  return sheet;
}

/** What happens when the agent of the clouds runs this. */
async function asked(stage: Stage, name: string, command: (shell: string) => string): Promise<Locator> {
  await stage.show('Clouds');
  // The agent is where the command is typed; the shell is just a card that the command may name.
  const [{ id: agent }, { id: shell }] = [await stage.app.card('Deploys'), await stage.app.card('Console')];
  // Focused first, so that the key below clears the line of this terminal and not of another.
  await stage.app.run(`__kest.focusCard('${agent}')`);
  await stage.page.keyboard.press('Control+KeyU'); // whatever the last picture left on the line
  await stage.app.type(agent, command(shell));
  return shown(stage, name);
}

/**
 * Gives the card the role until the picture is taken. It overwrites `stage.after`, so it has to
 * come before `asked`, which keeps what it finds there.
 */
async function maestro(stage: Stage, card: string): Promise<void> {
  const { id } = await stage.app.card(card);
  // Read now, since another workspace may be on show when the role is taken away again.
  const workspace = await stage.app.run<string>('__kest.current().id');
  const set = (on: boolean) => stage.app.send(workspace, [{ kind: 'setMaestro', node: id, maestro: on }]);
  await set(true);
  stage.after = async () => void (await set(false));
}

export const requests: Screens = {
  'cloud-approval': (stage) =>
    asked(stage, 'cloud-command', () => 'gcloud run services delete shop --region southamerica-east1'),
  'agent-approval': (stage) =>
    asked(stage, 'agent-command', (shell) => `kest card run ${shell} 'sudo systemctl restart shop'`),
  'agent-approval-server': async (stage) => {
    await stage.show('Clouds');
    // Made up here and not asked by a running agent, so the nodes need not exist.
    const request: AgentCommand = {
      kind: 'agentCommand',
      asker: { node: 'a', title: 'Staging' },
      shell: { node: 'b', title: 'Console' },
      ...{ machine: '', how: 'card', command: 'npm run deploy -- --only checkout', from: 'Areia', fromAlias: 'areia' },
    };
    // The time in the id tells the requests of successive looks apart, and 600,000 ms leave ten
    // minutes before this one expires.
    const payload = {
      ...request,
      id: `gallery-${Date.now()}`,
      workspace: '',
      expires: new Date(Date.now() + 600_000).toISOString(),
    };
    // Handed to the window as an event of the engine, so no command is run for it.
    await stage.tell('engine:event', { name: 'approval.request', payload });
    return shown(stage, 'agent-command');
  },
  'maestro-close': async (stage) => {
    await stage.show('Clouds');
    // Must precede `asked`: its undoing is then chained behind the refusal, and the card loses the
    // role after the sheet is gone.
    await maestro(stage, 'Deploys');
    return asked(stage, 'maestro-close', (shell) => `kest team close ${shell}`);
  },
  maestro: async (stage) => {
    await stage.show('Shop');
    await maestro(stage, 'Menu');
    const card = await stage.near((await stage.app.card('Menu')).id);
    await stage.select('Menu');
    await card.locator('.badge').first().waitFor();
    // Returns no part, so the whole window is pictured, with the selected card in it.
    await stage.still();
  },
};
