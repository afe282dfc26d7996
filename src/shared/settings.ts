// The person's settings: records, defaults, and the sanitizing that keeps them complete whatever a file or a page gives.
// A bad value takes the base's: the default when a file is read, the current value when a change is merged.
import { flag, oneOf } from './lenient.ts';
import { TASKS_CHOICES, type TasksChoice } from './tasks-agent.ts';
import { fieldsOf, type Fields } from './validate.ts';
import { sanitizeVoice, VOICE_DEFAULTS, type VoiceSettings } from './voice/settings.ts';

export const APPEARANCES = ['dark', 'light', 'system'] as const;
export const LANGUAGES = ['system', 'pt-BR', 'en', 'es'] as const;
export const TERMINAL_SIZES = ['', '640x420', '800x500', '1000x620'] as const;
export const NOTE_SIZES = ['280x240', '340x300', '420x380'] as const;
export const FONT_RANGE = { min: 9, max: 28 } as const;

const AWAKE_MODES = ['off', 'working', 'always'] as const;
export const BATTERY_OPTIONS = [0, 10, 20, 30, 50] as const;
export const LIMIT_OPTIONS = [0, 1, 2, 4, 8, 12] as const;

export type Appearance = (typeof APPEARANCES)[number];
export type LanguageChoice = (typeof LANGUAGES)[number];

export interface AlertSettings {
  notify: boolean;
  sound: boolean;
  badge: boolean;
  soundKind: 'kestrun' | 'system';
  enabled: boolean;
  asking: boolean;
  done: boolean;
  /** Also watch workspaces that are not open. */
  background: boolean;
  /** Who decides whether a stopped agent with work behind it waits for the person; null leaves it to the engine. */
  judge: 'agent' | 'rules' | null;
}

export interface GeneralSettings {
  /** Empty: the window sizes a new terminal card by itself. */
  terminalSize: (typeof TERMINAL_SIZES)[number];
  noteSize: (typeof NOTE_SIZES)[number];
  fontSize: number;
  mouseWheel: 'zoom' | 'move';
}

export interface KeepAwakeSettings {
  mode: (typeof AWAKE_MODES)[number];
  lidClosed: boolean;
  batteryMinimum: (typeof BATTERY_OPTIONS)[number];
  acOnly: boolean;
  thermalGuard: boolean;
  limitHours: (typeof LIMIT_OPTIONS)[number];
}

export interface WhatsAppLimits {
  /** Seconds between sends. */
  interval: number;
  perHour: number;
  perDay: number;
}

export interface Settings {
  appearance: Appearance;
  language: LanguageChoice;
  /** No blur behind focus mode, no card and view animations. */
  lite: boolean;
  alerts: AlertSettings;
  /** Null: not chosen yet. */
  tasksAgent: TasksChoice | null;
  general: GeneralSettings;
  voice: VoiceSettings;
  keepAwake: KeepAwakeSettings;
  whatsapp: WhatsAppLimits;
  /** Closing the app window hides it, and the program keeps running. */
  keepRunning: boolean;
  closeNoticeShown: boolean;
}

export const GENERAL_DEFAULTS: GeneralSettings = {
  terminalSize: '',
  noteSize: '340x300',
  fontSize: 13,
  mouseWheel: 'zoom',
};

export const KEEP_AWAKE_DEFAULTS: KeepAwakeSettings = {
  mode: 'working',
  lidClosed: false,
  batteryMinimum: 20,
  acOnly: false,
  thermalGuard: true,
  limitHours: 0,
};

export const WA_STANDARD: WhatsAppLimits = { interval: 5, perHour: 60, perDay: 300 };
export const WA_INTERVALS = [2, 3, 5, 10, 15, 30, 60] as const;
export const WA_HOURLY = [10, 20, 30, 45, 60, 90, 120, 200] as const;
export const WA_DAILY = [50, 100, 200, 300, 500, 750, 1000] as const;

export const DEFAULTS: Settings = {
  appearance: 'dark',
  language: 'system',
  lite: false,
  alerts: {
    notify: true,
    sound: true,
    badge: true,
    soundKind: 'kestrun',
    enabled: true,
    asking: true,
    done: true,
    background: true,
    judge: null,
  },
  tasksAgent: null,
  general: GENERAL_DEFAULTS,
  voice: VOICE_DEFAULTS,
  keepAwake: KEEP_AWAKE_DEFAULTS,
  whatsapp: WA_STANDARD,
  keepRunning: true,
  closeNoticeShown: false,
};

const within = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value));

/** Older files name the agent that judged. */
function migratedJudge(value: unknown, base: AlertSettings['judge']): AlertSettings['judge'] {
  if (value === 'claude' || value === 'codex') return 'agent';
  return oneOf(['agent', 'rules', null], value, base);
}

