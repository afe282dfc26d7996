/*
 * Drives an Organizer on a staged board in a browser page and checks the frames, the sent moves
 * and the camera goal that result. Each test calls open first: it fills the shared stage and
 * organizer that the helpers and checks read. The host built there records a move and then passes
 * it to the store, so the frames are read from the board itself.
 */
import { page } from '@vitest/browser/context';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { node, openStage, workspace, type Stage } from '../../../../test/pages/canvas-stage.ts';
import type { Node } from '../../../shared/workspace.ts';
import { motionPrefs } from '../motion.ts';
import { Organizer } from './organizer.ts';

let stage: Stage;
let organizer: Organizer;

function open(nodes: Node[]): void {
  stage = openStage(workspace(nodes));
  const { canvas, sent } = stage;
  organizer = new Organizer({
    board: () => canvas.current,
    canvasArea: () => canvas.areas.canvasArea,
    moveNodes: (board, moves) => {
      sent.push({ kind: 'moveNodes', moves });
      void board.store.intent({ kind: 'moveNodes', moves });
    },
    animateCamera: (camera) => canvas.view.animate(camera),
  });
}

const card = (id: string, x: number, y: number, kind = 'cloud') => node(id, { x, y, w: 300, h: 200 }, { kind });
/**
 * Gives x, y, w, h in that order, so slice(0, 2) in the tests is the position alone.
 */
const frame = (id: string) => Object.values(stage.board.cards.get(id)!.frame);

beforeAll(() => page.viewport(1200, 800));
beforeEach(() => {
  motionPrefs.lite = true;
});

test('the same cards again are organized for reading, then in the grid again', () => {
  open([card('a', 3, 5), card('b', 411, 17)]);
  stage.canvas.select(['a', 'b']);
  organizer.organizeSelection();
  expect([frame('a'), frame('b')]).toEqual([
    [0, 0, 300, 200],
    [320, 0, 300, 200],
  ]);
  organizer.organizeSelection();
  expect([frame('a'), frame('b')]).toEqual([
    [0, 0, 380, 510],
    [400, 0, 380, 510],
  ]);
  const shown = stage.canvas.view.goal;
  organizer.organizeSelection();
  expect(stage.canvas.view.goal).toEqual(shown); // the grid leaves the view alone
});

test('a block that would touch another card goes right of all that is in its band', () => {
  open([card('a', 0, 0), card('other', 315, 0), card('far', 900, 100)]);
  organizer.forReading(['a']);
  // Both other cards share the band of a; the far one ends at 1200, and four steps of 20 more make
  // 1280.
  expect(frame('a').slice(0, 2)).toEqual([1280, 0]);
  expect([frame('other'), frame('far')]).toEqual([
    [315, 0, 300, 200],
    [900, 100, 300, 200],
  ]);
});

test('a grid that would cover a card goes where there is room', () => {
  open([card('a', 0, 0), card('b', 900, 0), card('other', 330, 40)]);
  organizer.arrange(['a', 'b']);
  // The grid from x 0 would put b over the card at 330. That card ends at 630, so 630 + 80 = 710
  // snaps to 720, and b follows 320 further on.
  expect([frame('a').slice(0, 2), frame('b').slice(0, 2)]).toEqual([
    [720, 0],
    [1040, 0],
  ]);
});

test('the view goes along when the cards find room only out of sight', () => {
  open([card('a', 0, 0), card('b', 900, 0), node('wide', { x: 330, y: 40, w: 4000, h: 200 }, { kind: 'cloud' })]);
  organizer.arrange(['a', 'b']);
  const { x, y, w, h } = stage.board.cards.get('a')!.frame;
  const { canvas } = stage;
  // Adding the camera's offset to a canvas position gives the screen position only at zoom 1.
  const [left = 0, top = 0] = [canvas.view.goal!.x + x, canvas.view.goal!.y + y];
  const area = canvas.areas.canvasArea;
  expect(left > area.x && top > area.y && left + w < area.x + area.w && top + h < area.y + area.h).toBe(true);
});

test('organizing what is organized changes nothing', () => {
  open([card('a', 0, 0), card('b', 320, 0)]);
  organizer.align('top', ['a', 'b']);
  // Both tops are at 0 already, so no frame differs and no move is sent.
  expect(stage.sent).toEqual([]);
});
