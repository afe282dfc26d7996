// The battery's charge and the temperature of a Windows computer. Asking takes a program of its own, so it is done once a
// minute at most, and only while the answer matters.
import type { Log } from '../desktop.ts';
import { heatOf, type HeatReading } from './heat.ts';
import type { PowerState } from './policy.ts';
import type { PowerNeed, PowerSource } from './power-source.ts';
import type { Run } from './run-program.ts';

const PAUSE = 60_000;

const SCRIPT = [
  '$b = @(Get-CimInstance Win32_Battery -ErrorAction SilentlyContinue)',
  '$p = ($b | Measure-Object EstimatedChargeRemaining -Average).Average',
  '$u = @($b | Where-Object { @(1, 4, 5) -contains $_.BatteryStatus }).Count', // discharging, low, critical
  '$t = -1; try { $z = @(Get-CimInstance -Namespace root/wmi MSAcpi_ThermalZoneTemperature -ErrorAction Stop); ' +
    'if ($z.Count) { $t = ($z | Measure-Object CurrentTemperature -Maximum).Maximum } } catch { }',
  '"$($b.Count) $([int]$p) $([int]$t) $u"',
].join('; ');

export interface WindowsPowerReading {
  batteries: number;
  percent: number | null;
  celsius: number | null;
  /** A battery is being used up. */
  onBattery: boolean;
}

/** The temperature comes in tenths of a kelvin. */
export function parseWindowsPower(output: string): WindowsPowerReading {
  const [batteries = NaN, percent = NaN, heat = NaN, used = NaN] = output.trim().split(/\s+/).map(Number.parseFloat);
  return {
    batteries: batteries || 0,
    percent: batteries > 0 && Number.isFinite(percent) ? percent : null,
    celsius: heat > 0 ? Math.round(heat - 2731.5) / 10 : null,
    onBattery: used > 0,
  };
}

export class WindowsPower implements PowerSource {
  private reading: WindowsPowerReading | null = null;
  private began = -Infinity;
  private busy = false;
  /** One answer without a temperature is enough: it needs a right that the program does not have. */
  private denied = false;
  private readonly run: Run;
  private readonly log: Log;

  constructor(run: Run, log: Log) {
    this.run = run;
    this.log = log;
  }

  power(): PowerState | undefined {
    const { reading } = this;
    if (reading?.batteries === 0) return undefined;
    return { onBattery: reading?.onBattery ?? false, percent: reading?.percent ?? null };
  }

  heat(): HeatReading {
    const celsius = this.reading?.celsius ?? null;
    return { heat: celsius === null ? 'nominal' : heatOf(celsius), available: !this.denied };
  }

  /** Only by asking does it learn that the plug was pulled, so a battery always matters. */
  refresh({ heat }: PowerNeed): void {
    const matters = !this.reading || this.reading.batteries > 0 || (heat && !this.denied);
    if (this.busy || !matters || Date.now() - this.began < PAUSE) return;
    this.began = Date.now();
    this.busy = true;
    void this.read().finally(() => (this.busy = false));
  }

  private async read(): Promise<void> {
    const args = ['-NoProfile', '-NonInteractive', '-Command', SCRIPT];
    const { code, stdout, stderr } = await this.run('powershell.exe', args);
    if (code !== 0) return this.log('[acordado] PowerShell da bateria:', stderr);
    this.reading = parseWindowsPower(stdout);
    if (this.reading.celsius === null) this.denied = true;
  }
}
