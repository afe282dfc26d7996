/*
 * Checks how the script's one line of output becomes a reading, how rarely `WindowsPower` asks for
 * it, and how the watcher's launcher quotes a path. The program is a mock and the clock is faked,
 * so no PowerShell runs.
 */
import { expect, test, vi } from 'vitest';
import { parseWindowsPower, WindowsPower } from './windows-power.ts';
import { watcherLauncher } from './windows-watcher.ts';

const none = { batteries: 0, percent: null, celsius: null, onBattery: false };
/**
 * 3650 tenths of a kelvin less 2731.5 is 918.5, rounded to 919, hence 91.9 °C. Without a battery
 * the charge is null, not 0.
 */
const answers: [output: string, reading: object][] = [
  ['1 87 3650 1\r\n', { batteries: 1, percent: 87, celsius: 91.9, onBattery: true }],
  ['1 87 -1 0', { batteries: 1, percent: 87, celsius: null, onBattery: false }],
  ['0 0 -1 0', none],
  ['', none],
];

test.each(answers)('the answer “%s”', (output, reading) => {
  expect(parseWindowsPower(output)).toEqual(reading);
});

test('the machine is asked once a minute at most, and no longer for what it does not have', async () => {
  vi.useFakeTimers();
  let stdout = '1 40 -1 1';
  const run = vi.fn(async () => ({ code: 0, stdout, stderr: '' }));
  const power = new WindowsPower(run, () => {});
  // Moves `Date.now()` too, and lets the pending read finish, without which `busy` would block the
  // next one.
  const wait = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * 60_000);
  const need = { battery: false, heat: true };
  power.refresh(need);
  power.refresh(need);
  await wait(0.9);
  power.refresh(need);
  expect(run).toHaveBeenCalledTimes(1);
  expect([power.power(), power.heat()]).toEqual([
    { onBattery: true, percent: 40 },
    { heat: 'nominal', available: false },
  ]);
  stdout = '0 0 -1 0';
  await wait(0.1);
  power.refresh(need);
  await wait(1);
  power.refresh(need);
  // The second answer has no battery and the first had already shown no temperature, so the third
  // refresh asks nothing although its minute is over.
  expect([power.power(), run.mock.calls.length]).toEqual([undefined, 2]);
  vi.useRealTimers();
});

test('a path reaches the watcher as one argument, whatever stands in it', () => {
  const [, , , encoded] = watcherLauncher("C:\\Ana d'Ávila’s\\vigia.ps1", ['-AppPid', '7']);
  const command = Buffer.from(encoded!, 'base64').toString('utf16le');
  // The space brings the double quotes; the straight and the typographic apostrophe are both
  // doubled, since either would end the quoted string.
  expect(command).toContain(`'-File','"C:\\Ana d''Ávila’’s\\vigia.ps1"','-AppPid','7')`);
});
