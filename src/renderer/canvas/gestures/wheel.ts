import type { Camera, Point } from '../../../shared/workspace.ts';
import { NOTCH_FACTOR, pinchZoom, wheelPixels, zoomAt } from '../../geometry/camera.ts';

// A wheel event does not tell its device, and each wants something else: a mouse notch zooms about the pointer (or pans,
// by setting), two fingers on a touchpad pan, a pinch zooms smoothly. So the device is guessed from the deltas, for one
// gesture at a time: a run of events less than 150 ms apart. The guess may change while evidence comes in; then the
// whole gesture is done again from the camera it began with, and nothing of the wrong guess stays.

export type WheelSource = 'mouse' | 'touchpad';

export interface WheelSample {
  deltaX: number;
  deltaY: number;
  /** 0 pixels, 1 lines, 2 pages. */
  deltaMode: number;
  /** The event's legacy vertical delta: notched wheels give multiples of 120. */
  wheelDeltaY: number;
  /** The event's time stamp, in milliseconds. */
  time: number;
  dpr: number;
  /** The pointer, in window pixels. */
  x: number;
  y: number;
  ctrl: boolean;
  alt: boolean;
  meta: boolean;
  shift: boolean;
  /** The pointer is on the content of the active card. */
  overContent: boolean;
}

const GESTURE_GAP_MS = 150;
const MAX_NOTCHES = 3;
/** Pixel deltas of which a whole multiple is a notch. */
const NOTCHES = [120, 53, 100, 100 / 3];
/** Pixel deltas of which a whole multiple is a step of a smooth-scrolling wheel. */
const STEPS = [15, 12.5];
const STEPS_PER_NOTCH = 8;
/** Equal deltas that come faster than this are no repeat. */
const REPEAT_MS = 25;
const SETTLED_AFTER = 3;
const MEMORY_MS = 1000;
/** A hand's tremor does not drag the point that a zoom keeps in place. */
const ANCHOR_SLACK_PX = 24;
const REPLAY_LIMIT = 64;

export type Evidence =
  /** Sure. */
  | { kind: 'mouse!' }
  | { kind: 'touchpad!' }
  | { kind: 'notch' | 'step'; notches: number }
  /** No pattern: likely a touchpad. */
  | { kind: 'free' };

export function multiple(value: number, quantum: number): number {
  const times = Math.round(value / quantum);
  return times >= 1 && Math.abs(value - times * quantum) <= 0.05 ? times : 0;
}

/** A page on a scaled screen may see the delta scaled either way. */
export function normalized(value: number, dpr: number): number[] {
  const size = Math.abs(value);
  return Math.abs(dpr - 1) > 0.001 ? [size, size * dpr, size / dpr] : [size];
}

export function notchesIn(value: number, dpr: number, quanta: readonly number[], perNotch: number): number {
  for (const size of normalized(value, dpr)) {
    for (const quantum of quanta) {
      const times = multiple(size, quantum);
      if (times > 0) return times / perNotch;
    }
  }
  return 0;
}

const mainDelta = ({ deltaX, deltaY }: WheelSample) => deltaY || deltaX;

export function evidence(sample: WheelSample): Evidence {
  const { deltaX, deltaY, deltaMode, wheelDeltaY, dpr } = sample;
  if (deltaMode !== 0) return { kind: 'mouse!' };
  if (deltaX !== 0 && deltaY !== 0) return { kind: 'touchpad!' };
  if (wheelDeltaY !== 0 && deltaY !== 0 && Math.abs(wheelDeltaY + 3 * deltaY) <= 0.5) return { kind: 'touchpad!' };
  const legacy = Math.abs(wheelDeltaY) / 120;
  if (legacy >= 1 && Number.isInteger(legacy)) return { kind: 'notch', notches: legacy };
  const notches = notchesIn(mainDelta(sample), dpr, NOTCHES, 1);
  if (notches > 0) return { kind: 'notch', notches };
  const steps = notchesIn(mainDelta(sample), dpr, STEPS, STEPS_PER_NOTCH);
  return steps > 0 ? { kind: 'step', notches: steps } : { kind: 'free' };
}

interface DeviceGesture {
  source: WheelSource;
  /** The guess no longer changes. */
  settled: boolean;
  /** How many samples in a row agreed with the guess. */
  agree: number;
  last: WheelSample;
  count: number;
}

export class WheelClassifier {
  /** The last sample changed the guess of a running gesture. */
  changed = false;
  private gesture: DeviceGesture | null = null;
  private memory: { source: WheelSource; at: number } | null = null;

  startsGesture({ time }: WheelSample): boolean {
    const last = this.gesture?.last.time;
    return last === undefined || time - last > GESTURE_GAP_MS || time < last;
  }

  classify(sample: WheelSample): WheelSource {
    this.changed = false;
    const seen = evidence(sample);
    const { gesture } = this;
    if (!gesture || this.startsGesture(sample)) {
      if (gesture) this.memory = { source: gesture.source, at: gesture.last.time };
      const source = this.firstGuess(seen, sample.time);
      this.gesture = { source, settled: seen.kind.endsWith('!'), agree: 1, last: sample, count: 1 };
      return source;
    }
    const before = gesture.last;
    gesture.last = sample;
    gesture.count++;
    if (seen.kind === 'mouse!' || seen.kind === 'touchpad!') {
      this.decide(gesture, seen.kind === 'mouse!' ? 'mouse' : 'touchpad');
      gesture.settled = true;
    } else if (!gesture.settled) {
      const wanted = wantedSource(gesture, seen, repeats(sample, before));
      if (wanted === gesture.source) {
        gesture.agree++;
        gesture.settled = gesture.agree >= SETTLED_AFTER;
      } else {
        this.decide(gesture, wanted);
        gesture.agree = 1;
        gesture.settled = wanted === 'touchpad';
      }
    }
    return gesture.source;
  }

