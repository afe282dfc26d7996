import type { EngineEvent, EngineStatus, GoTo, SettingsInfo, WindowState } from '../../shared/bridge.ts';
import type { KeyAction } from '../../shared/keymap.ts';
import { native } from '../base/native.ts';

export interface BootHost {
  status(status: EngineStatus): void;
  event(event: EngineEvent): void;
  action(action: KeyAction): void;
  frontmost(frontmost: boolean): void;
  goTo(place: GoTo): void;
  /** The window was closed for the first time, and the program runs on without it. */
  closeNotice(): void;
  /** Another build was started, and waits to take this one's place. */
  newBuild(waits: boolean): void;
  /** The stored settings, once; `changed` comes with every later write. */
  settings(info: SettingsInfo): void;
  settingsChanged(settings: SettingsInfo['settings']): void;
  followSystemTheme(): void;
}

const FACES = ['13px', 'bold 13px', 'italic 13px'].map((face) => `${face} "Geist Mono"`);

/** Bars and terminals are laid out from measured texts, so the window's own fonts come first. */
async function fonts(): Promise<void> {
  const faces = [...FACES, '13px Geist', '500 13px Geist', '600 13px Geist'].map((face) => document.fonts.load(face));
  await Promise.allSettled(faces);
}

/** How things stand outside the window. */
export interface Standing {
  readonly settings: Promise<SettingsInfo | null>;
  readonly fonts: Promise<void>;
  /** These two follow what changes until the window is built. */
  look: Promise<WindowState>;
  status: Promise<EngineStatus>;
}

/** Asked before the window is built, so that the answers come meanwhile. */
export function askStanding(): Standing {
  const bridge = native();
  const standing: Standing = {
    settings: bridge.settings().catch((error: unknown) => {
      console.warn('Ajustes indisponíveis:', error);
      return null;
    }),
    fonts: fonts(),
    look: bridge.windowState().catch(() => ({ frontmost: false })),
    status: bridge.status(),
  };
  bridge.onWindow((state) => (standing.look = Promise.resolve(state)));
  bridge.onStatus((status) => (standing.status = Promise.resolve(status)));
  return standing;
}

/** Brings the built window to life. */
export async function boot(standing: Standing, host: BootHost): Promise<void> {
  const bridge = native();
  const [settings] = await Promise.all([standing.settings, standing.fonts]);
  bridge.onStatus((status) => host.status(status));
  bridge.onEvent((event) => host.event(event));
  bridge.onAction((action) => host.action(action));
  bridge.onWindow((state) => host.frontmost(state.frontmost));
  bridge.onGoto((place) => host.goTo(place));
  bridge.onCloseNotice(() => host.closeNotice());
  bridge.onNewBuild((waits) => host.newBuild(waits));
  bridge.onSettings((change) => host.settingsChanged(change.settings));
  if (settings) host.settings(settings);
  host.followSystemTheme();
  host.frontmost((await standing.look).frontmost);
  host.status(await standing.status);
}
