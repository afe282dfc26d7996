/*
 * Resizes one window to several widths and asks the page itself which element lies at given
 * points, to find bars that cover a card's tab or buttons that cannot be hit. The card made at the
 * start stays selected, so that the action bar is there. Each test puts the lifted card or the
 * sidebar back as it was, because the next width starts from there.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { WholeApp } from './whole-app.ts';

// The narrowest windows have no room for all bars in one row, least of all beside what stands for the hidden sidebar.

let app: WholeApp;

beforeAll(async () => {
  app = await WholeApp.start();
  const workspace = await app.firstWorkspace('A loja com um nome comprido');
  const frame = { x: 0, y: 0, w: 420, h: 300 };
  const [card] = await app.send(workspace, [{ kind: 'createTerminal', title: 'API', target: LOCAL, frame }]);
  await app.until(`__kest.cards().length === 1`);
  await app.run(`__kest.select(['${card}'])`);
  await app.page.locator('#actionbar').waitFor();
});
afterAll(() => app?.stop());

/** Buttons that lie under something else, or outside the window. */
const BARS = '#toolbar, #actionbar, .canvas-corner, .side-floating, .tabs-title';
/**
 * A script for the page. It takes the middle of each visible button and keeps those where another
 * element is hit. Outside the window `elementFromPoint` gives null, which no button contains, so
 * such a button is kept as well. The names make a failure readable.
 */
const COVERED = `[...document.querySelectorAll(':is(${BARS}) button')]
  .filter((button) => button.checkVisibility({ visibilityProperty: true }))
  .filter((button) => {
    const { x, y, width, height } = button.getBoundingClientRect();
    return width > 0 && !button.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  })
  .map((button) => button.ariaLabel || button.textContent)`;

test.each([720, 940, 1440])('no bar lies on the tab of a lifted card at a width of %i', async (width) => {
  await app.page.setViewportSize({ width, height: 640 });
  // Two frames, because the first callback still runs before that frame is laid out and painted.
  await app.run('new Promise((laidOut) => requestAnimationFrame(() => requestAnimationFrame(laidOut)))');
  const tab = `document.querySelector('.card.lifted > .tab')`;
  await app.run(`__kest.select([__kest.cards()[0].id])`);
  await app.page.keyboard.press('Control+Shift+Enter');
  // While there is no lifted tab this compares undefined with 0 and goes on waiting.
  await app.until(`${tab}?.parentElement.getAnimations().length === 0`); // it has landed
  // Walks along the middle of the tab pixel by pixel: a width of 120.5 gives the steps 0 to 119.
  const covered = `(({ x, y, width, height }) => [...Array(Math.floor(width)).keys()].some((step) =>
    document.elementFromPoint(x + step, y + height / 2)?.closest('.bar')))(${tab}.getBoundingClientRect())`;
  expect(await app.run(covered)).toBe(false);
  // The same keys put the card back, so that the next width can lift it anew.
  await app.page.keyboard.press('Control+Shift+Enter');
  await app.until(`!${tab}`);
});

describe.each(['Canvas', 'Abas'])('%s', (view) => {
  beforeAll(() => app.page.getByRole('button', { name: view, exact: true }).click());

  test.each([720, 860, 1000, 1100, 1280])('every button of the bars can be clicked at a width of %i', async (width) => {
    await app.page.setViewportSize({ width, height: 640 });
    // The first round checks with the sidebar shown and then hides it, the second checks without
    // it and brings it back.
    for (const button of ['Esconder a barra lateral', 'Mostrar a barra lateral']) {
      await expect.poll(() => app.run(COVERED)).toEqual([]);
      await app.page.getByRole('button', { name: button }).click();
    }
  });
});
