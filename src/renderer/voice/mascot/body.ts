// The figure itself: six arms, the mantle over their roots, and a face that is a prompt sign.
import type { Point } from '../../../shared/frame.ts';
import type { VoiceAnimator } from './animator.ts';
import { clamp01, COLORS, css, INK, mix, SUCKER } from './colors.ts';
import { beside, dot, limbPath, polyline, type Joint } from './curves.ts';

/** Along the hem from left to right. Angles in radians, a quarter turn pointing down; the curl bends the tip. */
const ARMS = [
  { x: 20, angle: 2.3, length: 30, width: 8.5, curl: 1 },
  { x: 28, angle: 1.95, length: 37, width: 9.5, curl: 0.55 },
  { x: 41, angle: 1.72, length: 40, width: 10.5, curl: -0.3 },
  { x: 59, angle: 1.42, length: 40, width: 10.5, curl: 0.3 },
  { x: 72, angle: 1.19, length: 37, width: 9.5, curl: -0.55 },
  { x: 80, angle: 0.84, length: 30, width: 8.5, curl: -1 },
] as const;

/** The figure is drawn in a box of 100 units; this places it on the screen. */
interface Body {
  readonly context: CanvasRenderingContext2D;
  readonly figure: VoiceAnimator;
  /** One unit in pixels. */
  readonly k: number;
  readonly breath: number;
  at(x: number, y: number): Point;
}

/**
 * The first mantle gives the glow, the arms lie over it, and the second mantle covers their roots.
 * The caller's opacity stays in force, and `restore` undoes what the parts change on the context.
 */
export function drawBody(context: CanvasRenderingContext2D, figure: VoiceAnimator): void {
  const { x, y, s, t, level, listen } = figure;
  const k = 2.15 * s;
  const breath = 1 + 0.018 * Math.sin(2.1 * t) + 0.045 * level * listen;
  // The point (50, 82), the middle of the hem, lands 22 units below the figure's position whatever
  // the breath, since the breath stretches just the distance from the hem. At `s` = 1 a unit is
  // 2.15 pixels, so that is 47.3 pixels.
  const at = (mx: number, my: number) => ({ x: x + (mx - 50) * k, y: y + 22 * k + (my - 82) * k * breath });
  const body: Body = { context, figure, k, breath, at };
  context.save();
  drawMantle(body, true); // its glow lies behind the arms
  ARMS.forEach((arm, index) => drawArm(body, arm, index));
  drawMantle(body, false);
  context.lineCap = context.lineJoin = 'round';
  drawHighlight(body);
  drawFace(body);
  context.restore();
}

/**
 * Walks from the root in 22 short steps and takes a new direction at each joint. The sway grows
 * with `u`, so the arm keeps its own angle at the root and bends most at the tip. The index shifts
 * the wave, so that the arms do not swing in step.
 */
function drawArm({ context, figure, k, at }: Body, arm: (typeof ARMS)[number], index: number): void {
  const { t, level, listen, polish, ready } = figure;
  const phase = t * (1.2 + 1.1 * listen + 2.6 * polish) + 1.3 * index;
  const sway = 0.2 + 0.6 * level * listen + 0.4 * polish + 0.12 * ready;
  const length = arm.length * k * (1 + 0.14 * level * listen);
  const width = arm.width * k;
  const joints: Joint[] = [];
  const root = at(arm.x, 75);
  let { x, y } = root;
  for (let i = 0; i <= 22; i++) {
    const u = i / 22;
    const wave = 0.9 * Math.sin(phase + 3.4 * u) + 0.35 * Math.sin(1.7 * phase + 5.3 * u + 1);
    const angle = arm.angle + wave * sway * u * 1.5 + arm.curl * u * u * 2.2;
    // Half the width runs from 0.56 of `width` at the root to 0.06 at the tip, so the end stays
    // blunt instead of shrinking to nothing.
    joints.push({ x, y, angle, half: (width * (1 - u) ** 0.85 + 0.12 * width) / 2 });
    x += (Math.cos(angle) * length) / 22;
    y += (Math.sin(angle) * length) / 22;
  }
  const tip = joints.at(-1)!;
  const skin = context.createLinearGradient(root.x, root.y, tip.x, tip.y);
  skin.addColorStop(0, '#F0644B');
  skin.addColorStop(1, '#C9442E');
  context.fillStyle = skin;
  limbPath(context, joints);
  context.fill();

  context.fillStyle = SUCKER;
  // A positive curl turns the arm clockwise on the screen, and the suckers go on the outer side of
  // that bend.
  const side = arm.curl >= 0 ? -1 : 1;
  // Seven suckers, from joint 4 to joint 17, which leaves root and tip bare.
  for (let u = 0.18; u < 0.8; u += 0.1) {
    const joint = joints[Math.round(u * 22)]!;
    dot(context, beside(joint, 0.42 * joint.half * side), Math.max(0.6, 0.32 * joint.half));
  }
}

