// Paints one frame of the figure, back to front.
import type { VoiceAnimator } from './animator.ts';
import { DELIVERY_TIME } from './animator.ts';
import { drawBody } from './body.ts';
import { clamp01 } from './colors.ts';
import { drawHUD } from './hud.ts';
import { drawBubbles, drawInk, drawWaves } from './particle-drawings.ts';
import { drawPacket, drawSendArm } from './send-arm.ts';

/** The arm of a written phrase moves faster than that of a sent text, so that it is back in time. */
const ARM_BACK = 1.4;

/** `said`: the text that the packet of a sent message carries. */
export function drawFrame(context: CanvasRenderingContext2D, figure: VoiceAnimator, said: string): void {
  const { deliveries, phase, sendT, land, pres, s } = figure;
  const flights = deliveries.map((flight) => ({ ...flight, progress: (flight.age / DELIVERY_TIME) * ARM_BACK }));
  if (phase === 'sending') flights.unshift({ age: sendT, progress: sendT, land, text: said });

  drawWaves(context, figure);
  drawBubbles(context, figure);
  const alpha = clamp01(4 * pres);
  if (alpha > 0.01 && s > 0.01) {
    context.save();
    context.globalAlpha = alpha;
    drawHUD(context, figure);
    for (const { progress, land: goal } of flights) drawSendArm(context, figure, progress, goal);
    drawBody(context, figure);
    context.restore();
  }
  drawInk(context, figure);
  for (const { text, progress, land: goal } of flights) drawPacket(context, figure, text, progress, goal);
}
