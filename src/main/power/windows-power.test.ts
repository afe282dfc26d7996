import { expect, test, vi } from 'vitest';
import { parseWindowsPower, WindowsPower } from './windows-power.ts';
import { watcherLauncher } from './windows-watcher.ts';

const answers: [output: string, batteries: number, percent: number | null, celsius: number | null][] = [
  ['1 87 3650\r\n', 1, 87, 91.9],
  ['0 0 -1', 0, null, null],
  ['', 0, null, null],
];

test.each(answers)('the answer “%s”', (output, batteries, percent, celsius) => {
  expect(parseWindowsPower(output)).toEqual({ batteries, percent, celsius });
});

test('the machine is asked once a minute at most, and no longer for what it does not tell', async () => {
  vi.useFakeTimers();
  const run = vi.fn(async () => ({ code: 0, stdout: '1 40 -1', stderr: '' }));
  const power = new WindowsPower(
    () => true,
    run,
    () => {},
  );
  const wait = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * 60_000);
  power.refresh({ battery: false, heat: true });
  power.refresh({ battery: true, heat: true });
  await wait(0.9);
  power.refresh({ battery: true, heat: true });
  expect(run).toHaveBeenCalledTimes(1);
  expect([power.power(), power.heat()]).toEqual([
    { onBattery: true, percent: 40 },
    { heat: 'nominal', available: false },
  ]);
  await wait(0.1);
  power.refresh({ battery: false, heat: true });
  expect(run).toHaveBeenCalledTimes(1);
  power.refresh({ battery: true, heat: true });
  expect(run).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

test('a path reaches the watcher as one argument, whatever stands in it', () => {
  const [, , , encoded] = watcherLauncher("C:\\Ana d'Ávila\\vigia.ps1", ['-AppPid', '7']);
  const command = Buffer.from(encoded!, 'base64').toString('utf16le');
  expect(command).toContain(`'-File','"C:\\Ana d''Ávila\\vigia.ps1"','-AppPid','7')`);
});