function sanitizeAlerts(value: unknown, base: AlertSettings): AlertSettings {
  const raw = fieldsOf(value);
  return {
    notify: flag(raw.notify, base.notify),
    sound: flag(raw.sound, base.sound),
    badge: flag(raw.badge, base.badge),
    soundKind: oneOf(['kestrun', 'system'], raw.soundKind, base.soundKind),
    enabled: flag(raw.enabled, base.enabled),
    asking: flag(raw.asking, base.asking),
    done: flag(raw.done, base.done),
    background: flag(raw.background, base.background),
    judge: migratedJudge(raw.judge, base.judge),
  };
}

function sanitizeTasksAgent(raw: Fields, base: Settings['tasksAgent']): Settings['tasksAgent'] {
  const judgedByCodex = !('tasksAgent' in raw) && fieldsOf(raw.alerts).judge === 'codex';
  return oneOf(TASKS_CHOICES, raw.tasksAgent, judgedByCodex ? 'codex' : (base as TasksChoice));
}

export function sanitizeGeneral(value: unknown, base: GeneralSettings = GENERAL_DEFAULTS): GeneralSettings {
  const raw = fieldsOf(value);
  const size = typeof raw.fontSize === 'number' ? Math.round(raw.fontSize) : NaN;
  return {
    terminalSize: oneOf(TERMINAL_SIZES, raw.terminalSize, base.terminalSize),
    noteSize: oneOf(NOTE_SIZES, raw.noteSize, base.noteSize),
    fontSize: size >= FONT_RANGE.min && size <= FONT_RANGE.max ? size : base.fontSize,
    mouseWheel: oneOf(['zoom', 'move'], raw.mouseWheel, base.mouseWheel),
  };
}

export function sanitizeKeepAwake(value: unknown, base: KeepAwakeSettings = KEEP_AWAKE_DEFAULTS): KeepAwakeSettings {
  const raw = fieldsOf(value);
  return {
    mode: oneOf(AWAKE_MODES, raw.mode, base.mode),
    lidClosed: flag(raw.lidClosed, base.lidClosed),
    batteryMinimum: oneOf(BATTERY_OPTIONS, raw.batteryMinimum, base.batteryMinimum),
    acOnly: flag(raw.acOnly, base.acOnly),
    thermalGuard: flag(raw.thermalGuard, base.thermalGuard),
    limitHours: oneOf(LIMIT_OPTIONS, raw.limitHours, base.limitHours),
  };
}

export function sanitizeWhatsAppLimits(value: unknown, base: WhatsAppLimits = WA_STANDARD): WhatsAppLimits {
  const { interval, perHour, perDay } = fieldsOf(value);
  return {
    interval: Number.isFinite(interval) ? within(interval as number, 2, 600) : base.interval,
    perHour: Number.isInteger(perHour) ? within(perHour as number, 1, 200) : base.perHour,
    perDay: Number.isInteger(perDay) ? within(perDay as number, 1, 1000) : base.perDay,
  };
}

export const isLooser = (limits: WhatsAppLimits, than: WhatsAppLimits): boolean =>
  limits.interval < than.interval || limits.perHour > than.perHour || limits.perDay > than.perDay;

export const looserThanStandard = (limits: WhatsAppLimits): boolean => isLooser(limits, WA_STANDARD);

export function sanitize(value: unknown, base: Settings = DEFAULTS): Settings {
  const raw = fieldsOf(value);
  return {
    appearance: oneOf(APPEARANCES, raw.appearance, base.appearance),
    language: oneOf(LANGUAGES, raw.language, base.language),
    lite: flag(raw.lite, base.lite),
    alerts: sanitizeAlerts(raw.alerts, base.alerts),
    tasksAgent: sanitizeTasksAgent(raw, base.tasksAgent),
    general: sanitizeGeneral(raw.general, base.general),
    voice: sanitizeVoice(raw.voice, base.voice),
    keepAwake: sanitizeKeepAwake(raw.keepAwake, base.keepAwake),
    whatsapp: sanitizeWhatsAppLimits(raw.whatsapp, base.whatsapp),
    keepRunning: flag(raw.keepRunning, base.keepRunning),
    closeNoticeShown: flag(raw.closeNoticeShown, base.closeNoticeShown),
  };
}

const SECTIONS = ['alerts', 'general', 'voice', 'keepAwake', 'whatsapp'] as const;

/** A patch holds only what changes, down to the fields of a section. */
export function merge(current: Settings, patch: unknown): Settings {
  const changes = fieldsOf(patch);
  const sections = SECTIONS.map((name) => [name, { ...current[name], ...fieldsOf(changes[name]) }]);
  return sanitize({ ...current, ...changes, ...Object.fromEntries(sections) }, current);
}
