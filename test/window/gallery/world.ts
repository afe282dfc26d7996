// What the pictures show: a few workspaces of somebody who works on a shop.
import { execFileSync } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Intent, IntentOf } from '../../../src/shared/intents.ts';
import { LOCAL } from '../../../src/shared/target.ts';
import { settingsOf, trustServer } from '../../ssh-server.ts';
import { fillDesk } from './desk.ts';
import type { Stage } from './stage.ts';

/**
 * String.raw leaves the backslashes to the shell's printf, which turns them into colours and line
 * ends. The first printf has one format and three arguments and repeats itself, so three ticked
 * lines come before the crossed one.
 */
const BUILD = String.raw`clear; printf '\e[32m✓\e[0m %s\n' 'cart adds an item' 'cart removes an item' 'menu opens on small screens'; printf '\e[31m✗\e[0m checkout takes a card\n'; echo 'src/checkout/card.ts:42:7'; echo 'http://localhost:5173/report'`;
/**
 * Into a pipe ls would leave out its colours unless told to keep them; head stops after 40 lines.
 */
const LIST = 'clear; ls --color=always /usr /usr/share | head -40';

type NewTerminal = IntentOf<'createTerminal'>;

/**
 * Describes a terminal of 560 by 340 on this machine. What is in more comes last and wins, which
 * is how a card gets another target.
 */
function terminal(title: string, x: number, y: number, more: Partial<NewTerminal> = {}): NewTerminal {
  return { kind: 'createTerminal', title, target: LOCAL, frame: { x, y, w: 560, h: 340 }, ...more };
}

/**
 * Fills an opened stage from the ground up: folders and servers first, then the workspaces, then
 * the cards in them. The order counts, because terminals start in the repository, and later steps
 * use the ids that earlier ones answer.
 */
