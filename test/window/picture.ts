// The README's picture: a workspace in which somebody works on this very repository.
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Frame } from '../../src/shared/frame.ts';
import { WholeApp } from './whole-app.ts';

const root = resolve(import.meta.dirname, '../..');

/**
 * String.raw keeps the backslashes, so bash itself gets to read \e, \W and \$ as prompt escapes.
 */
const PROMPT = String.raw`PS1='\[\e[38;5;209m\]\W\[\e[0m\] \$ '`;

/**
 * This is an ordinary template, so each doubled backslash reaches server.cjs as a single one and
 * is decoded there. Every answer holds the counts of all paths so far: a first request for /cards
 * gives {"/cards":1}.
 */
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

/**
 * The order counts: further down the ids are taken by position as tests, changes and server.
 */
const CARDS: readonly Card[] = [
  {
    title: 'Tests',
    frame: { x: 0, y: 0, w: 620, h: 420 },
    type: ['node_modules/.bin/vitest run --project node --reporter verbose src/renderer/geometry'],
  },
  {
    title: 'Changes',
    frame: { x: 660, y: 0, w: 620, h: 420 },
    type: ['git --no-pager log --no-merges --format="%C(yellow)%h%Creset %<(60,trunc)%s" -20'],
  },
  { title: 'Server', frame: { x: 340, y: 500, w: 620, h: 300 }, type: ['node ~/server.cjs 8123'] },
];

const NOTE = `# Next release

Review what changed since Friday, then tag it.

- read the **tests** once more
- ask for a second pair of eyes
- \`npm run bench\` on a quiet machine
`;

const app = await WholeApp.start({
  env: { KEST_LANG: 'en', SHELL: '/bin/bash' },
  prepare(folder) {
    const home = join(folder, 'home');
    const clone = join(home, 'kestrun');
    // A clone holds only what is committed, so edits in the working tree do not get into the
    // picture.
    execFileSync('git', ['clone', '-q', root, clone]);
    execFileSync('git', ['-C', clone, 'switch', '-qC', 'main']); // whatever branch this is taken on
    // The clone comes without node_modules, and the Tests card starts vitest from there by a
    // relative path.
    execFileSync('ln', ['-s', join(root, 'node_modules'), join(clone, 'node_modules')]);
    // No slash at the end: git would then match directories only, and the link would show up as an
    // untracked file.
    writeFileSync(join(clone, '.git/info/exclude'), 'node_modules\n');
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
  const target = { kind: 'local' } as const;
  const [tree, note] = await app.send(workspace, [
    { kind: 'createFileTree', frame: { x: 0, y: 500, w: 300, h: 300 }, target, root: '~/kestrun' },
    { kind: 'createNote', frame: { x: 1000, y: 500, w: 280, h: 300 }, text: NOTE },
  ]);
  // The tree and the note exist by now too, so this relies on the terminals, which were created
  // first, leading the list.
  const [tests, changes, server] = (await app.cards()).map(({ id }) => id);
  await app.send(workspace, [
    { kind: 'renameNode', node: note!, title: 'Plan' },
    { kind: 'groupNodes', nodes: [tests!, changes!], name: 'Review' },
    { kind: 'connectNodes', from: server!, to: tree!, connectionKind: 'context' },
    { kind: 'groupNodes', nodes: [tree!, note!, server!], name: 'Web' },
  ]);
  // Makes the server print a request line. If nothing listens on 8123 yet, fetch rejects and the
  // run ends without a picture.
  await fetch('http://localhost:8123/cards');
  await app.workspace('Shop');
  await app.workspace('Website');
  await app.run(`(__kest.select([]), __kest.action({ kind: 'zoomFit' }))`);
  await pause(12_000);
  await app.page.screenshot({ path: join(root, 'docs/window.png') });
} finally {
  // Runs after a failure too, so a broken run does not leave the app behind.
  await app.stop();
}
