// The figure's state, advanced once for each painted frame. It follows the voice and never changes it.
import type { Frame, Point } from '../../../shared/frame.ts';
import type { Phase, ShownVoice } from '../phase.ts';
import { clamp01, COLORS } from './colors.ts';
import type { VoiceLayout, VoiceScene } from './layout.ts';
import {
  moveBubble,
  moveInkDrop,
  newBubble,
  newInkDrop,
  type Bubble,
  type InkDrop,
  type Place,
  type Wave,
} from './particles.ts';

/** The figure stays out. */
const ACTIVE: ReadonlySet<Phase> = new Set(['connecting', 'listening', 'polishing', 'ready']);

/** How long one written phrase animates, in seconds. */
export const DELIVERY_TIME = 0.9;

/** After a stall the animation goes on where it was. */
const LONGEST_STEP = 0.05;

/**
 * A phase without an entry starts no wave. `enter` adds the start, in seconds of `t`.
 */
const WAVES: { readonly [P in Phase]?: Omit<Wave, 'start'> } = {
  connecting: { duration: 1.1, radius: 300, color: COLORS.coral },
  polishing: { duration: 1.2, radius: 340, color: COLORS.abyss },
  ready: { duration: 0.9, radius: 260, color: COLORS.green },
};

const INK_TIME = 1.3;

const middle = ({ x, y, w, h }: Frame): Point => ({ x: x + w / 2, y: y + h / 2 });

/** A written phrase on its way. */
export interface Flight {
  readonly age: number;
  readonly land: Point;
  readonly text: string;
}

/**
 * `step` belongs before the drawing of a frame and takes a time in milliseconds; the drawing
 * functions then read the fields. One of them also writes: the rings' drawing eases `bars` from
 * frame to frame, which is why the heights are kept here.
 */
export class VoiceAnimator implements Place {
  /** Fewer particles and slower rings. */
  reduceMotion = false;
  /** The animation's clock, in seconds. */
  t = 0;
  /** From 0, at home, to 1, out at its place. */
  pres = 0;
  // how much of each phase shows, from 0 to 1
  listen = 0;
  polish = 0;
  ready = 0;
  level = 0;
  rings = 0;
  x = 0;
  y = 0;
  s = 0;
  origin: Point = { x: 0, y: 0 };
  land: Point = { x: 0, y: 0 };
  /** Seconds since the text was sent. */
  sendT = 0;
  phase: Phase = 'idle';
  readonly bars = Array.from({ length: 96 }, () => 0);
  bubbles: Bubble[] = [];
  inks: InkDrop[] = [];
  waves: Wave[] = [];
  deliveries: Flight[] = [];
  private presVelocity = 0;
  private veil = 0;
  /**
   * The part of a bubble that is owed, carried from frame to frame so that a rate below one per
   * frame still yields some.
   */
  private bubbleCredit = 0;
  private inkCredit = 0;
  private inkUntil = 0;
  private last: number | null = null;

  /** Something is left to show. */
  get busy(): boolean {
    const { pres, veil, bubbles, inks, waves } = this;
    return pres > 0.01 || veil > 0.01 || bubbles.length + inks.length + waves.length > 0;
  }

  step(now: number, voice: ShownVoice, layout: VoiceLayout, scene: VoiceScene): void {
    // The first step gives 0, and so does a clock that runs backwards; a stall of 2 s counts as
    // 0.05 s. Flights and `sendT` below use `now` instead, so a stall does not hold them back.
    const dt = Math.min(LONGEST_STEP, Math.max(0, (now - (this.last ?? now)) / 1000));
    this.last = now;
    this.t += dt;
    // Set before `enter`, which may put the figure on this origin.
    this.origin = originOf(voice, layout, scene);
    this.land = landOf(voice, layout, scene);
    if (voice.phase !== this.phase) this.enter(voice.phase);
    this.sendT = this.phase === 'sending' ? (now - voice.phaseStart) / 1000 : 0;
    this.deliveries = scene.deliveries
      .map(({ at, land, text }) => ({ age: (now - at) / 1000, land, text }))
      .filter(({ age }) => age >= 0 && age < DELIVERY_TIME);
    this.follow(dt, voice);
    this.fly(dt, layout);
    this.moveParticles(dt, scene.ink ?? { x: layout.center.x, y: layout.height, w: 0, h: 170 });
  }

