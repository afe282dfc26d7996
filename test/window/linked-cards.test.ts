/*
 * Drives one app window in which an agent's terminal types `kest` commands at a card that is
 * joined to it, and reads the lines of the terminals to see what got through. Both tests share one
 * app and one workspace, and they need their order: the second joins its own agent to the shell
 * card that the first has made.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { CloudHome } from '../cloud-home.ts';
import { WholeApp } from './whole-app.ts';

// An agent runs a command in the shell that is joined to its card, as far as the person lets it.

const home = new CloudHome(); // with an agent that runs what it is told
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

test('the person has a shell ask, and allows an agent to use it; a window that comes later asks too', async () => {
  const [agent, shell] = await app.send(workspace, [
    { kind: 'createTerminal', frame: { x: -700, y: 0, w: 600, h: 400 }, target: LOCAL, title: 'Ana', agent: 'claude' },
    { kind: 'createTerminal', frame: { x: 0, y: 0, w: 600, h: 400 }, target: LOCAL, title: 'Servidor', agent: 'shell' },
  ]);
  await app.send(workspace, [{ kind: 'connectNodes', from: agent!, to: shell!, connectionKind: 'agentLink' }]);
  // Looks for a whole line. The echoed command, which merely contains `oi`, does not count as its
  // output.
  const shows = (card: string, line: string) =>
    expect.poll(() => app.run(`__kest.terminal('${card}')?.lines ?? []`)).toContain(line);
  await shows(agent!, '[pronto]');
  await app.cardMenu('Servidor', 'Comandos de agentes', 'Perguntar');

  await app.type(agent!, `kest card run ${shell} 'echo oi'`);
  const sheet = app.page.locator('[data-sheet=agent-command]');
  await sheet.getByText('Ana quer rodar em "Servidor"').waitFor();
  // The wait for the load begins before the reload is asked for, so that the event cannot be
  // missed.
  const loaded = app.page.waitForEvent('load');
  // The timer lets this call return before the page that it runs in goes away.
  await app.run('void setTimeout(() => kestNative.reload())');
  await loaded;
  // The question was not answered yet, so it has to come up again in the freshly loaded window.
  await sheet.getByText('echo oi').waitFor();
  await sheet.getByRole('button', { name: 'Permitir nesta sessão' }).click();
  await shows(shell!, 'oi');
  await shows(agent!, 'oi');

  // The screen is cleared, and the word is another one, so a line that is found belongs to this
  // command.
  await app.type(agent!, `clear; kest card run ${shell} 'echo de novo'`);
  await shows(agent!, 'de novo');
  expect(await sheet.count()).toBe(0);

  // The `exit` ends the shell that was asked about. The last command needs a new one and nobody
  // answers a sheet here, so a second question would make this time out.
  await app.type(agent!, `clear; kest card run ${shell} exit; kest card run ${shell} 'echo de volta'`);
  await shows(shell!, 'de volta'); // also in a session that the agent has begun
});

test('an agent that cannot know of the cards joined to it is told with one click', async () => {
  // The script prints the ready line, and `cat` then keeps it running and swallows its input. What
  // shows afterwards is what was typed into the terminal.
  writeFileSync(join(home.path, 'bin/cursor-agent'), `#!/bin/sh\necho '[pronto]'; cat >/dev/null\n`, { mode: 0o755 });
  const frame = { x: -700, y: 440, w: 600, h: 200 };
  const [agent] = await app.send(workspace, [
    { kind: 'createTerminal', frame, target: LOCAL, title: 'Bia', agent: 'cursor' },
  ]);
  await app.until(`__kest.terminal('${agent}')?.lines.includes('[pronto]')`);
  await app.run(`__kest.centerOn(0, 500, 0.8)`);
  await app.cardMenu('Bia', 'Ligar a', 'Servidor');
  await app.page.getByText('O Cursor CLI ainda não sabe que pode usar os cartões ligados.').waitFor();
  await app.run(`__kest.focusCard('${agent}')`);
  await app.page.getByRole('button', { name: 'Contar a ele' }).click();
  // The lines are joined without a break, because a long text may wrap at the width of the card.
  await app.until(`__kest.terminal('${agent}').lines.join('').includes('This needs no answer.')`);
  expect(await app.run(`__kest.terminal('${agent}').focused`)).toBe(true);
});
