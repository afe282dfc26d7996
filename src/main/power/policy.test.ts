/*
 * Runs `AwakePolicy` through timed steps and compares its answers, then checks the sentences that
 * `statusText` and `stopNotice` make of a status. The time goes in as `now`, so no clock is faked.
 * Within a row one policy lives through the steps, so they must stand in time order, and each
 * answer depends on what the earlier steps left behind.
 */
import { expect, test } from 'vitest';
import { type KeepAwakeStatus, statusText, stopNotice } from '../../shared/keep-awake.ts';
import { format } from '../../shared/format.ts';
import { KEEP_AWAKE_DEFAULTS, type KeepAwakeSettings } from '../../shared/settings.ts';
import { type AwakeInput, AwakePolicy } from './policy.ts';

const MINUTE = 60_000;
const START = 1_000_000;
const battery = (percent: number | null, onBattery = true) => ({ power: { onBattery, percent } });

/** What the computer does at some minutes; nothing works unless it says so. */
type Step = [minute: number, input: Partial<AwakeInput>, awake: boolean | string];

/**
 * A boolean is the expected `awake`; a string is the kind of the stop. The edges are exact: work
 * at minute 1 gives grace until 11, and at 11 the end is no longer later than now. Serious heat
 * from minute 2 stops at 7, and the fair reading at 8 clears the clock, so 9 starts from zero.
 * Work at minute 60 meets the one-hour limit but also renews the grace to 70; only when that
 * lapses does the limit's clock reset, so 71 is awake again.
 */
const cases: [what: string, settings: Partial<KeepAwakeSettings>, steps: Step[]][] = [
  [
    'ten minutes more after the last work, and nothing before the first',
    {},
    [
      [0, {}, false],
      [1, { working: 1 }, true],
      [10.99, {}, true],
      [11, {}, false],
    ],
  ],
  ['a card that asks counts as work', {}, [[0, { asking: 1 }, true]]],
  ['off is off, whatever works', { mode: 'off', acOnly: true }, [[0, { working: 3, ...battery(5) }, false]]],
  [
    'a low battery, until it is charged or plugged in',
    { mode: 'always' },
    [
      [0, battery(21), true],
      [1, battery(20), 'lowBattery'],
      [2, battery(20, false), true],
      [3, battery(null), true],
    ],
  ],
  ['no minimum', { mode: 'always', batteryMinimum: 0 }, [[0, battery(1), true]]],
  ['only plugged in', { mode: 'always', acOnly: true, batteryMinimum: 0 }, [[0, battery(null), 'unplugged']]],
  [
    'heat at once when critical, after five minutes without a break when serious',
    { mode: 'always' },
    [
      [0, { heat: 'critical' }, 'thermal'],
      [1, { heat: 'nominal' }, true],
      [2, { heat: 'serious' }, true],
      [6.9, { heat: 'serious' }, true],
      [7, { heat: 'serious' }, 'thermal'],
      [8, { heat: 'fair' }, true],
      [9, { heat: 'serious' }, true],
    ],
  ],
  [
    'the time limit, until the work has ended',
    { limitHours: 1 },
    [
      [0, { working: 1 }, true],
      [60, { working: 1 }, 'deadline'],
      [69, {}, 'deadline'],
      [70, {}, false],
      [71, { working: 1 }, true],
    ],
  ],
];

const nothing = { working: 0, asking: 0, holders: 0, power: undefined, heat: 'nominal' } as const;

test.each(cases)('%s', (_, settings, steps) => {
  const policy = new AwakePolicy({ ...KEEP_AWAKE_DEFAULTS, ...settings });
  const found = steps.map(([minute, input]) => {
    const { awake, stopped } = policy.step({ ...nothing, now: START + minute * MINUTE, ...input });
    // A stop hides `awake`, which is false whenever there is one. The row with mode off expects
    // plain false although `acOnly` is set on battery, because protections are asked only while
    // staying awake is wanted.
    return stopped?.kind ?? awake;
  });
  expect(found).toEqual(steps.map(([, , expected]) => expected));
});

test('the heat counts while its guard is off, and each stop is told once', () => {
  const settings = { ...KEEP_AWAKE_DEFAULTS, mode: 'always', thermalGuard: false } as const;
  const policy = new AwakePolicy(settings);
  const step = (minute: number, input: Partial<AwakeInput>) =>
    policy.step({ ...nothing, now: START + minute * MINUTE, ...input }).justStopped?.kind;
  expect([step(0, { heat: 'serious' }), step(6, { heat: 'serious' })]).toEqual([undefined, undefined]);
  // The same policy keeps its heat clock from minute 0, so at 6.1 the five minutes are already
  // over and the stop comes at once.
  policy.settings = { ...settings, thermalGuard: true };
  expect(step(6.1, { heat: 'serious' })).toBe('thermal');
  expect(step(6.2, battery(3))).toBeUndefined(); // another stop takes over
  // This awake step in between is what lets the next low battery be told again.
  expect(step(6.3, {})).toBeUndefined();
  expect(step(6.4, battery(3))).toBe('lowBattery');
});

test('the person reads what holds now', () => {
  // Fills in the text as it is, so the expected sentences below are the source texts themselves.
  const t = (text: string, ...args: readonly unknown[]) => format(text, args);
  const status: KeepAwakeStatus = {
    ...{ settings: KEEP_AWAKE_DEFAULTS, awake: true, working: 2, asking: 1, holders: 0, graceMinutes: 10 },
    ...{ stopped: null, refused: false, lid: { supported: true, holding: false, error: null } },
    ...{ heatAvailable: true, keepRunning: true, tray: true },
  };
  const says = (change: Partial<KeepAwakeStatus>) => statusText({ ...status, ...change }, t);
  const stopped = { kind: 'lowBattery', percent: 18 } as const;
  // Several conditions hold at once here, so the order of precedence shows: a waiting card goes
  // before two working ones, a refusal before both, and mode off before a stop.
  expect([
    says({}),
    says({ asking: 0 }),
    says({ asking: 0, working: 0, graceMinutes: 3 }),
    says({ refused: true }),
    says({ awake: false, stopped }),
    says({ awake: false, stopped, settings: { ...KEEP_AWAKE_DEFAULTS, mode: 'off' } }),
    stopNotice(stopped, KEEP_AWAKE_DEFAULTS, t).body,
  ]).toEqual([
    'Acordado: um agente espera você.',
    'Acordado: 2 agentes trabalhando.',
    'Acordado por mais 3 min depois do último trabalho.',
    'O sistema não deixou segurar o sono: o computador pode dormir.',
    'Parado: a bateria está em 18%, no mínimo de 20%. Na tomada, volta.',
    'Desligado: o computador dorme como sempre.',
    'A bateria chegou a 18%: o Kestrun parou de manter o computador acordado.',
  ]);
});