  private enter(phase: Phase): void {
    // From rest, or when almost home, the flight starts afresh at the current origin. Otherwise
    // the figure carries on from where it is, as from listening to polishing.
    if (this.phase === 'idle' || this.pres < 0.05) {
      Object.assign(this, this.origin);
      this.pres = this.presVelocity = this.rings = 0;
    }
    const wave = WAVES[phase];
    if (wave) this.waves.push({ ...wave, start: this.t });
    if (phase === 'polishing') this.inkUntil = this.t + INK_TIME;
    this.phase = phase;
  }

  private follow(dt: number, { level }: ShownVoice): void {
    const { phase, sendT } = this;
    // Goes a share of the way to the goal. The share is capped at 1, so the goal is not overshot;
    // a rate of 14 and a step of 0.05 s give 0.7.
    const ease = (value: number, goal: number, rate: number) => value + (goal - value) * Math.min(1, dt * rate);
    const during = (wanted: Phase) => Number(phase === wanted);
    const active = ACTIVE.has(phase);
    const out = Number(active || (phase === 'sending' && sendT < 1.15));
    // A damped spring: `pres` swings a little past 1 on the way out and below 0 on the way home.
    // `fly` clamps it for the path but lets the size swing, with 0 as its floor.
    this.presVelocity += (95 * (out - this.pres) - 13 * this.presVelocity) * dt;
    this.pres += this.presVelocity * dt;
    this.level = ease(this.level, during('listening') * level, 14);
    this.listen = ease(this.listen, during('listening'), 6);
    this.polish = ease(this.polish, during('polishing'), 5);
    this.ready = ease(this.ready, during('ready'), 7);
    this.veil = ease(this.veil, Number(active || (phase === 'sending' && sendT < 0.3)), 5);
    this.rings = ease(this.rings, out, out ? 2.2 : 5);
  }

  /** Between home and its place, on an arc. */
  private fly(dt: number, { center, scale }: VoiceLayout): void {
    const { origin, pres } = this;
    const way = clamp01(pres);
    const part = Math.min(1, dt * 18);
    // Halfway, with `way` at 0.5, the goal is 60 pixels above the straight line; at both ends the
    // arc adds nothing.
    const y = origin.y + (center.y - origin.y) * way - 60 * Math.sin(Math.PI * way);
    this.x += (origin.x + (center.x - origin.x) * way - this.x) * part;
    this.y += (y - this.y) * part;
    this.s = Math.max(0, 0.05 + (scale - 0.05) * pres);
  }

  private moveParticles(dt: number, inkGoal: Frame): void {
    const { t, reduceMotion } = this;
    if (this.s > 0.15 && !reduceMotion) {
      // A silent figure lets out 1.5 bubbles a second, a full level while listening 10.5. At 60
      // frames a second that is 0.175 a frame, so one in about six frames.
      this.bubbleCredit += dt * (1.5 + 9 * this.level + 6 * this.polish);
      for (; this.bubbleCredit >= 1; this.bubbleCredit--) this.bubbles.push(newBubble(this));
    }
    if (this.phase === 'polishing' && t < this.inkUntil) {
      this.inkCredit += dt * (reduceMotion ? 40 : 170);
      for (; this.inkCredit >= 1; this.inkCredit--) this.inks.push(newInkDrop(this, inkGoal));
    }
    this.bubbles = this.bubbles.filter((bubble) => moveBubble(bubble, t, dt));
    this.inks = this.inks.filter((drop) => moveInkDrop(drop, t, dt));
    this.waves = this.waves.filter(({ start, duration }) => t - start <= duration);
  }
}

/** Home: where the figure comes from and flies back to. */
function originOf({ origin }: ShownVoice, { width, height }: VoiceLayout, { button, mic, card }: VoiceScene): Point {
  // A `global` dictation without a shown button falls back like the others: microphone, corner of
  // the card, corner of the layout.
  if (origin === 'global' && button) return middle(button);
  if (mic) return middle(mic);
  if (card) return { x: card.x + card.w - 34, y: card.y + card.h - 34 };
  return { x: width - 60, y: height - 40 };
}

/** Where the text goes in, as near as it is known. */
function landOf({ target }: ShownVoice, { center, height }: VoiceLayout, { land, card }: VoiceScene): Point {
  if (land) return land;
  if (!card) return { x: center.x, y: height - 60 };
  const bottom = card.y + card.h;
  // In a low card the 40 pixels from the top win: at a height of 50, `bottom - 30` would be just
  // 20 below it.
  if (target?.kind === 'note') return { x: card.x + 60, y: Math.max(card.y + 40, bottom - 30) };
  if (target?.kind === 'chat') return { x: card.x + 80, y: bottom - 70 };
  return { x: card.x + 70, y: bottom - 52 };
}
