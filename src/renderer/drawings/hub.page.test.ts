/*
 * Checks that DrawHub's released() clears the active card when it is the drawing that lets go, and
 * leaves another active card alone.
 */
import { expect, test } from 'vitest';
import { node, openStage, workspace } from '../../../test/pages/canvas-stage.ts';
import { DrawHub } from './hub.ts';

test('an Escape in a drawing that is read late takes nothing from the card to which the person has gone on', () => {
  const frame = { x: 0, y: 0, w: 300, h: 200 };
  const { board, canvas } = openStage(workspace([node('drawing', frame), node('note', frame)]));
  // The hub's constructor places its tool after this button, so it must exist first.
  document.body.append(Object.assign(document.createElement('button'), { id: 'tool-tree' }));
  const request = async () => ({ ok: {} });
  const others = {
    toast: () => {},
    chooseTool: () => {},
    ready: () => false,
    theme: () => 'dark' as const,
    intent: () => {},
  };
  const host = new DrawHub({ canvas, request, ...others }).host(board);
  canvas.use(board, 'note');
  // The drawing lets go after the note has become active.
  host.released('drawing');
  expect(board.chosen.activeId).toBe('note');
  canvas.use(board, 'drawing');
  host.released('drawing');
  expect(board.chosen.activeId).toBeNull();
});