function drawMantle({ context, figure, k, breath, at }: Body, glows: boolean): void {
  const { t, s, level, listen, polish } = figure;
  const hem1 = 2.4 * Math.sin(2.4 * t);
  const hem2 = 2.4 * Math.sin(2.4 * t + 1.7);
  const top = at(50, 54);
  const left = at(16, 82);
  const right = at(84, 82);
  // Continues from where the path stands, so the calls must run from right to left: 84, 67, 50,
  // 33, 16. Control points above and below the hem alternate, which makes the wavy edge.
  const scallop = (cx: number, cy: number, to: number) => {
    const control = at(cx, cy);
    const end = at(to, 82);
    context.quadraticCurveTo(control.x, control.y, end.x, end.y);
  };
  context.beginPath();
  context.moveTo(left.x, left.y);
  context.ellipse(top.x, top.y, 34 * k, 34 * k * breath, 0, Math.PI, 2 * Math.PI);
  context.lineTo(right.x, right.y);
  scallop(75.5, 72 + hem1, 67);
  scallop(58.5, 92 + hem2, 50);
  scallop(41.5, 72 - hem1, 33);
  scallop(24.5, 92 - hem2, 16);
  const skin = context.createLinearGradient(0, at(50, 20).y, 0, at(50, 90).y);
  skin.addColorStop(0, '#FF8166');
  skin.addColorStop(0.5, '#F0644B');
  skin.addColorStop(1, '#D24A33');
  context.fillStyle = skin;
  context.shadowColor = css(mix(COLORS.coral, COLORS.abyss, polish), 0.8);
  context.shadowBlur = glows ? ((22 + 36 * level * listen + 20 * polish) * s) / 2 : 0;
  context.fill();
  // Without this the arms, painted after the first mantle, would cast the glow too.
  context.shadowBlur = 0;
}

function drawHighlight({ context, k, breath, at }: Body): void {
  const { x, y } = at(50, 54);
  context.beginPath();
  context.ellipse(x, y, 26 * k, 26 * k * breath, 0, 1.13 * Math.PI, 1.36 * Math.PI);
  context.strokeStyle = 'rgba(255,255,255,0.3)';
  context.lineWidth = 2.6 * k;
  context.stroke();
}

/** It blinks now and then. */
function blinking(t: number): number {
  // A blink takes 0.16 s out of 3.9 s and is strongest after 0.08 s; the first comes at `t` = 2.6.
  const since = (t + 1.3) % 3.9;
  return since < 0.16 ? Math.sin((Math.PI * since) / 0.16) : 0;
}

/** A prompt sign that looks where text is being written; a check mark when a text is ready, and three dots before. */
function drawFace(body: Body): void {
  const { context, figure, k, at } = body;
  const { x, t, polish, phase, deliveries, land } = figure;
  const watched = deliveries.at(-1)?.land ?? (phase === 'sending' ? land : null);
  // 600 pixels or more to one side turn the face by the full 2.5 units; 300 give 1.25.
  const look = watched ? Math.min(1, Math.max(-1, (watched.x - x) / 600)) * 2.5 : 0;
  // The figure may be fading as a whole, so the parts multiply this opacity instead of replacing
  // it.
  const alpha = context.globalAlpha;
  context.strokeStyle = context.fillStyle = INK;
  if (1 - polish > 0.02) drawPrompt(body, look, alpha * (1 - polish));
  if (polish <= 0.02) return;
  context.globalAlpha = alpha * polish;
  for (let i = 0; i < 3; i++) {
    dot(context, at(39 + 11 * i, 53 - 5 * Math.max(0, Math.sin(8 * t - 0.8 * i))), 3.8 * k);
  }
}

function drawPrompt({ context, figure, k, at }: Body, look: number, alpha: number): void {
  const { t, ready, listen, level } = figure;
  const lid = blinking(t) * 0.85 * (1 - ready);
  // `ready` slides the corners from the prompt sign to the check mark. A blink pulls them towards
  // height 50: at its peak 42 becomes 48.8.
  const corner = (fromX: number, fromY: number, toX: number, toY: number) => {
    const y = fromY + (toY - fromY) * ready;
    return at(fromX + (toX - fromX) * ready + look, y + (50 - y) * lid);
  };
  context.globalAlpha = alpha;
  context.lineWidth = 6 * k;
  polyline(context, [corner(35, 42, 33, 50), corner(44, 50, 41, 57.5), corner(35, 58, 56, 42)]);
  context.stroke();
  if (ready >= 0.98) return;

  // like a cursor: it blinks at rest, and ripples with the voice
  const isOff = listen <= 0.5 && Math.floor(1.7 * t) % 2 === 1;
  const line = Array.from({ length: 19 }, (_, index) => {
    const u = index / 18;
    const ripple = 0.6 * Math.sin(21 * t + 10 * u) + 0.4 * Math.sin(33 * t + 19 * u);
    // The sine over `u` holds both ends of the line at height 58; between them the voice moves it
    // by up to 6 units either way.
    return at(51 + 14 * u + look, 58 - ripple * level * 6 * Math.sin(Math.PI * u) * listen);
  });
  context.globalAlpha = clamp01(alpha * (1 - ready) * (isOff ? 0.2 : 1));
  context.lineWidth = (6 - 1.6 * listen) * k;
  polyline(context, line);
  context.stroke();
}
