// What a tool that is attached to this process can read and do, as `kestMain`. No window, page or channel reaches it.
import type { UpdateState } from '../shared/updates.ts';
import type { SystemClipboard, TrayEntry } from '../shell/index.ts';
import type { Anywhere } from './anywhere/anywhere.ts';
import type { EngineHandover } from './engine-bundle.ts';
import type { EngineLink } from './engine-link.ts';
import type { WindowDialogs } from './file-dialogs.ts';
import type { IpcGuard } from './ipc-guard.ts';
import type { Notifier } from './notifier.ts';
import { isExternalURL } from './open-guard.ts';
import type { Portals } from './portals/portals.ts';
import type { KeepAwakeMain } from './power/keep-awake.ts';
import type { Quit } from './quit.ts';
import type { Recent } from './recent.ts';
import type { Services } from './services.ts';
import type { MicrophoneAccess } from '../shared/bridge.ts';
import type { SettingsStore } from './settings.ts';
import type { UpdateService } from './updates/open.ts';
import type { VoiceMain } from './voice/voice.ts';
import type { Windows } from './windows.ts';

export interface Inspected {
  link: EngineLink;
  handover: EngineHandover;
  windows: Windows;
  notifier: Notifier;
  keepAwake: KeepAwakeMain;
  badges: Recent<object>;
  dialogs: WindowDialogs;
  guard: IpcGuard;
  services: Services;
  clipboard: Pick<SystemClipboard, 'readText'>;
  settings: SettingsStore;
  setSettings(patch: unknown): unknown;
  quit: Quit;
  updates: UpdateService;
  voice: VoiceMain;
  anywhere: Anywhere;
  portals: Portals;
  trayEntries(): readonly TrayEntry[];
  /** Which copy this is: its variant, product, version and folders. */
  copy: Readonly<Record<string, unknown>>;
}

export function inspection(app: Inspected) {
  const {
    anywhere,
    badges,
    clipboard,
    copy,
    dialogs,
    guard,
    handover,
    keepAwake,
    link,
    notifier,
    portals,
    quit,
    services,
    settings,
    updates,
    voice,
    windows,
  } = app;
  const opens = (external: boolean) =>
    services.guard.attempts.entries.filter(({ target }) => isExternalURL(target) === external);
  return {
    status: () => link.status,
    terminalChannels: () => link.terminals.count,
    variant: () => ({ ...copy, replaced: [...handover.replaced] }),
    settings: () => settings.value,
    setSettings: (patch: unknown) => app.setSettings(patch),

    notifications: () => notifier.history.entries.map((entry) => ({ ...entry })),
    /** As the person would; a negative number counts from the newest. */
    clickNotification: (index: number) => notifier.click(index),
    badges: () => [...badges.entries],
    /** What file dialogs answer without being shown; null shows them again. */
    setPickFiles: (paths: string[] | null) => void (dialogs.instead = paths),
    externalOpens: () => opens(true),
    pathOpens: () => opens(false),
    editorOpens: () => [...services.editors.openings.entries],
    ipcRefusals: () => [...guard.refusals.entries],
    clipboardText: () => clipboard.readText(),

    awake: () => ({ ...keepAwake.status(), blocking: keepAwake.blocking, notices: [...keepAwake.notices.entries] }),
    awakeWork: (cards: string[], asking: string[]) => {
      keepAwake.setWork(cards);
      keepAwake.setAttention(asking.map((node) => ({ kind: 'asking', node })));
      return keepAwake.status();
    },
    /** As if the last work had been so many milliseconds earlier. */
    awakeClock: (offset: number) => {
      keepAwake.age(offset);
      return keepAwake.status();
    },

    update: () => ({ ...updates.state, refusals: [...updates.refusals] }),
    checkUpdate: () => updates.check(),
    installUpdate: () => updates.install(),
    /** Null brings the updater's own state back. */
    setUpdateState: (state: UpdateState | null) => updates.pretend(state),

    portalStats: () => portals.stats,
    /** As when the program is started once more for the dictation. */
    anywhereShortcut: () => anywhere.shortcut(),
    voiceStats: () => voice.stats(),
    /** Null brings the system's own answer back. */
    setMicrophone: (access: MicrophoneAccess | null) => {
      voice.microphone.pretended = access;
      return access ?? 'unknown';
    },

    frontmost: () => windows.state.frontmost,
    /** Null brings the window's own state back. */
    setFrontmost: (frontmost: boolean | null) => {
      windows.pretend(frontmost);
      return windows.state.frontmost;
    },
    trayMenu: () => (windows.trayHost ? app.trayEntries() : null),
    trayClick: (label: string) => {
      const entry = app
        .trayEntries()
        .flatMap((one) => [one, ...(one.entries ?? [])])
        .find((one) => one.label === label);
      entry?.click?.();
      return entry?.click !== undefined;
    },
    setTrayHost: (there: boolean) => {
      windows.trayHost = there;
      keepAwake.update();
    },
    showWindow: () => windows.bringToFront(),
    closeWindow: () => windows.app?.close(),
    settingsWindow: () => windows.settings !== null,
    closeSettingsWindow: () => windows.settings?.destroy(),
    /** On the next turn, so that the tool still gets its answer. */
    quitApp: () => void setImmediate(() => void quit.request()),
  };
}
