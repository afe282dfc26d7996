// The arm that reaches out to where a phrase is written, and the phrase that travels along it.
import type { Point } from '../../../shared/frame.ts';
import { packetSnippet } from '../../../shared/voice/text.ts';
import { COLORS, css, SUCKER } from './colors.ts';
import { beside, bezier, dot, easeInOut, heading, limbPath, sendCurve, type Joint } from './curves.ts';
import type { Place } from './particles.ts';

/** It shoots out in 0.42 of its progress, and draws back between 1 and 1.4. */
const reach = (progress: number): number =>
  progress < 1 ? 1 - (1 - Math.min(1, progress / 0.42)) ** 3 : 1 - easeInOut(Math.min(1, (progress - 1) / 0.4));

export function drawSendArm(context: CanvasRenderingContext2D, figure: Place, progress: number, land: Point): void {
  const grown = reach(progress);
  // Below this the gradient and the limb would have next to no length.
  if (grown <= 0.005) return;
  const size = Math.max(figure.s, 0.45);
  const curve = sendCurve(figure, land);
  // `u` runs along the whole curve, not the grown part: an arm grown to 0.5 ends 8 wide, and only
  // a full one tapers to 3, both times `size`.
  const width = (u: number) => (13 - 10 * u) * size;
  const joint = (u: number): Joint => ({ ...bezier(curve, u), angle: heading(curve, u), half: width(u) / 2 });
  const [root] = curve;
  const tip = bezier(curve, grown);

  context.save();
  const skin = context.createLinearGradient(root.x, root.y, tip.x, tip.y);
  skin.addColorStop(0, '#F0644B');
  skin.addColorStop(1, '#D24A33');
  context.fillStyle = skin;
  context.shadowColor = css(COLORS.coral, 0.6);
  context.shadowBlur = 8;
  // 45 joints from the root to `grown` inclusive, so the last one is exactly the tip.
  limbPath(
    context,
    Array.from({ length: 45 }, (_, index) => joint((grown * index) / 44)),
  );
  context.fill();
  // Otherwise the suckers would glow too.
  context.shadowBlur = 0;
  context.fillStyle = SUCKER;
  // Suckers keep their places on the curve and appear as the arm passes them: grown to 0.5, it
  // shows five, from 0.1 to 0.44.
  for (let u = 0.1; u < grown - 0.04; u += 0.085) dot(context, beside(joint(u), 0), width(u) * 0.16);
  context.restore();
}

export function drawPacket(
  context: CanvasRenderingContext2D,
  figure: Place,
  text: string,
  progress: number,
  land: Point,
): void {
  // At 0.36 the arm is over 99% out, so the phrase never runs ahead of it.
  if (text === '' || progress < 0.36 || progress > 1) return;
  const way = easeInOut(Math.min(1, (progress - 0.36) / 0.6));
  // The same curve as the arm's, which keeps the phrase on it.
  const { x, y } = bezier(sendCurve(figure, land), way);
  const size = 1 - 0.4 * way;
  const label = packetSnippet(text);
  context.save();
  context.translate(x, y);
  context.scale(size, size);
  // Opaque until 85% of the way, then fading: at 0.925 half is left.
  context.globalAlpha = 1 - Math.max(0, (way - 0.85) / 0.15);
  context.font = '600 13px Geist, sans-serif';
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  // Measured after the font is set, since the width depends on it; 12 pixels stay free on either
  // side.
  const width = context.measureText(label).width + 24;
  context.beginPath();
  context.roundRect(-width / 2, -14, width, 28, 14);
  context.fillStyle = css(COLORS.coral, 1);
  context.shadowColor = css(COLORS.coral, 0.85);
  context.shadowBlur = 10;
  context.fill();
  context.shadowBlur = 0;
  context.fillStyle = '#FFFFFF';
  context.fillText(label, 0, 0.5);
  context.restore();
}
