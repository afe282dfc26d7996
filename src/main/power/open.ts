// Joins keep-awake to this system and to the pages' requests.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import type { KeepAwakeStatus } from '../../shared/keep-awake.ts';
import type { Settings } from '../../shared/settings.ts';
import type { Log, Notices } from '../desktop.ts';
import type { IpcGuard } from '../ipc-guard.ts';
import type { Translate } from '../translate.ts';
import { KeepAwakeMain } from './keep-awake.ts';
import type { LidHolder } from './lid-holder.ts';
import { LinuxInhibitor } from './linux-inhibitor.ts';
import { linuxHeat, linuxPower } from './linux-power.ts';
import type { PowerSource } from './power-source.ts';
import { runner } from './run-program.ts';
import { WindowsLid } from './windows-lid.ts';
import { WindowsPower } from './windows-power.ts';
import { startWatcher } from './windows-watcher.ts';

const RUN_LIMIT = 15_000;
/** While the program ends, nothing else goes on. */
const END_LIMIT = 5000;

export interface PowerNeeds {
  /**
   * The holder and not its value is passed, so that each use reads the settings of that moment.
   */
  settings: { readonly value: Settings };
  /** A reason keeps the desktop from suspending the computer, if it agrees; null lets it. */
  stayAwake(why: string | null): Promise<boolean>;
  notices: Notices;
  bringToFront(): void;
  hasTray(): boolean;
  platform: string;
  userData: string;
  /** Asks for the system's locks in place of the usual program. */
  inhibitor: string | undefined;
  t: Translate;
  log: Log;
}

/**
 * Every platform but `win32` is read as Linux. There the files are read anew at each call, so this
 * source has no `refresh`, which is optional.
 */
function systemPower({ platform, log }: PowerNeeds): PowerSource {
  if (platform === 'win32') return new WindowsPower(runner(RUN_LIMIT), log);
  return { power: () => linuxPower(), heat: () => linuxHeat() };
}

/**
 * `why` is a function so that the reason is translated when a lock is taken, not when the program
 * opens. Without `inhibitor`, `LinuxInhibitor` falls back to its usual program.
 */
function systemLid({ inhibitor: bin, log, platform, userData }: PowerNeeds, why: () => string): LidHolder {
  const { pid } = process;
  if (platform !== 'win32') return new LinuxInhibitor({ pid, why, log, bin });
  const run = runner(RUN_LIMIT);
  return new WindowsLid({
    ...{ folder: join(userData, 'acordado'), pid, log },
    powercfg: (args) => run('powercfg', args),
    // For the moment when the process ends and no promise would be waited for. It blocks for at
    // most `END_LIMIT`.
    powercfgSync: (args) => {
      const options = { encoding: 'utf8', timeout: END_LIMIT, windowsHide: true } as const;
      const { status, stdout, stderr } = spawnSync('powercfg', args, options);
      // `status` is null when the time limit killed the program or it never started; that counts
      // as a failure, with code 1.
      return { code: status ?? 1, stdout: stdout ?? '', stderr: stderr ?? '' };
    },
    watch: (token, marker) => startWatcher(pid, token, marker, log),
  });
}

/**
 * Holds nothing yet: until the caller calls `start`, updates of the returned object do nothing.
 * Both requests can be answered before that.
 */
export function openKeepAwake(ipc: Pick<IpcGuard, 'handle'>, needs: PowerNeeds): KeepAwakeMain {
  const { settings, notices, t, log } = needs;
  const why = (): string => t('Agentes do Kestrun trabalhando');
  // A rejection becomes a plain no. `KeepAwakeMain` has no handler for a rejected `start`, and it
  // needs the no to tell that nothing holds sleep back.
  const stayAwake = (reason: string | null): Promise<boolean> =>
    needs.stayAwake(reason).catch((error: unknown) => {
      log('[acordado] a área de trabalho não segura o sono:', (error as Error).message);
      return false;
    });
  // One holder serves both `keepAwake` and the test below, so the test knows which lock is already
  // held.
  const lid = systemLid(needs, why);
  const keepAwake = new KeepAwakeMain({
    settings: () => settings.value.keepAwake,
    keepRunning: () => settings.value.keepRunning,
    blocker: { start: () => stayAwake(why()), stop: () => void stayAwake(null) },
    lid,
    power: systemPower(needs),
    notify: (notice) => notices.show({ ...notice, silent: false, onClick: needs.bringToFront, onClose: () => {} }),
    tray: needs.hasTray,
    t,
    log,
  });
  ipc.handle('awake:status', (): KeepAwakeStatus => keepAwake.status());
  // Tests the kind of lock that the present settings ask for. `test` is optional in a `LidHolder`,
  // and null tells the page that there is none.
  ipc.handle('awake:test', () => lid.test?.(settings.value.keepAwake.lidClosed) ?? null);
  return keepAwake;
}
