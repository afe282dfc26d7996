// How it stands with keeping the computer awake, as the main process tells it to the window and the tray, and the
// sentences that say so to the person.
import type { KeepAwakeSettings } from './settings.ts';

/** The protection that lets the computer sleep although something works. */
export type AwakeStop = { kind: 'lowBattery'; percent: number } | { kind: 'unplugged' | 'thermal' | 'deadline' };

export interface LidStatus {
  /** This system can be asked to ignore a closed lid. */
  supported: boolean;
  /** A closed lid does not put the computer to sleep now. */
  holding: boolean;
  error: string | null;
  /** This start gave back a lid action that a run with a sudden end had left changed. */
  restored?: boolean;
}

/** What the system did when it was asked for a lock, for a moment. */
export interface LidTest {
  ok: boolean;
  /** Empty when the desktop does not tell its name. */
  desktop: string;
  detail: string;
  /** There is no program here that could ask for a lock. */
  missing?: true;
}

export interface KeepAwakeStatus {
  settings: KeepAwakeSettings;
  awake: boolean;
  /** Cards that work and do not wait for the person. */
  working: number;
  asking: number;
  /** Further reasons that count as work. */
  holders: number;
  /** What is left of the time after the last work, or null. */
  graceMinutes: number | null;
  stopped: AwakeStop | null;
  /** It should stay awake, but nothing on this system holds sleep back. */
  refused: boolean;
  lid: LidStatus;
  /** The computer tells its temperature. */
  heatAvailable: boolean;
  keepRunning: boolean;
  /** A tray shows the program's icon. */
  tray: boolean;
}

type Translate = (text: string, ...args: readonly unknown[]) => string;

export function statusText(status: KeepAwakeStatus, t: Translate): string {
  const { settings, stopped, asking, working, holders, graceMinutes } = status;
  if (settings.mode === 'off') return t('Desligado: o computador dorme como sempre.');
  if (stopped) return stopText(stopped, settings, t);
  if (!status.awake) return t('Nada trabalhando agora: o computador dorme como sempre.');
  if (status.refused) return t('O sistema não deixou segurar o sono: o computador pode dormir.');
  if (asking === 1) return t('Acordado: um agente espera você.');
  if (asking > 1) return t('Acordado: %lld agentes esperam você.', asking);
  if (working === 1) return t('Acordado: um agente trabalhando.');
  if (working > 1) return t('Acordado: %lld agentes trabalhando.', working);
  if (holders > 0) return t('Acordado.');
  if (settings.mode === 'always') return t('Acordado: sempre, enquanto o Kestrun estiver aberto.');
  if (graceMinutes !== null) return t('Acordado por mais %lld min depois do último trabalho.', graceMinutes);
  return t('Acordado.');
}

export function stopText(stop: AwakeStop, settings: KeepAwakeSettings, t: Translate): string {
  switch (stop.kind) {
    case 'lowBattery':
      return t(
        'Parado: a bateria está em %lld%%, no mínimo de %lld%%. Na tomada, volta.',
        stop.percent,
        settings.batteryMinimum,
      );
    case 'unplugged':
      return t('Parado: o computador está na bateria e o ajuste é só na tomada.');
    case 'thermal':
      return t('Parado: o computador esquentou. Volta quando esfriar.');
    case 'deadline':
      return t('Parado: passou do limite de %lld h seguidas. Volta no próximo trabalho.', settings.limitHours);
  }
}

/** The notification that tells the person of a protection's step. */
export interface StopNotice {
  title: string;
  body: string;
}

export function stopNotice(stop: AwakeStop, settings: KeepAwakeSettings, t: Translate): StopNotice {
  return { title: t('O computador vai voltar a dormir'), body: stopReason(stop, settings, t) };
}

function stopReason(stop: AwakeStop, settings: KeepAwakeSettings, t: Translate): string {
  switch (stop.kind) {
    case 'lowBattery':
      return t('A bateria chegou a %lld%%: o Kestrun parou de manter o computador acordado.', stop.percent);
    case 'unplugged':
      return t('O carregador saiu: o Kestrun só mantém o computador acordado na tomada.');
    case 'thermal':
      return t('O computador esquentou: o Kestrun parou de mantê-lo acordado, por segurança.');
    case 'deadline':
      return t('Passou o limite de %lld h: o Kestrun parou de manter o computador acordado.', settings.limitHours);
  }
}
