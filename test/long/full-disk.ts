// A small disk of its own for the engine's data, which runs full while a workspace changes.
import { spawnSync } from 'node:child_process';
import { closeSync, mkdirSync, openSync, rmSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import type { Workspace } from '../../src/shared/workspace.ts';
import { WholeApp } from '../window/whole-app.ts';

/**
 * A tmpfs of 4 MB mounted over a folder. One file, `ballast`, takes up what is left of it, and
 * removing that file gives the room back.
 */
class SmallDisk {
  private readonly folder: string;

  constructor(folder: string) {
    this.folder = folder;
    mkdirSync(folder, { recursive: true });
  }

  /** Answers why it could not be mounted, if so. */
  mount(): string {
    const { status, stderr } = spawnSync('mount', ['-t', 'tmpfs', '-o', 'size=4m', 'kestrun-test', this.folder]);
    // An empty answer means success, so a failure without a message gets words of its own.
    return status === 0 ? '' : String(stderr).trim() || 'mount failed';
  }

  fill(): void {
    const file = openSync(join(this.folder, 'ballast'), 'w');
    try {
      // Has no end of its own: it writes 4 KB blocks until the disk refuses one, after 1024 at the
      // most.
      for (const block = Buffer.alloc(4096); ;) writeSync(file, block);
    } catch (error) {
      // Any other error than a full disk fails the test here, and the file is closed all the same.
      expect((error as NodeJS.ErrnoException).code).toBe('ENOSPC');
    } finally {
      closeSync(file);
    }
  }

  free(): void {
    rmSync(join(this.folder, 'ballast'));
  }

  unmount(): void {
    // `-l` detaches the disk even while something still uses it. The result is ignored, so this
    // also does when nothing was mounted.
    spawnSync('umount', ['-l', this.folder]);
  }
}

/**
 * Evaluated in the window. Sorted and turned into text, so two states can be compared whatever
 * order the cards come in; `stored` builds the same text from the engine's answer.
 */
const frames = `JSON.stringify(__kest.cards().map(({ id, frame }) => [id, frame]).sort())`;

/** Answers why it could not run, if so. */
export async function runFull(): Promise<string> {
  let disk!: SmallDisk;
  let refused = '';
  // Handed to the start of the app, so the disk lies over the `engine` folder before the engine
  // puts its data there.
  const prepare = (folder: string): void => {
    disk = new SmallDisk(join(folder, 'engine'));
    refused = disk.mount();
  };
  const app = await WholeApp.start({ env: { SHELL: '/bin/sh' }, prepare });
  try {
    // Leaves through `finally`, so the app is stopped here too.
    if (refused) return refused;
    const workspace = await app.firstWorkspace('Loja');
    const terminal = await app.terminal(workspace, 'Um');
    await app.terminal(workspace, 'Dois', { x: 700, y: 0, w: 600, h: 400 });
    const [note] = await app.send(workspace, [
      { kind: 'createNote', frame: { x: 0, y: 500, w: 340, h: 200 }, text: '' },
    ]);
    await app.run(`__kest.action({ kind: 'zoomFit' })`);

    const stored = async (): Promise<string> => {
      const { workspace: kept } = await app.ask<{ workspace: Workspace }>('workspace.open', { id: workspace });
      return JSON.stringify(kept.nodes.map(({ id, frame }) => [id, frame]).sort());
    };

    disk.fill();
    const before = await app.run(frames);
    await app.page.waitForTimeout(1300); // an error interrupts nobody who has just been writing
    await drag(app, 'Um', 60);
    await app.until(`__kest.toast()`);
    expect(await app.run('__kest.toast()')).toBe('O motor recusou a mudança: O disco está cheio.');
    await app.page.getByRole('button', { name: 'OK' }).click();
    // The refused move has been taken back in the window as well.
    expect(await app.run(frames)).toBe(before);
    // The two quotes vanish only in the output, so the typed command itself does not count as
    // `stillhere`.
    await app.type(terminal, `echo still''here`);
    await app.until(`__kest.terminal('${terminal}').lines.includes('stillhere')`);

    await app.run(`__kest.focusCard('${note}')`);
    await app.until(`__kest.note('${note}')?.focused`);
    await app.page.keyboard.type('ata');
    await app.until(`__kest.toast()?.includes('assim que houver espaço')`);

    // Nothing is typed after this: the text that could not be kept has to be stored without the
    // person's help.
    disk.free();
    const written = async (): Promise<string | undefined> => {
      const { workspace: kept } = await app.ask<{ workspace: Workspace }>('workspace.open', { id: workspace });
      return kept.nodes.find(({ id }) => id === note)?.note?.text;
    };
    await expect.poll(written).toBe('ata');
    await drag(app, 'Dois', 90);
    // `before` is text already, so it is quoted once more to stand as a string in the script.
    await app.until(`${frames} !== ${JSON.stringify(before)}`);
    const after = await app.run(frames);
    await expect.poll(stored).toBe(after); // the window shows a move before it is kept
    process.kill(app.enginePid, 'SIGKILL');
    // The loss has to be seen first, or the old `ready` would end the next wait at once.
    await app.until(`__kest.status !== 'ready'`);
    await app.until(`__kest.status === 'ready'`);
    expect(await app.run(frames)).toBe(after);
    return '';
  } finally {
    await app.stop(() => disk.unmount());
  }
}

/**
 * Takes the tab at its centre, where `hover` has put the mouse, and moves it equally far right and
 * down: 60 pixels in five moves of 12.
 */
async function drag(app: WholeApp, title: string, by: number): Promise<void> {
  const tab = await app.tab(title);
  await tab.hover(); // waits until it rests
  const { x, y, width, height } = (await tab.boundingBox())!;
  const { mouse } = app.page;
  await mouse.down();
  await mouse.move(x + width / 2 + by, y + height / 2 + by, { steps: 5 });
  await mouse.up();
}
