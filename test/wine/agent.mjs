// An agent in a terminal on Windows: `node scripts/windows.mjs`, then `node test/wine/agent.mjs`. It does the small tasks, uses the
// cards that a cable joins to its own, and waits for the person. The agent is a stand-in, installed as npm does it, and is
// recognised by its process and asked by its files, as the real one is.
import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { engineOf, pictures, underWine, until } from './wine.mjs';

await underWine(async (wine) => {
  wine.installAgent('claude');
  mkdirSync(join(wine.person, 'shop'));
  writeFileSync(join(wine.person, 'shop/menu.txt'), 'pão');
  const shop = wine.path(join(wine.person, 'shop'));
  const page = await wine.openFirst();
  const ask = (text) => page.evaluate(text);
  const request = engineOf(page);
  const [card, note, shell] = await wine.make(page, [
    { kind: 'createTerminal', title: 'Deploy', agent: 'claude', frame: { x: 0, y: 0, w: 640, h: 420 } },
    { kind: 'createNote', text: 'Comprar pão', frame: { x: 680, y: 0, w: 240, h: 160 } },
    { kind: 'createTerminal', title: 'Shell', agent: null, frame: { x: 680, y: 200, w: 400, h: 220 } },
  ]);
  await wine.make(
    page,
    [note, shell].map((to) => ({ kind: 'connectNodes', from: card, to, connectionKind: 'agentLink' })),
  );
  const screen = () => ask(`(__kest.terminal('${card}')?.lines ?? []).map((one) => one.text ?? one).join('\\n')`);
  const type = async (text) => {
    await ask(`__kest.focusCard('${card}')`);
    await pause(300);
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  };
  /** What the command prints when the agent runs it. */
  const run = async (command) => {
    const file = join(wine.person, 'ran');
    rmSync(file, { force: true });
    await type(`run ${command}`);
    return until(command, () => existsSync(file) && readFileSync(file, 'utf8'));
  };
  const short = (id) => id.slice(0, 8);
  await until('the agent', async () => (await screen()).includes('lamp'));

  const list = await run('kest card list');
  assert.match(list, /^\w{8} {2}note {2}"Comprar pão"\n\w{8} {2}shell {2}"Shell" {2}~\n\[code 0\]$/);
  const cases = [
    [`read ${short(note)}`, /^Comprar pão\n\[code 0\]$/],
    [`write ${short(note)} "Comprar pão & leite"`, /^ok\n\[code 0\]$/],
    [`read ${short(shell)}`, /C:\\users.*>\s*\[code 0\]$/s],
    [`run --apart ${short(shell)} "echo %OS%"`, /^Windows_NT\s*\[code 0\]$/],
    [`run ${short(shell)} dir`, /"run --apart" does without\n\[code 1\]$/],
    [`copy shop\\menu.txt ${short(shell)}:${shop}\\new.txt`, /^C:\\.*\\shop\\new.txt\n\[code 0\]$/],
    [`copy ${shop}\\new.txt ${short(shell)}:newer.txt`, /^C:\\.*\\newer.txt\n\[code 0\]$/],
  ];
  for (const [command, printed] of cases) assert.match(await run(`kest card ${command}`), printed);
  assert.equal(await ask(`__kest.note('${note}').text`), 'Comprar pão & leite');
  console.log(`The agent uses the cards around it:\n${list}`);

  await wine.make(page, [{ kind: 'setMaestro', node: card, maestro: true }]);
  const recruited = await run('kest team recruit --folder shop oi');
  assert.match(recruited, /^\w{8}\n\[code 0\]$/);
  const { nodes } = (await request('workspace.open', { id: await ask('__kest.current().id') })).workspace;
  const recruit = nodes.find(({ id }) => id.startsWith(recruited.slice(0, 8)));
  assert.equal(recruit.terminal.directory, shop);
  console.log(await run('kest team wait'));
  await wine.make(page, [{ kind: 'setMaestro', node: card, maestro: false }]);

  assert.equal((await request('tasks.agent', { choice: 'auto' })).using, 'claude');
  await type('oi');
  await until('an answer', async () => (await screen()).includes('[heard oi]'));
  assert.deepEqual(await request('terminal.name', { node: card }), { title: 'Menu do site' });
  console.log('It gave the card a name.');

  const work = {
    agent: 'claude',
    kind: 'apiKey',
    name: 'Work',
    folder: '~/.claude-work',
    isDefault: false,
  };
  const { account } = await request('agents.accounts.create', { target: { kind: 'local' }, ...work });
  await ask(`kestNative.setAgentAccountKey('${account.id}', 'a-key')`);
  const paid = { title: 'Paid', agent: 'claude', account: account.id, frame: { x: 0, y: 460, w: 640, h: 200 } };
  const [other] = await wine.make(page, [{ kind: 'createTerminal', ...paid }]);
  const greeting = () => ask(`__kest.terminal('${other}')?.lines.join('')`);
  await until('its account', async () => /\.claude-work key:a-key/.test(await greeting()));
  console.log('An agent runs in an account with a key.');

  const rung = await ask('__kest.effects().sounds'); // for what it has finished
  await type('ask');
  await ask('__kest.select([])');
  await until('its alert', () => ask(`__kest.attention().some((alert) => alert.node === '${card}')`));
  await until('the bell', () => ask(`__kest.effects().sounds > ${rung}`));
  console.log(await page.locator('button.bell').getAttribute('aria-label'));
  await page.screenshot({ path: join(pictures, 'bell.png') });
  await pause(3000);
  wine.picture('alert');
});
