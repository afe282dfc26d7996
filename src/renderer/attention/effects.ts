// The alert sound, and the number on the program's icon.
import type { Badge } from '../../shared/bridge.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';

/** Two short notes, each a little softer at its end: when they begin, in seconds, and their pitch. */
const NOTES = [
  [0, 740],
  [0.11, 988],
] as const;
const LENGTH = 0.34;
const LOUDNESS = 0.16;

export class Effects {
  /** What was asked for, and what was really heard. */
  readonly stats: { sounds: number; played: number; badges: number[] } = { sounds: 0, played: 0, badges: [] };
  private readonly isWindows: boolean;
  private readonly setBadge: (badge: Badge) => void;
  private audio: AudioContext | null = null;

  constructor(isWindows: boolean, setBadge: (badge: Badge) => void) {
    this.isWindows = isWindows;
    this.setBadge = setBadge;
  }

  async sound(): Promise<void> {
    this.stats.sounds++;
    try {
      const audio = (this.audio ??= new AudioContext());
      await audio.resume();
      for (const [start, pitch] of NOTES) play(audio, audio.currentTime + start, pitch);
      this.stats.played++;
    } catch (error) {
      report(error); // a computer without a sound device
    }
  }

  badge(count: number): void {
    this.stats.badges.push(count);
    const label = count === 1 ? t('1 cartão precisa de você') : t('%lld cartões precisam de você', count);
    this.setBadge({ count, label, ...(this.isWindows && count > 0 && { image: badgeImage(count) }) });
  }
}

function play(audio: AudioContext, start: number, pitch: number): void {
  const tone = new OscillatorNode(audio, { type: 'triangle', frequency: pitch });
  const volume = new GainNode(audio, { gain: 0 });
  volume.gain.setValueAtTime(0, start);
  volume.gain.linearRampToValueAtTime(LOUDNESS, start + 0.01);
  volume.gain.exponentialRampToValueAtTime(0.001, start + LENGTH);
  tone.connect(volume).connect(audio.destination);
  tone.start(start);
  tone.stop(start + LENGTH);
}

/** The picture that Windows lays over the program's button; empty where nothing can be drawn. */
export function badgeImage(count: number, size = 32): string {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = size;
  const pen = canvas.getContext('2d');
  if (!pen) return '';
  const text = count > 9 ? '9+' : String(count);
  pen.fillStyle = '#E8A93A';
  pen.arc(size / 2, size / 2, size / 2 - 0.5, 0, 2 * Math.PI);
  pen.fill();
  pen.fillStyle = '#161827';
  pen.font = `700 ${Math.round(size * (text.length > 1 ? 0.5 : 0.62))}px Geist, system-ui, sans-serif`;
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  pen.fillText(text, size / 2, size * 0.54);
  return canvas.toDataURL('image/png');
}
