// The rings of light about the figure: they draw themselves in clockwise, and their bars follow the voice.
import type { VoiceAnimator } from './animator.ts';
import { clamp01, COLORS, css, mix, type Rgb } from './colors.ts';
import { dot } from './curves.ts';

const TURN = 2 * Math.PI;
/**
 * Canvas angles start on the right and grow clockwise, so a quarter turn back is the top.
 */
const TOP = -Math.PI / 2;

/** What every part of the rings needs to know. */
interface Hud {
  readonly context: CanvasRenderingContext2D;
  readonly figure: VoiceAnimator;
  readonly hue: Rgb;
  readonly light: Rgb;
  /** How much of the rings is there. */
  readonly r: number;
  /** Width of lines on a small figure. */
  readonly lw: number;
  readonly spin: number;
}

/**
 * Moves the origin to the figure, so the parts draw about (0, 0). Their light adds up where they
 * overlap; `restore` takes back both settings before the body is drawn.
 */
export function drawHUD(context: CanvasRenderingContext2D, figure: VoiceAnimator): void {
  const r = clamp01(figure.rings);
  if (r <= 0.01) return;
  const hue = mix(COLORS.coral, COLORS.abyss, figure.polish);
  const light = mix(COLORS.coralLight, COLORS.abyssLight, figure.polish);
  const spin = figure.reduceMotion ? 0.3 : 1;
  // Below a scale of 0.55 the lines get no thinner.
  const hud: Hud = { context, figure, hue, light, r, lw: Math.max(figure.s, 0.55), spin };
  context.save();
  context.globalCompositeOperation = 'lighter';
  context.translate(figure.x, figure.y);
  glow(hud);
  rings(hud);
  comet(hud);
  bars(hud);
  ticks(hud);
  train(hud, 196, 0.9, 0);
  train(hud, 232, -0.6, 2);
  context.restore();
}

/**
 * The radius is still to be scaled with the figure, while the width is already in pixels.
 */
function strokeArc(
  { context, figure }: Hud,
  radius: number,
  from: number,
  length: number,
  look: string,
  width: number,
) {
  context.beginPath();
  context.arc(0, 0, radius * figure.s, from, from + length);
  context.strokeStyle = look;
  context.lineWidth = width;
  context.stroke();
}

function glow({ context, figure: { s, level }, hue, r }: Hud): void {
  const radius = 280 * s;
  const light = context.createRadialGradient(0, 0, 0, 0, 0, radius);
  light.addColorStop(0, css(hue, 0.22 * r * (0.6 + 0.7 * level)));
  light.addColorStop(0.55, css(hue, 0.06 * r));
  light.addColorStop(1, css(hue, 0));
  context.fillStyle = light;
  dot(context, { x: 0, y: 0 }, radius);
}

function rings(hud: Hud): void {
  const { context, figure, hue, light, r, lw, spin } = hud;
  const { t, polish, s } = figure;
  // At `r` = 0.5 this is half a circle, from the top clockwise to the bottom.
  strokeArc(hud, 148, TOP, r * TURN, css(light, 0.28 * r), 1.2);
  const turned = 0.35 * t * (1 + 4 * polish) * spin;
  const arcs = [
    [0, 0.16],
    [0.27, 0.33],
    [0.5, 0.77],
  ] as const;
  for (const [from, to] of arcs) {
    strokeArc(hud, 196, turned + from * TURN, (to - from) * r * TURN, css(hue, 0.8 * r), 2 * lw);
  }
  // Dashes stay set on the context; without the reset below, the comet, the bars and the ticks
  // would be dashed too.
  context.setLineDash([2 * s, 6 * s]);
  strokeArc(hud, 232, -0.18 * t * (1 + 3 * polish) * spin, 0.62 * r * TURN, css(light, 0.45 * r), 1.5);
  context.setLineDash([]);
}

function comet(hud: Hud): void {
  const { figure, hue, r, spin } = hud;
  const head = figure.t * (1.1 + 3.2 * figure.polish) * spin;
  const segment = 0.045;
  // Eighteen short arcs, together 0.81 radians long, trail behind the head; with the rings fully
  // there, their opacity falls evenly from 0.13 to about 0.007.
  for (let i = 0; i < 18; i++) {
    strokeArc(hud, 148, head - (i + 1) * segment, segment, css(hue, 0.13 * (1 - i / 18) * r), 9 * figure.s);
  }
}

/** A line that points away from the middle. */
function ray(context: CanvasRenderingContext2D, angle: number, from: number, to: number): void {
  // Just adds to the path; the caller begins and strokes it, so many rays can share one stroke.
  const x = Math.cos(angle);
  const y = Math.sin(angle);
  context.moveTo(x * from, y * from);
  context.lineTo(x * to, y * to);
}

/** The bars move a little towards the voice on every frame; their pattern is mirrored about the top. */
function bars({ context, figure, hue, light, r, lw }: Hud): void {
  const { bars: heights, listen, level, t, s } = figure;
  const count = heights.length;
  context.lineWidth = 2.2 * lw;
  context.lineCap = 'round';
  for (let i = 0; i < count; i++) {
    // The distance from the top, counted in bars: of 96, numbers 1 and 95 both get 1.
    const j = Math.min(i, count - i);
    const ripple = Math.abs(Math.sin(5.3 * t + 0.55 * j) * Math.sin(2.9 * t + 0.23 * j + 1.3));
    // Goes 35 percent of the way on each call, whatever time has passed, so a second call per
    // frame would make the bars quicker.
    const height = heights[i]! + 0.35 * (listen * level * (0.25 + 0.75 * ripple) - heights[i]!);
    heights[i] = height;
    // Comes after the height is stored, so that a bar not yet uncovered is already in motion when
    // it appears.
    if (i / count > r) continue;
    context.beginPath();
    ray(context, TOP + (TURN * i) / count, 162 * s, (164 + 34 * height) * s);
    context.strokeStyle = css(height > 0.3 ? light : hue, (0.25 + 0.9 * height) * r);
    context.stroke();
  }
  // Round ends would lengthen the ticks, which are drawn next.
  context.lineCap = 'butt';
}

function ticks({ context, figure: { t, s }, r, spin }: Hud): void {
  const draw = (isLong: boolean, to: number, opacity: number, width: number) => {
    context.beginPath();
    // Of 120 places every tenth is long, 12 in all. The long and the short ones are separate
    // paths, since a stroke has one width and colour.
    for (let i = 0; i / 120 <= r && i < 120; i++) {
      if ((i % 10 === 0) === isLong) ray(context, 0.05 * t * spin + (TURN * i) / 120, 212 * s, to * s);
    }
    context.strokeStyle = css(COLORS.tick, opacity * r);
    context.lineWidth = width;
    context.stroke();
  };
  draw(true, 224, 0.5, 1.4);
  draw(false, 217, 0.22, 1);
}

/** Seven dots that run along a ring, one behind the other. */
function train({ context, figure, light, r, lw, spin }: Hud, radius: number, speed: number, start: number): void {
  const head = figure.t * speed * (1 + 2 * figure.polish) * spin + start;
  for (let k = 0; k < 7; k++) {
    // The sign puts the followers behind the head in both directions: with a negative speed they
    // lie at larger angles.
    const angle = head - Math.sign(speed) * 0.035 * k;
    const at = { x: Math.cos(angle) * radius * figure.s, y: Math.sin(angle) * radius * figure.s };
    context.fillStyle = css(light, k === 0 ? 0.95 * r : 0.5 * (1 - k / 7) * r);
    dot(context, at, (k === 0 ? 3.2 : 2.2) * lw);
  }
}