  private decide(gesture: DeviceGesture, source: WheelSource): void {
    this.changed = gesture.source !== source;
    gesture.source = source;
  }

  private firstGuess(seen: Evidence, time: number): WheelSource {
    if (seen.kind === 'touchpad!' || seen.kind === 'free') return 'touchpad';
    const { memory } = this;
    if (seen.kind === 'step' && memory && time - memory.at < MEMORY_MS) return memory.source;
    return 'mouse';
  }
}

/** A hand cannot repeat a delta to the digit; a wheel can. */
function repeats(sample: WheelSample, before: WheelSample): boolean {
  return (
    (sample.deltaX === 0) === (before.deltaX === 0) &&
    sample.time - before.time >= REPEAT_MS &&
    Math.abs(Math.abs(mainDelta(sample)) - Math.abs(mainDelta(before))) <= 0.000001
  );
}

function wantedSource({ source, count }: DeviceGesture, seen: Evidence, repeat: boolean): WheelSource {
  if (source === 'mouse') return seen.kind === 'free' && !repeat ? 'touchpad' : 'mouse';
  return repeat && count <= SETTLED_AFTER ? 'mouse' : 'touchpad';
}

/** The zoom factor of a mouse sample. */
export function notchFactor(sample: WheelSample): number {
  const { deltaY, deltaMode } = sample;
  if (deltaY === 0) return 1;
  const seen = evidence(sample);
  let notches = 'notches' in seen ? seen.notches : 1;
  if (deltaMode === 1) notches = Math.max(1, Math.abs(deltaY) / 3);
  if (deltaMode === 2) notches = Math.max(1, Math.abs(deltaY));
  return NOTCH_FACTOR ** (-Math.sign(deltaY) * Math.min(MAX_NOTCHES, notches));
}

/** The zoom factor of a touchpad sample. */
export const pinchFactor = ({ deltaY, deltaMode }: WheelSample): number => pinchZoom(wheelPixels(deltaY, deltaMode));

export type WheelAction = { kind: 'none' } | { kind: 'content' } | { kind: 'camera'; camera: Camera };

interface CanvasGesture {
  target: 'content' | 'canvas';
  startCam: Camera;
  /** The window point that zooming keeps in place. */
  anchor: Point | null;
  events: WheelSample[];
}

/** Decides what each wheel event of the canvas does. */
export class CanvasWheel {
  /** The mouse wheel zooms; else it pans. */
  mouseWheelZooms = true;
  lastSource: WheelSource | null = null;
  private readonly classifier = new WheelClassifier();
  private gesture: CanvasGesture | null = null;

  handle(sample: WheelSample, cam: Camera): WheelAction {
    if (sample.deltaX === 0 && sample.deltaY === 0) return { kind: 'none' };
    const fresh = this.classifier.startsGesture(sample);
    const source = (this.lastSource = this.classifier.classify(sample));
    if (fresh || !this.gesture) {
      const content = sample.overContent && !sample.ctrl && !sample.alt && !sample.meta;
      this.gesture = { target: content ? 'content' : 'canvas', startCam: cam, anchor: null, events: [] };
    }
    const { gesture } = this;
    if (gesture.target === 'content' && !sample.ctrl) return { kind: 'content' };
    if (gesture.events.length < REPLAY_LIMIT) gesture.events.push(sample);
    if (!this.classifier.changed || gesture.events.length >= REPLAY_LIMIT) {
      return { kind: 'camera', camera: this.step(gesture, sample, source, cam) };
    }
    gesture.anchor = null;
    const replay = (camera: Camera, event: WheelSample) => this.step(gesture, event, source, camera);
    return { kind: 'camera', camera: gesture.events.reduce(replay, gesture.startCam) };
  }

  private step(gesture: CanvasGesture, sample: WheelSample, source: WheelSource, cam: Camera): Camera {
    const mouse = source === 'mouse';
    const wheelZooms = mouse && this.mouseWheelZooms;
    const modified = sample.alt || sample.meta;
    const sideways = sample.shift || Math.abs(sample.deltaX) > Math.abs(sample.deltaY);
    if (sample.ctrl || (modified && !wheelZooms) || (wheelZooms && !modified && !sideways)) {
      return zoomAround(gesture, sample, cam, mouse ? notchFactor(sample) : pinchFactor(sample));
    }
    let dx = wheelPixels(sample.deltaX, sample.deltaMode);
    let dy = wheelPixels(sample.deltaY, sample.deltaMode);
    if (sample.shift && dx === 0) [dx, dy] = [dy, 0];
    return { x: cam.x - dx, y: cam.y - dy, zoom: cam.zoom };
  }
}

function zoomAround(gesture: CanvasGesture, { x, y }: WheelSample, cam: Camera, factor: number): Camera {
  const { anchor } = gesture;
  if (!anchor || Math.hypot(x - anchor.x, y - anchor.y) > ANCHOR_SLACK_PX) gesture.anchor = { x, y };
  const at = gesture.anchor!;
  return factor === 1 ? cam : zoomAt(cam, at.x, at.y, factor);
}
