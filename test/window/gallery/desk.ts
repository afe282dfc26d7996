// More of the same somebody: notes, files and drawings on one canvas, a conversation, and a repository to work with.
import { execFileSync } from 'node:child_process';
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Intent } from '../../../src/shared/intents.ts';
import { LOCAL } from '../../../src/shared/target.ts';
import type { Stage } from './stage.ts';

export const LONG_NAME = 'a very long name of a contract with the bank, final version.zip';

/**
 * Holds many kinds of Markdown at once, and a sentence repeated twelve times to outgrow the note's
 * 300 pixels of height. The dictation screens find this note by the word Launch, so the heading
 * must keep it.
 */
const LONG_NOTE = `# Launch of the new checkout

The **menu** and the *cart* are done; the \`card\` form waits for [the bank](https://example.org/bank).

- [x] Ask Rita for the texts
- [ ] Try it with a slow connection
- [ ] ~~Send the newsletter~~

1. Merge the branch
2. Watch the orders

> Nobody pays twice.

\`\`\`
npm run deploy -- --only checkout
\`\`\`

## After the launch

${'Read the numbers with the others, and write down what surprised us. '.repeat(12)}`;

const PHOTO = `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600"><defs><linearGradient id="a" x2="0" y2="1"><stop stop-color="#f6b26b"/><stop offset="1" stop-color="#6a5acd"/></linearGradient></defs><rect width="900" height="600" fill="url(#a)"/><circle cx="640" cy="220" r="70" fill="#fff4d6"/><path d="M0 600 260 300 430 470 600 330 900 600Z" fill="#2b2d52"/></svg>`;

const MENU = `// What the menu shows.
import type { Page } from './pages.ts';

export interface Entry {
  readonly title: string;
  readonly page: Page | null;
}

export function entries(pages: readonly Page[]): Entry[] {
  const shown = pages.filter((page) => !page.hidden && page.title !== '');
  return shown.map((page) => ({ title: page.title.trim(), page }));
}
`;

/**
 * Writes the files first and then creates the cards that point to them. The workspaces Desk, Talk
 * and Site and the titles in them are what the other screens look for by name.
 */
export async function fillDesk(stage: Stage): Promise<void> {
  const { app, agents } = stage;
  const files = join(agents.path, 'files');
  // Throws if the folder exists, so this can run once for each agents folder.
  mkdirSync(files);
  const write = (name: string, content: string | Buffer) => writeFileSync(join(files, name), content);
  write('beach.svg', PHOTO);
  write('orders.csv', 'id,total\n1,20.00\n');
  // Zeros under a zip name: a file of some size with nothing to preview.
  write(LONG_NAME, Buffer.alloc(90_000));
  write('clip.webm', await film(stage));
  // Text under a film's name, so that playing it fails.
  write('broken.mp4', 'no film');
  write('gone.mp4', '');
  // Grows the empty file to its length without writing the content, so it takes hardly any time
  // and, on most file systems, hardly any disk.
  truncateSync(join(files, 'gone.mp4'), 1_500_000_000); // too large for a copy

  const desk = await app.workspace('Desk');
  const note = (x: number, text: string): Intent => {
    return { kind: 'createNote', frame: { x, y: 0, w: 340, h: 300 }, text };
  };
  const names = ['beach.svg', 'clip.webm', 'orders.csv', LONG_NAME, 'broken.mp4', 'gone.mp4'];
  // Notes stand 400 apart and are 340 wide, which leaves 60 between them. The arrow runs from 1490
  // to 1610 at height 140: ten away from the rectangle, which ends at 1480, ten away from the
  // diamond, which begins at 1620, and level with the middle of both.
  await app.send(desk, [
    note(0, ''),
    note(400, LONG_NOTE),
    note(800, 'Call Rita\n\n- [ ] prices'),
    { kind: 'addText', frame: { x: 1300, y: 0, w: 300, h: 40 }, text: 'How an order is paid', size: 28, bold: true },
    { kind: 'addShape', shape: 'rectangle', from: { x: 1300, y: 100 }, to: { x: 1480, y: 180 }, color: 'blue' },
    { kind: 'addShape', shape: 'diamond', from: { x: 1620, y: 80 }, to: { x: 1800, y: 200 }, color: 'orange' },
    { kind: 'addShape', shape: 'ellipse', from: { x: 1620, y: 300 }, to: { x: 1800, y: 380 }, fill: 'solid' },
    { kind: 'addShape', shape: 'arrow', from: { x: 1490, y: 140 }, to: { x: 1610, y: 140 } },
    { kind: 'addShape', shape: 'line', from: { x: 1300, y: 340 }, to: { x: 1500, y: 340 }, strokeStyle: 'dashed' },
    { kind: 'addFiles', at: { x: 400, y: 900 }, paths: names.map((name) => join(files, name)) },
  ]);

  const talk = await app.workspace('Talk');
  const frame = { x: 0, y: 0, w: 760, h: 620 };
  await app.send(talk, [
    { kind: 'createTerminal', title: 'Orders', target: LOCAL, agent: 'claude', directory: '~/loja', frame },
  ]);

  // The repository is made before the tree card, so the card finds its files and branches when it
  // opens.
  repository(join(agents.path, 'site'));
  const site = await app.workspace('Site');
  const tree = { x: 0, y: 0, w: 340, h: 460 };
  await app.send(site, [{ kind: 'createFileTree', target: LOCAL, root: join(agents.path, 'site'), frame: tree }]);
}

