/*
 * Checks how OpenDrawing holds on to a change until the engine has taken it, with the engine
 * reduced to one stubbed request function. No test loads its drawing: a save message is handed
 * over directly, so the frame can be an empty object or a single stubbed call. Each test has a
 * node of its own, because remembered text is keyed by node and would otherwise carry over into
 * the next test.
 */
import { expect, test, vi } from 'vitest';
import type { DrawMessage } from '../../shared/drawings.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { remembered } from '../base/remember.ts';
import type { DrawFrame } from './draw-frame.ts';
import { OpenDrawing } from './open-drawing.ts';

test('while the engine stands still, a picture is remembered with what was drawn after it', async () => {
  // A promise that never settles keeps the first save under way for the whole test, so the second
  // change can only wait behind it.
  const api = { request: () => new Promise<never>(() => {}) };
  const drawing = new OpenDrawing(api, { workspace: 'w', node: 'd' }, {} as DrawFrame);
  const draws = (elements: object[], files: object) =>
    drawing.message({ type: 'save', scene: { elements, files }, count: 1 } as unknown as DrawMessage);
  draws([{ id: 'photo' }], { p: { id: 'p' } });
  draws([{ id: 'photo' }, { id: 'arrow' }], {}); // the page hands over each picture once
  // Not awaited, since it would wait for that save for ever. The kept text is written before that
  // point: elements from the waiting change, files from both.
  void drawing.flush();
  await vi.waitFor(() =>
    expect(JSON.parse(remembered('drawing.d')!)).toEqual({
      elements: [{ id: 'photo' }, { id: 'arrow' }],
      files: { p: { id: 'p' } },
    }),
  );
});

test('a full disk is told of once, and the drawing is stored when there is room', async () => {
  let isFull = true;
  const request = async (): Promise<EngineReply> =>
    isFull ? { err: { code: 'full', msg: '' } } : { ok: { rev: 1, missing: [] } };
  const drawing = new OpenDrawing({ request }, { workspace: 'w', node: 'e' }, {} as DrawFrame);
  const told = vi.fn();
  drawing.onFull = told;
  const draws = () =>
    drawing.message({
      type: 'save',
      scene: { elements: [{ id: 'a' }], files: {} },
      count: 1,
    } as unknown as DrawMessage);
  for (let stroke = 0; stroke < 2; stroke++) {
    draws();
    await vi.waitFor(() => expect(remembered('drawing.e')).not.toBeNull());
  }
  expect(told).toHaveBeenCalledOnce();
  isFull = false;
  // The next attempt comes from the 2000 ms retry timer, later than the 1000 ms that vi.waitFor
  // allows by default.
  await vi.waitFor(() => expect(drawing.isStored).toBe(true), 10_000);
  expect(remembered('drawing.e')).toBeNull();
});

test('what was drawn after a save whose answer got lost is stored too', async () => {
  const [first, second] = [{ id: 'first' }, { id: 'second' }];
  const saved: object[] = [];
  const request = async (_method: string, save: object): Promise<EngineReply> => {
    saved.push(save);
    const current = { rev: 1, scene: { elements: [first], files: {} } };
    // Only the first save is answered as stale, with a current scene that lacks `second`.
    return saved.length === 1 ? { err: { code: 'stale', msg: '', current } } : { ok: { rev: 2, missing: [] } };
  };
  const page = { call: vi.fn() }; // it has both already, and hands over nothing
  const drawing = new OpenDrawing({ request }, { workspace: 'w', node: 'f' }, page as unknown as DrawFrame);
  const scene = { elements: [first, second], files: {} };
  drawing.message({ type: 'save', scene, count: 2 });
  // The second save builds on the revision from the stale answer and carries the joined elements.
  await vi.waitFor(() => expect(saved[1]).toMatchObject({ rev: 1, scene }));
});
