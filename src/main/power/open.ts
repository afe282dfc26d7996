// Joins keep-awake to this system and to the pages' requests.
import type { KeepAwakeStatus } from '../../shared/keep-awake.ts';
import type { Settings } from '../../shared/settings.ts';
import type { Log, Notices } from '../desktop.ts';
import type { IpcGuard } from '../ipc-guard.ts';
import type { Translate } from '../translate.ts';
import { KeepAwakeMain } from './keep-awake.ts';
import { LinuxInhibitor } from './linux-inhibitor.ts';
import { linuxHeat, linuxPower } from './linux-power.ts';

export interface PowerNeeds {
  settings: { readonly value: Settings };
  /** A reason keeps the desktop from suspending the computer, if it agrees; null lets it. */
  stayAwake(why: string | null): Promise<boolean>;
  notices: Notices;
  bringToFront(): void;
  hasTray(): boolean;
  /** Asks for the system's locks in place of the usual program. */
  inhibitor: string | undefined;
  t: Translate;
  log: Log;
}

export function openKeepAwake(ipc: Pick<IpcGuard, 'handle'>, needs: PowerNeeds): KeepAwakeMain {
  const { settings, notices, t, log } = needs;
  const why = (): string => t('Agentes do Kestrun trabalhando');
  const stayAwake = (reason: string | null): Promise<boolean> =>
    needs.stayAwake(reason).catch((error: unknown) => {
      log('[acordado] a área de trabalho não segura o sono:', (error as Error).message);
      return false;
    });
  const lid = new LinuxInhibitor({ pid: process.pid, why, log, bin: needs.inhibitor });
  const keepAwake = new KeepAwakeMain({
    settings: () => settings.value.keepAwake,
    keepRunning: () => settings.value.keepRunning,
    blocker: { start: () => stayAwake(why()), stop: () => void stayAwake(null) },
    lid,
    power: { power: () => linuxPower(), heat: () => linuxHeat() },
    notify: (notice) => notices.show({ ...notice, silent: false, onClick: needs.bringToFront, onClose: () => {} }),
    tray: needs.hasTray,
    t,
    log,
  });
  ipc.handle('awake:status', (): KeepAwakeStatus => keepAwake.status());
  ipc.handle('awake:test', () => lid.test(settings.value.keepAwake.lidClosed));
  return keepAwake;
}
