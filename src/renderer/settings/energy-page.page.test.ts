/*
 * Checks which status lines and controls the energy page draws for given settings and statuses,
 * and that two presses do not start two lid tests. draw makes a host from plain values and returns
 * a function that draws the page; lines reduces a page to the name and state of its status lines,
 * which the tests compare.
 */
import { expect, test, vi } from 'vitest';
import type { KeepAwakeStatus, LidStatus } from '../../shared/keep-awake.ts';
import { DEFAULTS, type KeepAwakeSettings, merge } from '../../shared/settings.ts';
import type { EnergyPageHost } from './energy-host.ts';
import { energyPage } from './energy-page.ts';
import { settingsParts } from './parts.ts';

/**
 * The host and lockTest are made once and shared by the calls of the function returned, so a
 * second drawing sees what a press on the first one left. By default the computer is awake and
 * nothing failed, which gives `awake-status on`.
 */
function draw(keepAwake: Partial<KeepAwakeSettings>, lid: Partial<LidStatus> = {}, more: Partial<EnergyPageHost> = {}) {
  const settings = merge(DEFAULTS, { keepAwake });
  const status: KeepAwakeStatus = {
    ...{ settings: settings.keepAwake, awake: true, working: 1, asking: 0, holders: 0, graceMinutes: 10 },
    ...{ stopped: null, refused: false, lid: { supported: true, holding: false, error: null, ...lid } },
    ...{ heatAvailable: true, keepRunning: true, tray: true },
  };
  const host: EnergyPageHost = {
    ...{ settings: () => settings, update: async () => {}, status: () => status, platform: 'linux' },
    ...{ test: async () => null, refresh: () => {}, ...more },
  };
  const lockTest = { running: false, result: null };
  const page = (): HTMLElement => {
    const el = document.createElement('div');
    el.append(...energyPage(host, settingsParts, lockTest));
    return el;
  };
  return page;
}

const lines = (page: HTMLElement): string[] =>
  [...page.querySelectorAll<HTMLElement>('.settings-status')].map(({ dataset }) => `${dataset.name} ${dataset.state}`);

/**
 * A row ends with the lines expected after `awake-status on`. The same error gives no line with
 * the lid setting at its default, and one with it on.
 */
const lids: [what: string, settings: Partial<KeepAwakeSettings>, lid: Partial<LidStatus>, shown: string[]][] = [
  ['an error that nobody asked for', {}, { error: 'x' }, []],
  ['an error', { lidClosed: true }, { error: 'x' }, ['lid-status error']],
  ['a held lid', { lidClosed: true }, { holding: true }, ['lid-status on']],
  ['a system without the program', {}, { supported: false, error: 'x' }, ['lid-status idle']],
  ['a lid given back after a crash', {}, { restored: true }, ['lid-restored idle']],
];

test.each(lids)('the lid: %s', (_, settings, lid, shown) => {
  const page = draw(settings, lid)();
  expect(lines(page)).toEqual(['awake-status on', ...shown]);
  expect(page.querySelector<HTMLButtonElement>('[name=awake-lid]')!.disabled).toBe(lid.supported === false);
});

test('before the main process has told anything, everything can be set', () => {
  const page = draw({}, {}, { status: () => null })();
  expect(lines(page)).toEqual(['awake-status idle']);
  expect(page.querySelector('button:disabled')).toBeNull();
});

test('two quick presses run one test, and a failure is told', async () => {
  let fail = (): void => {};
  // The promise stays pending until fail is called, so the second press comes during the first
  // test.
  const run = vi.fn(() => new Promise<null>((_, reject) => (fail = () => reject(new Error('gone')))));
  const page = draw({}, {}, { test: run });
  const first = page().querySelector<HTMLButtonElement>('[name=awake-test]')!;
  first.click();
  first.click();
  // A new drawing, made while the test is still pending, has to show the button disabled too.
  expect(page().querySelector<HTMLButtonElement>('[name=awake-test]')!.disabled).toBe(true);
  fail();
  await vi.waitFor(() => expect(lines(page())).toContain('awake-test-result error'));
  expect(run).toHaveBeenCalledOnce();
});