/** A second of film, made by the window. */
async function film({ app }: Stage): Promise<Buffer> {
  // Records a canvas while it changes color 20 times, 50 ms apart, because the recorder works in
  // real time. The stop handler is set before stop is called, and the last data arrives before it
  // fires, so the parts are complete. The bytes travel back as base64 text.
  const text = await app.run<string>(`(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 });
    const pen = canvas.getContext('2d');
    const recorder = new MediaRecorder(canvas.captureStream(20));
    const parts = [];
    recorder.ondataavailable = ({ data }) => parts.push(data);
    recorder.start();
    for (let at = 0; at < 20; at++) {
      pen.fillStyle = 'hsl(' + at * 12 + ' 60% 45%)';
      pen.fillRect(0, 0, 640, 360);
      await new Promise((next) => setTimeout(next, 50));
    }
    await new Promise((stopped) => { recorder.onstop = stopped; recorder.stop(); });
    const bytes = new Uint8Array(await new Blob(parts).arrayBuffer());
    return btoa(Array.from(bytes, (one) => String.fromCharCode(one)).join(''));
  })()`);
  return Buffer.from(text, 'base64');
}

/** A repository with a few branches, a stash and changes that are not committed. */
function repository(folder: string): void {
  const write = (name: string, text: string) => writeFileSync(join(folder, name), text);
  // Arguments go to git without a shell. Its output is dropped, but a command that fails throws
  // and stops the filling.
  const git = (...args: string[]) => execFileSync('git', args, { cwd: folder, stdio: 'ignore' });
  const lines = Array.from({ length: 40 }, (_, at) => `export const price${at} = ${at * 10};`);
  // Names the first branch itself, so the machine's git settings do not decide it.
  git('init', '-qb', 'main');
  // A commit needs an author; setting it here keeps it within this repository.
  git('config', 'user.name', 'Ana');
  git('config', 'user.email', 'ana@example.org');
  write('prices.ts', `${lines.join('\n')}\n`);
  write('menu.ts', MENU);
  write('readme.md', '# Site\n\nHow it is built, and how it goes online.\n');
  write('index.html', '<!doctype html>\n<title>Site</title>\n');
  git('add', '.');
  git('commit', '-qm', 'Begin');
  // All three branches point at the first commit.
  for (const name of ['feature/prices-in-two-currencies', 'fix/menu', 'release']) git('branch', name);
  write('readme.md', '# Site\n');
  // Stashing puts the long readme back. It has to come before the edits below, or they would
  // vanish into the stash as well.
  git('stash', 'push', '-qm', 'A shorter readme');
  // Replaces two of the 40 lines: price3 goes from 30 to 35, and price4 gives way to a comment.
  // The diff is small and sits in a long file.
  lines.splice(3, 2, 'export const price3 = 35;', '// the fourth is gone');
  write('prices.ts', `${lines.join('\n')}\n`);
  // Keeps the huge file out of git's status, and does so without an ignore file that would show up
  // as a change itself.
  writeFileSync(join(folder, '.git/info/exclude'), 'film.bin\n');
  write('film.bin', '');
  truncateSync(join(folder, 'film.bin'), 2 ** 31); // on its way for as long as a picture takes
  // A file that git does not know yet, beside the changed one.
  write('about.html', '<!doctype html>\n');
}
