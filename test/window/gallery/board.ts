/*
 * Shows the files and drawings that lie on the Desk canvas. A screen finds its card by file name,
 * or its shape by a condition that runs inside the window, and then goes near it. What it returns
 * is the part to picture; the shape screens return nothing and leave the bar in view.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { LONG_NAME } from './desk.ts';
import type { Screens, Stage } from './stage.ts';

/**
 * The condition is pasted into the window's code as source, so it has to call the item node.
 */
const idsOf = (stage: Stage, which: string) =>
  stage.app.run<string[]>(`__kest.view().nodes.filter((node) => ${which}).map(({ id }) => id)`);

/** Selects what a condition holds for, and goes near it. */
async function selected(stage: Stage, which: string): Promise<void> {
  await stage.show('Desk');
  // Takes the first match and counts on there being one.
  const [id] = await idsOf(stage, which);
  await stage.near(id!);
  await stage.app.run(`__kest.select(['${id}'])`);
  await stage.still();
}

async function file(stage: Stage, name: string) {
  await stage.show('Desk');
  return stage.near((await stage.app.card(name)).id);
}

export const board: Screens = {
  'file-picture': (stage) => file(stage, 'beach.svg'),
  'file-film': (stage) => file(stage, 'clip.webm'),
  'file-film-broken': (stage) => file(stage, 'broken.mp4'),
  'file-text': (stage) => file(stage, 'orders.csv'),
  'file-gone': async (stage) => {
    // The screen runs again for each language and size; force lets the later runs find the file
    // already removed.
    rmSync(join(stage.agents.path, 'files/gone.mp4'), { force: true });
    const el = await file(stage, 'gone.mp4');
    await el.locator('.file-view').dblclick();
    await stage.still();
    return el;
  },
  'file-other': (stage) => file(stage, LONG_NAME),
  'board-shape': (stage) => selected(stage, `node.drawing?.shape === 'diamond'`),
  'board-arrow': (stage) => selected(stage, `node.drawing?.shape === 'arrow'`),
  'board-text': (stage) => selected(stage, `node.text`),
  'board-color': async (stage) => {
    // The color button belongs to the bar of a selected shape, so the shape is selected first.
    await board['board-shape']!(stage);
    await stage.page.locator('#boardbar [name=color]').click();
    return stage.page.locator('.kest-menu').last();
  },
};
