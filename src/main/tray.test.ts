import { expect, test, vi } from 'vitest';
import type { KeepAwakeStatus } from '../shared/keep-awake.ts';
import { format } from '../shared/format.ts';
import { KEEP_AWAKE_DEFAULTS, type KeepAwakeSettings } from '../shared/settings.ts';
import { trayLook } from './tray.ts';

test('the menu tells what keeps the computer awake, and changes it', () => {
  const change = vi.fn();
  const look = (settings: Partial<KeepAwakeSettings>, supported: boolean) => {
    const status: KeepAwakeStatus = {
      settings: { ...KEEP_AWAKE_DEFAULTS, ...settings },
      ...{ awake: true, working: 0, asking: 4, holders: 0, graceMinutes: 10, stopped: null, refused: false },
      ...{ lid: { supported, holding: false, error: null }, heatAvailable: true, keepRunning: true, tray: true },
    };
    const nothing = (): void => {};
    const t = (text: string, ...args: readonly unknown[]) => format(text, args);
    const host = { product: 'K', icon: '', open: nothing, docs: null, quit: nothing, shown: nothing };
    return trayLook({ ...host, status: () => status, change, t });
  };
  const { tip, entries } = look({}, true);
  expect([tip, entries[2]?.label]).toEqual([
    'K · Acordado: 4 agentes esperam você.',
    'Acordado: 4 agentes esperam você.',
  ]);
  const choices = entries[3]!.entries!;
  expect(choices.map(({ checked }) => checked)).toEqual([false, true, false, undefined, false]);
  choices[0]!.click!();
  choices[4]!.click!();
  expect(change.mock.calls).toEqual([[{ mode: 'off' }], [{ lidClosed: true }]]);
  expect(look({ mode: 'off' }, true).entries[3]!.entries![4]!.disabled).toBe(true);
  expect(look({}, false).entries[3]!.entries).toHaveLength(3);
});
