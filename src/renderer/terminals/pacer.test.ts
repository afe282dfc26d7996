/*
 * Drives a Pacer by hand: the frame function given to its constructor only stores the tick, so the
 * test chooses each timestamp and sees who is allowed when.
 */
import { expect, test } from 'vitest';
import { noteTyping } from '../base/typing-watch.ts';
import { Pacer, TURN_MS } from './pacer.ts';

test('while the view moves one terminal at a time has its turn, seldom, and none waits longer than the others', () => {
  const frames: ((now: number) => void)[] = [];
  const pacer = new Pacer((tick) => frames.push(tick));
  const turns: number[] = [];
  const terminals = Array.from({ length: 5 }, (_, index) => ({
    isFlooded: false,
    allow() {
      turns.push(index);
      pacer.want(this); // it prints without pause
    },
  }));
  let now = 0;
  // Frames come 16 ms apart, so a wait of TURN_MS (90) ends with the sixth: turns fall at 16, 112
  // and so on, the tenth at 880.
  const frame = () => frames.shift()!((now += 16));
  pacer.moving = true;
  for (const terminal of terminals) pacer.want(terminal);
  const began = now;
  while (turns.length < 10) frame();
  expect(turns).toEqual([0, 1, 2, 3, 4, 0, 1, 2, 3, 4]);
  expect(now - began).toBeGreaterThan(9 * TURN_MS);
  turns.length = 0;
  pacer.moving = false;
  frame();
  expect(turns).toEqual([0, 1, 2, 3, 4]);
  expect(frames).toHaveLength(1);
});

test('after a key floods have their turns, and a terminal that prints little waits for none', () => {
  let frame: (now: number) => void = () => {};
  const pacer = new Pacer((tick) => (frame = tick));
  const allowed = { flood: 0, other: 0 };
  const names = ['flood', 'flood', 'other'] as const;
  const terminals = names.map((name) => ({ isFlooded: name === 'flood', allow: () => void allowed[name]++ }));
  noteTyping();
  // Six frames, 0 to 75. `lastTurn` starts at -TURN_MS, so the first flood has its turn at 0; the
  // next could come at 90, and the second flood still waits.
  for (let now = 0; now < TURN_MS; now += 15) {
    for (const terminal of terminals) pacer.want(terminal);
    frame(now);
  }
  expect(allowed).toEqual({ flood: 1, other: 6 });
});
