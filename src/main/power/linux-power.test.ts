/*
 * Writes small folders like those of the kernel and checks what `linuxPower` and `linuxHeat` make
 * of them. Each row of the two tables is one computer, with the answer expected for it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { linuxHeat, linuxPower } from './linux-power.ts';

const root = mkdtempSync(join(tmpdir(), 'kest-power-'));
afterAll(() => rmSync(root, { recursive: true }));

type Devices = Record<string, Record<string, string | number>>;
let folders = 0;

/**
 * Each call gets a numbered folder of its own, so no case sees another's files. With no devices
 * the folder is never made, which also tests a path that does not exist.
 */
function kernel(devices: Devices): string {
  const folder = join(root, String(++folders));
  for (const [device, files] of Object.entries(devices)) {
    mkdirSync(join(folder, device), { recursive: true });
    for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, device, name), `${text}\n`);
  }
  return folder;
}

const BAT = { type: 'Battery', status: 'Discharging' };
/**
 * Charges are averaged and rounded: 40 and 61 give 50.5, so 51. One charger with `online` 1
 * outweighs another with 0, and a capacity of 0 is a known charge, unlike a missing file, which
 * gives null.
 */
const powers: [what: string, devices: Devices, power: ReturnType<typeof linuxPower>][] = [
  ['a mouse with a battery', { mouse: { ...BAT, scope: 'Device', capacity: 9 } }, undefined],
  [
    'two batteries and no charger in the wall',
    { a: { ...BAT, capacity: 40 }, b: { ...BAT, capacity: 61 }, ac: { type: 'Mains', online: 0 } },
    { onBattery: true, percent: 51 },
  ],
  [
    'one of two chargers in the wall',
    { a: { ...BAT, capacity: 0 }, ac: { type: 'Mains', online: 0 }, usb: { type: 'USB', online: 1 } },
    { onBattery: false, percent: 0 },
  ],
  ['a battery alone that tells no charge', { a: BAT }, { onBattery: true, percent: null }],
];

test.each(powers)('power: %s', (_, devices, power) => expect(linuxPower(kernel(devices))).toEqual(power));

const trips = { trip_point_0_type: 'critical', trip_point_0_temp: 105_000 };
/**
 * Temperatures are in thousandths of a degree. With critical points at 105 and 99 the lower
 * counts, and 96 is critical because it reaches 99 - 3. The processor at 87 is critical in the
 * same way, with its limit of 90. Readings of 0 and 150 lie just outside the accepted range.
 */
const heats: [what: string, zones: Devices, monitors: Devices, heat: string | null][] = [
  ['nothing to read', {}, {}, null],
  ['sensors that are off or broken', { thermal_zone0: { temp: 0 }, thermal_zone1: { temp: 150_000 } }, {}, null],
  [
    'close to the lowest point at which it turns itself off',
    { thermal_zone0: { temp: 96_000, ...trips, trip_point_1_type: 'critical', trip_point_1_temp: 99_000 } },
    {},
    'critical',
  ],
  ['hot, with nothing known about the limit', { thermal_zone0: { temp: 92_000 } }, {}, 'serious'],
  [
    'a hot disk beside a cool processor',
    {},
    { hwmon0: { name: 'nvme', temp1_input: 99_000 }, hwmon1: { name: 'coretemp', temp1_input: 50_000 } },
    'nominal',
  ],
  [
    'a processor at its own limit',
    {},
    { hwmon1: { name: 'k10temp', temp2_input: 87_000, temp2_crit: 90_000 } },
    'critical',
  ],
];

// A null in the table stands for no usable reading: the heat is then `nominal`, but not
// `available`.
test.each(heats)('heat: %s', (_, zones, monitors, heat) => {
  expect(linuxHeat(kernel(zones), kernel(monitors))).toEqual({ heat: heat ?? 'nominal', available: heat !== null });
});