export async function fill(stage: Stage): Promise<void> {
  const { app, agents } = stage;
  repository(join(agents.path, 'loja'));
  mkdirSync(join(agents.path, 'empty'));
  const settings = settingsOf(agents.server, { name: 'Areia', group: 'Production', production: true });
  await trustServer(app, settings);
  // The first gets the id B0 and the group Production, the second B1 and no group.
  const others = ['Staging of the shop in São Paulo', 'Backup'].map((name, index) =>
    settingsOf(agents.server, { id: `B${index}`, name, group: index ? null : 'Production' }),
  );
  for (const server of others) await app.ask('server.save', { server });

  const shop = await app.workspace('Shop');
  await app.workspace('Website');
  const tabs = await app.workspace('Panes');
  const files = await app.workspace('Files');
  await app.workspace('A workspace with a rather long name');
  await stage.reload();

  await app.run(`__kest.open('${shop}')`);
  await app.until(`__kest.current()?.id === '${shop}'`);
  // Columns lie 600 or more apart, so a card 560 wide leaves a gap of at least 40. Rows lie 460
  // apart, which leaves 120 below a height of 340.
  const cards = [
    terminal('Menu', 0, 0, { agent: 'claude', directory: '~/loja' }),
    terminal('Cart', 600, 0, { agent: 'codex', directory: '~/loja' }),
    terminal('Tests', 0, 460, { agent: 'shell', directory: '~/loja' }),
    terminal('Server', 600, 460, { agent: 'shell', target: { kind: 'host', alias: 'areia' } }),
    terminal('Database', 1260, 0, { agent: 'shell' }),
    terminal('Database migrations of the shop', 1260, 460, { agent: 'shell' }),
    terminal('Logs', 1260, 900, { agent: 'shell' }),
  ];
  const made = await app.send(shop, cards);
  // The answer holds ids in the order of what was sent, so the place of a title in the list finds
  // its id. Titles must differ, or the first one is taken.
  const id = (title: string) => made[cards.findIndex((card) => card.title === title)]!;
  const [menu, cart, tests, data] = [id('Menu'), id('Cart'), id('Tests'), id('Database')];
  const folder = [id('Database migrations of the shop'), id('Logs')];
  await app.send(shop, [
    { kind: 'groupNodes', nodes: [menu, cart], name: 'Agents' },
    { kind: 'groupNodes', nodes: [tests, id('Server')], name: 'Checks and servers' },
    { kind: 'connectNodes', from: menu, to: tests, connectionKind: 'context' },
    { kind: 'connectNodes', from: menu, to: cart, connectionKind: 'agentLink' },
    { kind: 'fold', nodes: folder, active: folder[0]! },
  ]);
  // Seven were sent, but the two folded ones share one place.
  await app.until(`__kest.cards().length === 6`);
  await stage.do('zoomFit');
  // Something is typed into each of these four below, so they have to be running first.
  for (const card of [menu, cart, tests, data]) await app.until(`__kest.terminal('${card}')?.state === 'live'`);
  for (const card of [menu, cart]) {
    // The lines are joined without a gap, so the word is found even where a narrow terminal breaks
    // it in two.
    await app.until(`__kest.terminal('${card}').lines.join('').includes('lamp')`);
  }
  await app.type(tests, BUILD);
  await app.type(data, LIST);
  await app.type(cart, 'work 3000000');
  await app.type(menu, 'ask');

  const work = { agent: 'claude', kind: 'subscription', name: 'Work', folder: '~/.claude-work' };
  await app.ask('agents.accounts.create', { ...work, target: LOCAL, isDefault: false });
  // Has to come before the cloud accounts: it takes the shop from whatever workspace is open, and
  // they open another one.
  await closed(stage);
  await cloudAccounts(stage);

  const titles = ['API', 'Queue', 'Tests', 'Site'];
  const shells = titles.map((title, index) => terminal(title, index * 600, 0, { agent: 'shell' }));
  const panes = await app.send(tabs, shells);
  // Takes API, Queue and Tests; Site stays outside the group.
  await app.send(tabs, [{ kind: 'groupNodes', nodes: panes.slice(0, 3), name: 'Services' }]);

  // The trees stand at 0, 380 and 760, with 40 between them. The folder called gone is not made
  // here, unlike the other two, so that there is a tree without its folder.
  const trees = ['loja', 'empty', 'gone'].map((name, index): Intent => {
    const frame = { x: index * 380, y: 0, w: 340, h: 460 };
    return { kind: 'createFileTree', target: LOCAL, root: join(agents.path, name), frame };
  });
  await app.send(files, trees);
  await fillDesk(stage);
}

/** What was closed, archived and saved. */
async function closed({ app }: Stage): Promise<void> {
  const old = await app.workspace('Old site');
  const cards = await app.send(old, [terminal('Deploy', 0, 0, { agent: 'shell' }), terminal('Images', 600, 0)]);
  await app.send(old, [{ kind: 'groupNodes', nodes: cards, name: 'Publishing' }]);
  // Archived only after its cards are made and grouped, so that the archive has something to show.
  await app.ask('workspace.archive', { id: old, stopAgents: true });
  // Reads the open workspace, which must still be the shop.
  const shop = await app.run<string>('__kest.current().id');
  const gone = await app.send(shop, [
    terminal('Newsletter', 0, 1400, { agent: 'claude', directory: '~/loja' }),
    terminal('Backup of the orders from before the move', 600, 1400, { agent: 'shell' }),
  ]);
  // Takes the first group of the shop, whichever it is; the shop must have one by now.
  const group = await app.run<string>(`Object.keys(__kest.view().groups)[0]`);
  const saved = { name: 'Agents of the shop', details: 'The menu and the cart' };
  await app.ask('savedGroups.save', { ...saved, workspace: shop, group, listedIn: shop, close: false });
  // Both closed cards get the same last lines, keyed by their ids as the archive intent wants
  // them.
  const previews = Object.fromEntries(gone.map((id) => [id, 'npm run build\n✓ 42 pages']));
  await app.send(shop, [{ kind: 'archiveNodes', nodes: gone, keepRunning: false, previews }]);
}

