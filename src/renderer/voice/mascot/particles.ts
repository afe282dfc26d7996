// What rises, flows and spreads about the figure. Each step filters the lists, which their birth rates keep short.
import type { Frame, Point } from '../../../shared/frame.ts';
import type { Rgb } from './colors.ts';

/** A ring that spreads; times are seconds of the animation. */
export interface Wave {
  readonly start: number;
  readonly duration: number;
  readonly radius: number;
  readonly color: Rgb;
}

export interface Particle {
  x: number;
  y: number;
  age: number;
  readonly r: number;
  readonly phase: number;
  readonly lifetime: number;
}

export interface Bubble extends Particle {
  readonly vy: number;
}

export interface InkDrop extends Particle {
  vx: number;
  vy: number;
  readonly target: Point;
}

/** The figure's centre and its scale. */
export interface Place extends Point {
  readonly s: number;
}

const between = (from: number, to: number): number => from + Math.random() * (to - from);

export function newBubble({ x, y, s }: Place): Bubble {
  const size = Math.max(s, 0.45);
  return {
    x: x + between(-0.5, 0.5) * 150 * s,
    y: y + between(30, 100) * s,
    r: between(1.2, 3.8) * size,
    vy: -between(26, 76) * size,
    phase: between(0, 2 * Math.PI),
    age: 0,
    lifetime: between(1.5, 3.3),
  };
}

/** It flies from the figure to somewhere in `goal`. */
export function newInkDrop({ x, y, s }: Place, goal: Frame): InkDrop {
  const direction = between(0, 2 * Math.PI);
  const speed = between(120, 340);
  return {
    x: x + between(-30, 30) * s,
    y: y + 50 * s,
    vx: speed * Math.cos(direction),
    vy: speed * Math.sin(direction),
    target: {
      x: goal.x + 20 + Math.random() * (goal.w - 40),
      y: goal.y + 30 + Math.random() * Math.max(10, goal.h - 70),
    },
    r: between(1.4, 4.6) * Math.max(s, 0.5),
    phase: between(0, 2 * Math.PI),
    age: 0,
    lifetime: between(1.1, 2),
  };
}

/** Whether it lives on. */
export function moveBubble(bubble: Bubble, t: number, dt: number): boolean {
  bubble.age += dt;
  bubble.y += bubble.vy * dt;
  bubble.x += Math.sin(2.2 * t + bubble.phase) * 12 * dt;
  return bubble.age <= bubble.lifetime;
}

export function moveInkDrop(drop: InkDrop, t: number, dt: number): boolean {
  const { x, y, phase, target } = drop;
  const drag = 0.08 ** dt;
  drop.age += dt;
  drop.vx = (drop.vx + (5 * (target.x - x) + 160 * Math.sin(0.025 * y + 3 * t + phase)) * dt) * drag;
  drop.vy = (drop.vy + (5 * (target.y - y) + 160 * Math.cos(0.025 * x + 2.6 * t + phase)) * dt) * drag;
  drop.x += drop.vx * dt;
  drop.y += drop.vy * dt;
  return drop.age <= drop.lifetime;
}
