import { expect, test } from 'vitest';
import { DEFAULTS, merge, sanitize, type Settings } from './settings.ts';

const read: [what: string, stored: unknown, expected: object][] = [
  ['nothing', null, DEFAULTS],
  ['sections of the wrong kind', { alerts: 3, general: [], voice: null }, DEFAULTS],
  ['a judge of an older version', { alerts: { judge: 'codex' } }, { tasksAgent: 'codex', alerts: { judge: 'agent' } }],
  ['a font size between two', { general: { fontSize: 12.6 } }, { general: { fontSize: 13 } }],
  ['a font size that rounds out of range', { general: { fontSize: 8.4 } }, { general: { fontSize: 13 } }],
  [
    'limits out of range',
    { whatsapp: { interval: 1, perHour: 1e9, perDay: 2.5 } },
    { whatsapp: { interval: 2, perHour: 200, perDay: 300 } },
  ],
  [
    'a model name with a blank',
    { voice: { liveModel: 'a b', polishModel: '' } },
    { voice: { liveModel: '', polishModel: 'gemini-3.8-flash' } },
  ],
];

test.each(read)('a file with %s reads as a complete record', (_what, stored, expected) => {
  const settings = sanitize(stored);
  expect(settings).toMatchObject(expected);
  expect(Object.keys(settings)).toEqual(Object.keys(DEFAULTS));
});

const current: Settings = merge(DEFAULTS, {
  tasksAgent: 'claude',
  general: { fontSize: 20 },
  alerts: { judge: 'rules' },
  keepAwake: { limitHours: 4 },
});

const patches: [what: string, patch: unknown, expected: Settings][] = [
  ['one field', { alerts: { sound: false } }, { ...current, alerts: { ...current.alerts, sound: false } }],
  ['a judge of null', { alerts: { judge: null } }, { ...current, alerts: { ...current.alerts, judge: null } }],
  ['no tasks agent', { tasksAgent: null }, current],
  ['bad values', { appearance: 'red', general: { fontSize: 40 }, keepAwake: { limitHours: 3 } }, current],
  ['unknown keys', { secret: 1, general: { secret: 2 } }, current],
  ['nothing', undefined, current],
];

test.each(patches)('a patch with %s changes what it names and is allowed', (_what, patch, expected) => {
  expect(merge(current, patch)).toEqual(expected);
});