/**
 * Makes two accounts and a workspace with a card for each, next to an agent and a shell. It leaves
 * that workspace open.
 */
async function cloudAccounts({ app }: Stage): Promise<void> {
  const account = {
    ...{ name: 'ACME', group: 'Clients', project: '', region: 'southamerica-east1', mode: 'ask' },
    ...{ sessionHours: 0, warnMinutes: 30, applicationDefault: true },
  };
  // Lays the changes over the common account and answers just the id. An empty change gives the
  // common account itself.
  const save = async (changes: object) =>
    (await app.ask<{ account: { id: string } }>('cloud.save', { account: { ...account, ...changes } })).account.id;
  const acme = await save({});
  await app.ask('cloud.login', { id: acme });
  const aws = { auth: 'accessKey', ssoStartUrl: '', ssoRegion: '', accessKeyId: 'AKIA1234' };
  const other = await save({ name: 'Warehouse', group: null, provider: 'aws', aws, region: 'sa-east-1' });
  const clouds = await app.workspace('Clouds');
  await app.run(`__kest.open('${clouds}')`);
  await app.until(`__kest.current()?.id === '${clouds}'`);
  // Cloud cards are 360 wide: from 620 the first ends at 980, and the next begins at 1040. The
  // terminals end at 560, so the gap is 60 there too.
  const at = (x: number) => ({ x, y: 0, w: 360, h: 300 });
  // The hole skips the second cloud card, which gets no cable.
  const [first, , agent, shell] = await app.send(clouds, [
    { kind: 'createCloudCard', account: acme, frame: at(620) },
    { kind: 'createCloudCard', account: other, frame: at(1040) },
    terminal('Deploys', 0, 0, { agent: 'antigravity', directory: '~/loja' }),
    terminal('Console', 0, 380, { agent: 'shell', target: { kind: 'host', alias: 'areia' } }),
  ]);
  await app.send(clouds, [
    { kind: 'connectNodes', from: agent!, to: first!, connectionKind: 'context' },
    { kind: 'connectNodes', from: agent!, to: shell!, connectionKind: 'agentLink' },
  ]);
  await app.until(`__kest.terminal('${agent}')?.state === 'live'`);
}

/** A repository in which two branches meet in conflict. */
function repository(folder: string): void {
  const write = (name: string, text: string) => {
    // The two dots take the file's name off again: src/checkout/card.ts makes src/checkout, and a
    // file at the top makes the folder itself.
    mkdirSync(join(folder, name, '..'), { recursive: true });
    writeFileSync(join(folder, name), text);
  };
  // The name and address go with each command, so commits work without any settings of git on the
  // machine. A command that fails throws.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ana', '-c', 'user.email=ana@example.org', ...args], {
      cwd: folder,
      stdio: 'ignore',
    });
  for (const name of ['src/cart.ts', 'src/menu.ts', 'src/checkout/card.ts', 'readme.md', 'old.txt', 'package.json']) {
    write(name, 'one\n');
  }
  // Written before the first add, so dist/site.js stays out of the commit and counts as ignored.
  write('.gitignore', 'dist\n');
  write('dist/site.js', '');
  git('init', '-qb', 'main');
  git('add', '.');
  git('commit', '-qm', 'Begin');
  git('switch', '-qc', 'feature/new-checkout');
  write('readme.md', 'two\n');
  git('commit', '-qam', 'Two');
  git('switch', '-q', 'main');
  // Both branches change the same single line, one to two and here to three, so git cannot merge
  // them by itself.
  write('readme.md', 'three\n');
  git('commit', '-qam', 'Three');
  try {
    // A conflict makes git end with an error, which throws here. The merge is left open on
    // purpose.
    git('merge', 'feature/new-checkout');
  } catch {
    // the conflict is what we want
  }
  // After the last commit, so these stay open changes: one file edited, one new and unknown to
  // git, one deleted. Together with the conflict the tree has four kinds to show.
  write('src/cart.ts', 'two\n');
  write('src/coupon.ts', '');
  rmSync(join(folder, 'old.txt'));
}
