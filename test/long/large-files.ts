// Files and texts that are longer than what the browser takes at once.
import { closeSync, ftruncateSync, openSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { WholeApp } from '../window/whole-app.ts';

/**
 * Decimal, so `90 * MB` is 90,000,000 bytes.
 */
const MB = 1_000_000;

/** One page, and a stream as long as wanted that nobody looks at. */
function writePDF(path: string, padding: number): void {
  const file = openSync(path, 'w');
  let at = 0;
  // Writes go to an explicit position, and `at` is the only record of it. With latin1 one
  // character is one byte, so `at` stays a true byte offset.
  const write = (text: string): void => void (at += writeSync(file, text, at, 'latin1'));
  const places: number[] = [];
  const object = (text: string): void => {
    // The offset is noted before the write because the table at the end needs where each object
    // begins. The header has 9 bytes, so object 1 is noted at 9, and `places.length` is then 1,
    // its number.
    places.push(at);
    write(`${places.length} 0 obj\n${text}`);
  };
  write('%PDF-1.4\n');
  object('<< /Type /Catalog /Pages 2 0 R >>\nendobj\n');
  object('<< /Type /Pages /Kids [3 0 R] /Count 1 >>\nendobj\n');
  object('<< /Type /Page /Parent 2 0 R /MediaBox [0 0 420 600] >>\nendobj\n');
  object(`<< /Length ${padding} >>\nstream\n`);
  // Nothing is written for the stream. Moving the position on leaves a gap that reads as zeros, so
  // the file has its full size without 90 MB passing through memory. The gap must be as long as
  // the `/Length` above.
  at += padding;
  write('\nendstream\nendobj\n');
  const table = at;
  // An entry must have exactly 20 bytes: ten digits, a space, five digits, a space, `n`, a space
  // and the line feed. Object 1 gives `0000000009 00000 n `.
  const entries = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('');
  // Size 5 is the four objects and the free entry 0 that heads the table.
  write(`xref\n0 5\n0000000000 65535 f \n${entries}trailer << /Size 5 /Root 1 0 R >>\nstartxref\n${table}\n%%EOF\n`);
  closeSync(file);
}

/**
 * Extends the new file with zeros up to the length. It has the size and name of a film or picture,
 * but no content that could be decoded.
 */
function writeEmpty(path: string, length: number): void {
  const file = openSync(path, 'w');
  ftruncateSync(file, length);
  closeSync(file);
}

/** The window answers with them on the canvas, and so does a new start. */
export async function showLargeFiles(): Promise<void> {
  const app = await WholeApp.start({
    prepare: (folder) => {
      writePDF(join(folder, 'home', 'contrato.pdf'), 90 * MB);
      writeEmpty(join(folder, 'home', 'filme.mp4'), 500 * MB);
      writeEmpty(join(folder, 'home', 'foto.png'), 90 * MB);
    },
  });
  try {
    const workspace = await app.firstWorkspace('Loja');
    const home = join(app.folder, 'home');
    const frame = { x: 0, y: 0, w: 320, h: 340 };
    const target = { kind: 'local' } as const;
    const [tree] = await app.send(workspace, [{ kind: 'createFileTree', frame, target, root: home }]);
    const row = (name: string) => app.page.locator(`.card[data-id="${tree}"] .ft-row`, { hasText: name });
    for (const [at, name] of ['contrato.pdf', 'filme.mp4', 'foto.png'].entries()) {
      await row(name).hover();
      await app.page.mouse.down();
      await app.page.mouse.move(700, 200, { steps: 5 });
      // Each file is dropped 20 to the right of and below the one before: 720,300, then 740,320,
      // then 760,340.
      await app.page.mouse.move(720 + 20 * at, 300 + 20 * at, { steps: 5 });
      await app.page.mouse.up();
      await app.until(`__kest.cards().some(({ title }) => title === '${name}')`, 20);
    }
    await answers(app, workspace);
    await app.quit();
    await app.again();
    await answers(app, workspace);

    await app.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
    // The page builds the text itself; only this short expression is sent to it.
    await app.run(`navigator.clipboard.writeText('x'.repeat(${150 * MB}))`);
    // Reading may succeed or be refused, and both are accepted. What counts is that the window
    // still answers afterwards.
    await app.run(`kestNative.readClipboard().then(() => 'read', () => 'refused')`);
    await answers(app, workspace);
  } finally {
    await app.stop();
  }
}

/** The first page of the PDF is drawn, and what the page asks is answered at once. */
async function answers(app: WholeApp, workspace: string): Promise<void> {
  await app.run(`__kest.action({ kind: 'zoomFit' })`);
  // Fitting the board first brings the PDF's card into view, wherever it was dropped.
  await app.until(`__kest.boardInfo().files.some(({ pdf }) => pdf?.drawn === 1)`, 20);
  const asked = performance.now();
  await app.ask('workspace.open', { id: workspace });
  expect(performance.now() - asked).toBeLessThan(2000);
}
