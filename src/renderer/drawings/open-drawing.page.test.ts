import { expect, test, vi } from 'vitest';
import type { DrawMessage } from '../../shared/drawings.ts';
import { remembered } from '../base/remember.ts';
import type { DrawFrame } from './draw-frame.ts';
import { OpenDrawing } from './open-drawing.ts';

test('while the engine stands still, a picture is remembered with what was drawn after it', async () => {
  const api = { request: () => new Promise<never>(() => {}) };
  const drawing = new OpenDrawing(api, { workspace: 'w', node: 'd' }, {} as DrawFrame);
  const draws = (elements: object[], files: object) =>
    drawing.message({ type: 'save', scene: { elements, files }, count: 1 } as unknown as DrawMessage);
  draws([{ id: 'photo' }], { p: { id: 'p' } });
  draws([{ id: 'photo' }, { id: 'arrow' }], {}); // the page hands over each picture once
  void drawing.flush();
  await vi.waitFor(() =>
    expect(JSON.parse(remembered('drawing.d')!)).toEqual({
      elements: [{ id: 'photo' }, { id: 'arrow' }],
      files: { p: { id: 'p' } },
    }),
  );
});
