import type { EngineEvent, EngineStatus, GoTo, SettingsInfo } from '../../shared/bridge.ts';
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

/** Brings the built window to life: it hears the main process first, then asks how things stand. */
export async function boot(host: BootHost): Promise<void> {
  const bridge = native();
  const [stored] = await Promise.allSettled([bridge.settings(), fonts()]);
  bridge.onStatus((status) => host.status(status));
  bridge.onEvent((event) => host.event(event));
  bridge.onAction((action) => host.action(action));
  bridge.onWindow((state) => host.frontmost(state.frontmost));
  bridge.onGoto((place) => host.goTo(place));
  bridge.onCloseNotice(() => host.closeNotice());
  bridge.onNewBuild((waits) => host.newBuild(waits));
  bridge.onSettings((change) => host.settingsChanged(change.settings));
  if (stored.status === 'fulfilled') host.settings(stored.value);
  else console.warn('Ajustes indisponíveis:', stored.reason);
  host.followSystemTheme();
  const look = bridge.windowState().catch(() => ({ frontmost: false }));
  const status = await bridge.status();
  host.frontmost((await look).frontmost);
  host.status(status);
}
