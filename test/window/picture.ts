// The README's picture: a workspace in which somebody works on this very repository.
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Frame } from '../../src/shared/frame.ts';
import { WholeApp } from './whole-app.ts';

const root = resolve(import.meta.dirname, '../..');

const PROMPT = String.raw`PS1='\[\e[38;5;209m\]\W\[\e[0m\] \$ '`;

const SERVER = `
  const paths = {};
  require('http').createServer(({ method, url }, answer) => {
    paths[url] = (paths[url] ?? 0) + 1;
    console.log('\\x1b[2m' + new Date().toTimeString().slice(0, 8) + '\\x1b[0m \\x1b[36m' + method + '\\x1b[0m ' + url + ' \\x1b[32m200\\x1b[0m');
    answer.end(JSON.stringify(paths) + '\\n');
  }).listen(process.argv[2], () => console.log('listening on port ' + process.argv[2]));
`;

interface Card {
  title: string;
  frame: Frame;
  type: readonly string[];
}

const CARDS: readonly Card[] = [
  {
    title: 'Tests',
    frame: { x: 0, y: 0, w: 620, h: 420 },
    type: ['node_modules/.bin/vitest run --project node --reporter verbose src/shared'],
  },
  {
    title: 'Changes',
    frame: { x: 660, y: 0, w: 620, h: 420 },
    type: ['git --no-pager log --format="%C(yellow)%h%Creset %<(60,trunc)%s" -20'],
  },
  { title: 'Server', frame: { x: 0, y: 500, w: 500, h: 300 }, type: ['node ~/server.cjs 8123'] },
  {
    title: 'Requests',
    frame: { x: 620, y: 500, w: 660, h: 300 },
    type: ['for page in / /cards /cards/7 /cards; do curl -s localhost:8123$page; done'],
  },
];

const app = await WholeApp.start({
  env: { KEST_LANG: 'en', SHELL: '/bin/bash' },
  prepare(folder) {
    const home = join(folder, 'home');
    execFileSync('git', ['clone', '-q', root, join(home, 'kestrun')]);
    execFileSync('ln', ['-s', join(root, 'node_modules'), join(home, 'kestrun/node_modules')]);
    writeFileSync(join(home, '.bash_profile'), `${PROMPT}\ncd ~/kestrun\n`);
    writeFileSync(join(home, 'server.cjs'), SERVER);
  },
});
try {
  const workspace = await app.firstWorkspace('Kestrun');
  for (const { title, frame, type } of CARDS) {
    const card = await app.terminal(workspace, title, frame);
    await pause(500);
    for (const line of type) await app.type(card, line);
    await pause(1000);
  }
  const ids = (await app.cards()).map(({ id }) => id);
  await app.send(workspace, [
    { kind: 'groupNodes', nodes: ids.slice(0, 2), name: 'Review' },
    { kind: 'groupNodes', nodes: ids.slice(2), name: 'Web' },
    { kind: 'connectNodes', from: ids[3]!, to: ids[2]!, connectionKind: 'context' },
  ]);
  await app.workspace('Shop');
  await app.workspace('Website');
  await app.run(`__kest.action({ kind: 'zoomFit' })`);
  await pause(12_000);
  await app.page.screenshot({ path: join(root, 'docs/window.png') });
} finally {
  await app.stop();
}
