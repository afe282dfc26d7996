import { afterAll, beforeAll, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { CloudHome } from '../cloud-home.ts';
import { WholeApp } from './whole-app.ts';

// An agent runs a command in the shell that is joined to its card, as far as the person lets it.

const home = new CloudHome(); // with an agent that runs what it is told
let app: WholeApp;

beforeAll(async () => {
  app = await WholeApp.start({ env: { ...home.env, KEST_LANG: '', LANG: 'pt_BR.UTF-8' } });
});
afterAll(async () => {
  await app?.stop();
  home.dispose();
});

test('the person has a shell ask, and allows an agent to use it; a window that comes later asks too', async () => {
  const workspace = await app.firstWorkspace('Loja');
  const [agent, shell] = await app.send(workspace, [
    { kind: 'createTerminal', frame: { x: -700, y: 0, w: 600, h: 400 }, target: LOCAL, title: 'Ana', agent: 'claude' },
    { kind: 'createTerminal', frame: { x: 0, y: 0, w: 600, h: 400 }, target: LOCAL, title: 'Servidor', agent: 'shell' },
  ]);
  await app.send(workspace, [{ kind: 'connectNodes', from: agent!, to: shell!, connectionKind: 'agentLink' }]);
  const shows = (card: string, line: string) =>
    expect.poll(() => app.run(`__kest.terminal('${card}')?.lines ?? []`)).toContain(line);
  await shows(agent!, '[pronto]');
  await app.cardMenu('Servidor', 'Comandos de agentes', 'Perguntar');

  await app.type(agent!, `kest card run ${shell} 'echo oi'`);
  const sheet = app.page.locator('[data-sheet=agent-command]');
  await sheet.getByText('Ana quer rodar em "Servidor"').waitFor();
  const loaded = app.page.waitForEvent('load');
  await app.run('void setTimeout(() => kestNative.reload())');
  await loaded;
  await sheet.getByText('echo oi').waitFor();
  await sheet.getByRole('button', { name: 'Permitir nesta sessão' }).click();
  await shows(shell!, 'oi');
  await shows(agent!, 'oi');

  await app.type(agent!, `clear; kest card run ${shell} 'echo de novo'`);
  await shows(agent!, 'de novo');
  expect(await sheet.count()).toBe(0);
});
