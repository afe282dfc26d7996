import { expect, test } from 'vitest';
import { Pacer } from './pacer.ts';

test('while the view moves one terminal has its turn in each frame, and none waits longer than the others', () => {
  const frames: ((now: number) => void)[] = [];
  const pacer = new Pacer((tick) => frames.push(tick));
  const turns: number[] = [];
  const terminals = Array.from({ length: 5 }, (_, index) => ({
    allow() {
      turns.push(index);
      pacer.want(this); // it prints without pause
    },
  }));
  let now = 0;
  const frame = () => frames.shift()!((now += 16));
  pacer.moving = true;
  for (const terminal of terminals) pacer.want(terminal);
  for (let index = 0; index < 10; index++) frame();
  expect(turns).toEqual([0, 1, 2, 3, 4, 0, 1, 2, 3, 4]);
  turns.length = 0;
  pacer.moving = false;
  frame();
  expect(turns).toEqual([0, 1, 2, 3, 4]);
  expect(frames).toHaveLength(1);
});
