import { setTimeout as pause } from 'node:timers/promises';
import type { Locator } from 'playwright';
import type { Screens, Stage } from './stage.ts';

async function panel(stage: Stage): Promise<Locator> {
  await stage.show('Clouds');
  await stage.do('cloud');
  const shown = stage.page.locator('.side-panel');
  await shown.waitFor();
  return shown;
}

export const cloud: Screens = {
  clouds: (stage) => stage.show('Clouds'),
  'cloud-card': async (stage) => {
    await stage.show('Clouds');
    const { id, frame } = await stage.app.card('ACME');
    await stage.app.run(`__kest.centerOn(${frame.x + frame.w}, ${frame.y + frame.h / 2}, 1)`);
    await stage.still();
    return stage.page.locator(`.card[data-id="${id}"]`);
  },
  'cloud-panel': panel,
  'cloud-account': async (stage) => {
    const shown = await panel(stage);
    await shown.locator('.kest-button, .pill').last().click();
    await stage.sheet('cloud-account').waitFor();
    return stage.sheet('cloud-account');
  },
  'cloud-approval': async (stage) => {
    await stage.show('Clouds');
    const { id } = await stage.app.card('Deploys');
    await stage.app.type(id, 'gcloud run services delete shop --region southamerica-east1');
    await stage.sheet('cloud-command').waitFor();
    await pause(900); // it is deaf to keys at first
    return stage.sheet('cloud-command');
  },
  'agent-approval': async (stage) => {
    await stage.show('Clouds');
    const { id } = await stage.app.card('Deploys');
    const { id: shell } = await stage.app.card('Console');
    await stage.app.type(id, `kest card run ${shell} 'sudo systemctl restart shop'`);
    await stage.sheet('agent-command').waitFor();
    await pause(900); // it is deaf to keys at first
    return stage.sheet('agent-command');
  },
  'maestro-close': async (stage) => {
    await stage.show('Clouds');
    const { id } = await stage.app.card('Deploys');
    const { id: shell } = await stage.app.card('Console');
    const workspace = await stage.app.run<string>('__kest.current().id');
    await stage.app.send(workspace, [{ kind: 'setMaestro', node: id, maestro: true }]);
    await stage.app.type(id, `kest team close ${shell}`);
    await stage.sheet('maestro-close').waitFor();
    await pause(900); // it is deaf to keys at first
    return stage.sheet('maestro-close');
  },
};
