// The layer on which the figure lives: a canvas over the whole window that takes no click. It asks for frames only while
// there is something to show.
import type { Frame, Point } from '../../shared/frame.ts';
import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { VoiceAnimator } from './mascot/animator.ts';
import { drawFrame } from './mascot/draw.ts';
import { voiceLayout, type VoiceScene } from './mascot/layout.ts';
import type { ShownVoice } from './phase.ts';

const FRAME_MS = 1000 / 60;
/** A frame that comes this early still counts. */
const FRAME_SLACK_MS = 2;
/** In code points. */
const LONGEST_CAPTION = 90;

/** When the next frame is due after one painted now; null when this one is too early. Fast displays paint about 60 a second. */
export function frameDue(now: number, deadline: number): number | null {
  if (now < deadline - FRAME_SLACK_MS) return null;
  const next = Math.min(deadline, now) + FRAME_MS;
  return next > now ? next : now + FRAME_MS;
}

export interface VoiceOverlayHost {
  /** Measured for every frame. */
  scene(): Pick<VoiceScene, 'card' | 'mic' | 'button'>;
  reduceMotion(): boolean;
  /** Says under the figure what is heard. */
  readonly caption?: boolean;
  /** Kept free below the figure. */
  readonly bottom?: number;
}

/** A text ends at the right of its rectangle. */
const endOf = ({ x, y, w, h: height }: Frame): Point => ({ x: x + w, y: y + height / 2 });

export class VoiceOverlay {
  readonly el = h('div', 'voice-overlay corner');
  /** Painted so far. */
  frames = 0;
  private readonly voice: ShownVoice;
  private readonly host: VoiceOverlayHost;
  private readonly canvas = h('canvas', 'voice-canvas');
  private readonly context = this.canvas.getContext('2d')!;
  private readonly caption = h('div', 'voice-caption');
  private readonly animator = new VoiceAnimator();
  private layout = voiceLayout(1, 1);
  private drawDeadline = -Infinity;
  private frame = 0;

  constructor(voice: ShownVoice, host: VoiceOverlayHost, parent: HTMLElement) {
    this.voice = voice;
    this.host = host;
    this.el.dataset.test = 'voice-overlay';
    this.caption.dataset.test = 'voice-caption';
    this.el.hidden = this.caption.hidden = true;
    this.el.append(this.canvas, this.caption);
    parent.append(this.el);
    listen(window, 'resize', () => this.el.hidden || this.resize());
  }

  /** The voice has changed. */
  update(): void {
    if (this.voice.phase !== 'idle' && this.el.hidden) {
      this.el.hidden = false;
      this.resize();
    }
    if (this.el.hidden) return;
    this.showCaption();
    this.frame ||= requestAnimationFrame(this.tick);
  }

  private hide(): void {
    this.el.hidden = true;
    cancelAnimationFrame(this.frame);
    this.frame = 0;
    this.canvas.width = this.canvas.height = 0; // a canvas of the window's size is large
  }

  private resize(): void {
    const { innerWidth: width, innerHeight: height, devicePixelRatio: ratio = 1 } = window;
    const { canvas, caption, host } = this;
    canvas.width = Math.round(width * ratio);
    canvas.height = Math.round(height * ratio);
    Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
    this.drawDeadline = -Infinity;
    this.layout = voiceLayout(width, height, host.bottom);
    const { center, scale } = this.layout;
    caption.style.left = `${center.x}px`;
    caption.style.top = `${Math.min(height - 22, center.y + 262 * scale)}px`;
  }

  private scene(): VoiceScene {
    const { aim, deliveries, polishRect } = this.voice;
    const measured = this.host.scene();
    return {
      ...measured,
      mic: measured.mic ?? aim,
      land: aim && endOf(aim),
      ink: polishRect,
      deliveries: deliveries.map(({ text, at, land }) => ({ text, at, land: endOf(land) })),
    };
  }

  private readonly tick = (now: number): void => {
    this.frame = 0;
    if (this.el.hidden) return;
    const next = frameDue(now, this.drawDeadline);
    if (next !== null) {
      this.drawDeadline = next;
      this.paint(now);
      this.rest();
      if (this.voice.phase === 'idle' && !this.animator.busy) {
        this.hide();
        return;
      }
    }
    this.frame = requestAnimationFrame(this.tick);
  };

  /** Without a GPU a frame may take longer than there is time for one: then the window gets as much time for itself. */
  private rest(): void {
    const began = performance.now();
    setTimeout(() => {
      const done = performance.now();
      if (done - began > FRAME_MS) this.drawDeadline = Math.max(this.drawDeadline, 2 * done - began);
    });
  }

  private paint(now: number): void {
    const { animator, canvas, context, host, layout, voice } = this;
    animator.reduceMotion = host.reduceMotion();
    animator.step(now, voice, layout, this.scene());
    const ratio = canvas.width / Math.max(1, layout.width);
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.clearRect(0, 0, canvas.width, canvas.height);
    context.setTransform(ratio, 0, 0, ratio, 0, 0);
    drawFrame(context, animator, voice.transcript.committed);
    this.frames++;
  }

  private showCaption(): void {
    if (!this.host.caption) return;
    const text = captionOf(this.voice);
    this.caption.hidden = text === '';
    if (text !== this.caption.textContent) this.caption.textContent = text;
  }
}

function captionOf({ phase, transcript }: ShownVoice): string {
  if (phase === 'connecting') return t('Conectando…');
  if (phase === 'polishing') return t('Arrumando…');
  if (phase !== 'listening') return '';
  const letters = [...(transcript.interim || t('Pode falar…'))];
  return letters.length > LONGEST_CAPTION ? `…${letters.slice(-LONGEST_CAPTION).join('')}` : letters.join('');
}
