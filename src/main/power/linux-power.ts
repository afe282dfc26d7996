// What a Linux computer tells of its batteries, its charger and its temperature, in small files of the kernel. A file
// that is missing or cannot be read tells nothing.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { heatOf, hotter, type HeatReading } from './heat.ts';
import type { PowerState } from './policy.ts';

const CHARGERS = ['Mains', 'USB', 'USB_C', 'USB_PD'];
/** The monitors that measure processors, and not disks or networks. */
const CPU_SENSORS = ['coretemp', 'k10temp', 'zenpower', 'cpu_thermal', 'soc_thermal', 'acpitz'];

function names(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

function read(...path: string[]): string | null {
  try {
    return readFileSync(join(...path), 'utf8').trim();
  } catch {
    return null;
  }
}

function readNumber(...path: string[]): number {
  return Number(read(...path) || NaN);
}

/** Absent when the computer has no battery of its own. */
export function linuxPower(root = '/sys/class/power_supply'): PowerState | undefined {
  const supplies = names(root).map((name) => join(root, name));
  const ofType = (...types: string[]) => supplies.filter((supply) => types.includes(read(supply, 'type') ?? ''));
  const batteries = ofType('Battery').filter((supply) => read(supply, 'scope') !== 'Device'); // a mouse has one too
  if (batteries.length === 0) return undefined;
  const known = batteries.map((battery) => readNumber(battery, 'capacity')).filter(Number.isFinite);
  const percent = known.length > 0 ? Math.round(known.reduce((sum, one) => sum + one) / known.length) : null;
  const plugged = ofType(...CHARGERS).map((charger) => read(charger, 'online'));
  if (plugged.includes('1')) return { onBattery: false, percent };
  const discharging = () => batteries.some((battery) => read(battery, 'status') === 'Discharging');
  return { onBattery: plugged.includes('0') || discharging(), percent };
}

export function linuxHeat(thermal = '/sys/class/thermal', monitors = '/sys/class/hwmon'): HeatReading {
  const reading: HeatReading = { heat: 'nominal', available: false };
  for (const [celsius, trip] of [...sensors(monitors), ...zones(thermal)]) {
    if (!(celsius > 0 && celsius < 150)) continue; // a sensor that is off or broken
    reading.available = true;
    reading.heat = hotter(reading.heat, heatOf(celsius, trip > 0 ? trip : null));
  }
  return reading;
}

/** Degrees Celsius, and where the computer turns itself off, if that is known. */
type Temperature = [celsius: number, trip: number];

function* sensors(root: string): Generator<Temperature> {
  for (const monitor of names(root).map((name) => join(root, name))) {
    if (!CPU_SENSORS.includes(read(monitor, 'name') ?? '')) continue;
    for (const [input, sensor] of matching(monitor, /^(temp\d+)_input$/)) {
      yield [readNumber(monitor, input) / 1000, readNumber(monitor, `${sensor}_crit`) / 1000];
    }
  }
}

function* zones(root: string): Generator<Temperature> {
  for (const zone of names(root).filter((name) => name.startsWith('thermal_zone'))) {
    const folder = join(root, zone);
    const trips = matching(folder, /^(trip_point_\d+)_type$/)
      .filter(([type]) => read(folder, type) === 'critical')
      .map(([, trip]) => readNumber(folder, `${trip}_temp`) / 1000)
      .filter((trip) => trip > 0);
    yield [readNumber(folder, 'temp') / 1000, Math.min(...trips)];
  }
}

/** Each name that fits, with the part in brackets. */
function matching(folder: string, pattern: RegExp): [name: string, part: string][] {
  return names(folder).flatMap((name) => {
    const part = pattern.exec(name)?.[1];
    return part ? [[name, part] as [string, string]] : [];
  });
}
