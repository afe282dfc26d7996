/*
 * Paints the rings, bubbles and ink drops that the animator holds, and changes none of them. A
 * ring's progress comes from the animator's clock, that of a bubble or drop from its own age.
 */
import type { VoiceAnimator } from './animator.ts';
import { COLORS, css } from './colors.ts';
import { dot } from './curves.ts';
import type { Particle } from './particles.ts';

/** How much of a particle shows: it comes and goes softly. */
const shown = ({ age, lifetime }: Particle): number => Math.sin(Math.PI * Math.min(1, age / lifetime));

export function drawWaves(context: CanvasRenderingContext2D, { waves, t, x, y, s }: VoiceAnimator): void {
  context.save();
  context.globalCompositeOperation = 'lighter';
  for (const { start, duration, radius, color } of waves) {
    const u = (t - start) / duration;
    // A ring may still wait for its start; one that is over is passed by, not removed.
    if (u < 0 || u >= 1) continue;
    context.beginPath();
    // It spreads fast and then slows: at half its time it has 87.5% of its radius. The floor of
    // 0.35 keeps it visible about a tiny figure.
    context.arc(x, y, (1 - (1 - u) ** 3) * radius * Math.max(s, 0.35), 0, 2 * Math.PI);
    context.strokeStyle = css(color, 0.5 * (1 - u));
    context.lineWidth = 2.5 * (1 - u) + 0.5;
    context.stroke();
  }
  context.restore();
}

export function drawBubbles(context: CanvasRenderingContext2D, { bubbles }: VoiceAnimator): void {
  context.lineWidth = 1;
  for (const bubble of bubbles) {
    const { x, y, r } = bubble;
    const alpha = 0.55 * shown(bubble);
    context.beginPath();
    context.arc(x, y, r, 0, 2 * Math.PI);
    context.strokeStyle = css(COLORS.abyssLight, alpha);
    context.stroke();
    context.fillStyle = css([255, 255, 255], alpha / 2);
    dot(context, { x: x - 0.35 * r, y: y - 0.35 * r }, 0.28 * r);
  }
}

export function drawInk(context: CanvasRenderingContext2D, { inks }: VoiceAnimator): void {
  context.save();
  // Overlapping drops add their light, so a dense stream glows brighter.
  context.globalCompositeOperation = 'lighter';
  for (const drop of inks) {
    const alpha = shown(drop);
    context.fillStyle = css(COLORS.abyssLight, 0.16 * alpha);
    // A faint halo of 3.2 radii lies under the solid core.
    dot(context, drop, 3.2 * drop.r);
    context.fillStyle = css(COLORS.abyssLight, 0.85 * alpha);
    dot(context, drop, drop.r);
  }
  context.restore();
}
