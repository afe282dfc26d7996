// Whiteboards in cards: an empty one, one that somebody has drawn on, and a narrow one.
import type { Locator } from 'playwright';
import type { Screens, Stage } from './stage.ts';

/**
 * A card is found again by its x, so no two places may share one.
 */
const PLACES = {
  empty: { x: 0, y: 0, w: 840, h: 600 },
  drawn: { x: 900, y: 0, w: 840, h: 600 },
  narrow: { x: 1800, y: 0, w: 420, h: 460 },
};

/**
 * Common values first, then whatever the element changes. The fixed seed gives the rough strokes
 * the same shape in every run.
 */
const shape = (id: string, type: string, x: number, y: number, more: object = {}) => ({
  ...{ id, type, x, y, width: 170, height: 80, strokeColor: '#1e1e1e', roughness: 1, seed: 7, roundness: { type: 3 } },
  ...more,
});
const text = (id: string, x: number, y: number, words: string) =>
  shape(id, 'text', x, y, { text: words, originalText: words, fontSize: 20, fontFamily: 5, width: 170, height: 25 });
/**
 * Points count from the arrow's own corner. The one at 180 is 110 long and ends at 290, ten away
 * from the shapes on both sides.
 */
const arrow = (id: string, x: number, y: number) =>
  shape(id, 'arrow', x, y, { width: 110, height: 0, endArrowhead: 'arrow', points: [[0, 0], [110, 0]] }); // prettier-ignore

const SCENE = {
  elements: [
    shape('a', 'rectangle', 0, 0, { backgroundColor: '#a5d8ff', fillStyle: 'hachure' }),
    shape('b', 'ellipse', 300, 0, { strokeColor: '#e03131' }),
    shape('c', 'diamond', 300, 160, { strokeColor: '#2f9e44' }),
    ...[text('d', 50, 28, 'Cart'), text('e', 345, 28, 'Orders'), text('f', 0, 180, 'Nobody pays twice')],
    arrow('g', 180, 40),
  ],
  files: {},
};

/**
 * The first call makes the workspace and its cards; later ones find it by name and go straight to
 * the card.
 */
async function card(stage: Stage, name: keyof typeof PLACES): Promise<Locator> {
  const { app } = stage;
  if (!(await app.run(`__kest.workspaces().some((one) => one.name === 'Drawings')`))) {
    const workspace = await app.workspace('Drawings');
    const made = await app.send(
      workspace,
      Object.values(PLACES).map((frame) => ({ kind: 'createDrawCard', frame })),
    );
    // The new ids are taken to come in the order of the places, so skipping the first leaves the
    // empty board empty while the other two get the scene.
    for (const node of made.slice(1)) await app.ask('draw.save', { workspace, node, rev: 0, scene: SCENE });
  }
  await stage.show('Drawings');
  const { id } = (await app.cards()).find(({ frame }) => frame.x === PLACES[name].x)!;
  const el = await stage.near(id);
  await app.until(`__kest.draw('${id}')?.loaded`, 60);
  // The focus makes the keys go to the board; selecting everything in draw-chosen depends on it.
  await app.run(`__kest.focusCard('${id}')`);
  await stage.still();
  return el;
}

export const drawings: Screens = {
  'draw-empty': (stage) => card(stage, 'empty'),
  'draw-drawn': (stage) => card(stage, 'drawn'),
  'draw-chosen': async (stage) => {
    const el = await card(stage, 'drawn');
    await stage.page.keyboard.press('Control+KeyA');
    await stage.still();
    return el;
  },
  'draw-narrow': (stage) => card(stage, 'narrow'),
};
