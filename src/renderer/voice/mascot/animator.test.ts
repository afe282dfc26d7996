/*
 * Runs the figure through whole phases on made-up times, without a canvas, and checks where it is
 * and what it still shows. A fixed layout and scene go into each step, with a voice that differs
 * just in its phase. The figure carries its state from step to step, so the order of the phases
 * matters.
 */
import { expect, test } from 'vitest';
import type { Phase, ShownVoice } from '../phase.ts';
import { VoiceAnimator } from './animator.ts';
import { voiceLayout, type VoiceScene } from './layout.ts';

const layout = voiceLayout(1440, 900);
const scene: VoiceScene = { mic: { x: 200, y: 300, w: 20, h: 20 }, deliveries: [] };
const voice = (phase: Phase): ShownVoice => ({
  phase,
  phaseStart: 0,
  level: 0.5,
  origin: 'card',
  target: null,
  transcript: { committed: '', interim: '' },
  deliveries: [],
  aim: null,
  polishRect: null,
});

test('the figure flies from the microphone to its corner and home again, and then rests', () => {
  const figure = new VoiceAnimator();
  let now = 1000;
  const show = (phase: Phase, seconds: number) => {
    for (const end = now + seconds * 1000; now < end; now += 1000 / 60) figure.step(now, voice(phase), layout, scene);
  };
  // The first step has no earlier time, so no time passes and the figure stands exactly on the
  // middle of the microphone: 200 + 20 / 2 = 210.
  figure.step(now, voice('connecting'), layout, scene);
  expect([figure.x, figure.y]).toEqual([210, 310]);
  show('listening', 2);
  expect(figure.x).toBeCloseTo(layout.center.x, 0);
  expect(figure.y).toBeCloseTo(layout.center.y, 0);
  expect(figure.s).toBeCloseTo(layout.scale, 2);
  expect(figure.bubbles.length).toBeGreaterThan(0);
  show('idle', 4);
  expect(figure.busy).toBe(false);
  expect(figure.x).toBeCloseTo(210, 0);
});

test('ink flows for a moment of a polish, less of it with reduced motion', () => {
  const most = [false, true].map((reduceMotion) => {
    const figure = new VoiceAnimator();
    figure.reduceMotion = reduceMotion;
    const counts: number[] = [];
    // 300 frames of 16 ms are 4.8 s; drops start during the first 1.3 s, and the rest lets the
    // last ones run out.
    for (let frame = 0; frame < 300; frame++) {
      figure.step(frame * 16, voice('polishing'), layout, scene);
      counts.push(figure.inks.length);
    }
    expect(figure.inks).toEqual([]);
    return Math.max(...counts);
  });
  expect(most[0]).toBeGreaterThan(3 * most[1]!);
});
