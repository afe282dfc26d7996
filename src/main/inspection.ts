// What a tool that is attached to this process can read and do, as `kestMain`. No window, page or channel reaches it.
import { setTimeout as pause } from 'node:timers/promises';
import { Keymap, whiteboardKey } from '../shared/keymap.ts';
import { keyStroke } from '../shared/key-stroke.ts';
import type { Appearance } from '../shared/settings.ts';
import type { UpdateState } from '../shared/updates.ts';
import type { ShellWindow, SystemClipboard, TrayEntry } from '../shell/index.ts';
import type { Anywhere } from './anywhere/anywhere.ts';
import type { EngineHandover } from './engine-bundle.ts';
import type { EngineLink } from './engine-link.ts';
import type { WindowDialogs } from './file-dialogs.ts';
import type { IpcGuard } from './ipc-guard.ts';
import type { Notifier } from './notifier.ts';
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
  appearance(): Appearance;
  quit: Quit;
  updates: UpdateService;
  voice: VoiceMain;
  anywhere: Anywhere;
  portals: Portals;
  trayEntries(): readonly TrayEntry[];
  /** Which copy this is: its variant, its names and folders. */
  copy: Readonly<Record<string, unknown>>;
  /** Its version, and what its package brought. */
  build: Readonly<Record<string, unknown>>;
}

/** Keys go by their names, such as `a`, `Enter` or `F4`; modifiers are `control`, `shift`, `alt` and `meta`. */
async function press(window: ShellWindow | null, key: string, modifiers: string[] = []): Promise<boolean> {
  await window?.press(keyStroke(key, modifiers));
  return window !== null;
}

function trayItem({ id, label, click, disabled, mark, checked, entries }: TrayEntry): object {
  const type = label === undefined ? 'separator' : mark === 'checkmark' ? 'checkbox' : mark;
  const enabled = disabled !== true && Boolean(click ?? entries);
  return { id, label, type, checked, enabled, submenu: entries?.map(trayItem) };
}

const SETTINGS_LOOK = `({
  title: document.title,
  content: [innerWidth, innerHeight],
  focused: document.hasFocus(),
  visible: !document.hidden,
})`;

const BAR_LOOK = `({
  focused: document.hasFocus(),
  visible: !document.hidden,
  bounds: { x: screenX, y: screenY, w: outerWidth, h: outerHeight },
})`;
const HIDDEN = { focused: false, visible: false, bounds: null };

export function inspection(app: Inspected) {
  const {
    anywhere,
    badges,
    build,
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
  /** How the window is shown, once it is or is not; the desktop takes a moment for either. */
  const shown = async (visible: boolean) => {
    for (let tries = 0; tries < 20 && (await windows.shown()).visible !== visible; tries++) await pause(100);
    return { visible: (await windows.shown()).visible, gone: windows.app === null };
  };
  const pickInstead = (paths: string[] | null) => void (dialogs.instead = paths);
  return {
    status: () => link.status,
    terminalChannels: () => link.terminals.count,
    variant: () => ({ ...copy }),
    packaged: () => ({ ...build, replaced: [...handover.replaced] }),
    settings: () => ({ ...settings.value, themeSource: app.appearance() }),
    setSettings: (patch: unknown) => app.setSettings(patch),

    notifications: () => notifier.history.entries.map((entry) => ({ ...entry })),
    /** As the person would; a negative number counts from the newest. */
    clickNotification: (index: number) => notifier.click(index),
    badges: () => [...badges.entries],
    /** What file dialogs answer without being shown, of a chat as of the canvas; null shows them again. */
    setPickFiles: pickInstead,
    setAttachPick: pickInstead,
    pastedFolder: () => services.attachments.pastedFolder,
    externalOpens: () => [...services.guard.links.entries],
    pathOpens: () => [...services.guard.paths.entries],
    attachmentsOpened: () =>
      services.attachments.opened.entries.map(({ target, ...how }) => ({ path: target, ...how })),
    editorOpens: () => [...services.editors.openings.entries],
    ipcRefusals: () => [...guard.refusals.entries],
    clipboardText: () => clipboard.readText(),
    /** Of a PNG in base64: its header begins with them. */
    pngSize: (data: string) => {
      const header = Buffer.from(data.slice(0, 32), 'base64');
      return { width: header.readUInt32BE(16), height: header.readUInt32BE(20) };
    },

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
    updateAsks: () => ({ ...updates.asks }),

    portalStats: () => portals.stats,
    portalGuests: () => portals.stats.guests,
    /** Of a card, or of a profile. */
    portalCookies: (id: string, profile = false) => portals.cookies(id, profile),
    portalKey: (card: string, key: string, modifiers: string[] = []) => portals.press(card, keyStroke(key, modifiers)),
    anywhere: async () => {
      const { session, ...rest } = anywhere.state;
      const look = await windows.bar?.run(BAR_LOOK);
      return { ...rest, session: session && { ...session, ...(look ?? HIDDEN) } };
    },
    /** As when the program is started once more for the dictation. */
    anywhereShortcut: (outside = false) => anywhere.shortcut(outside),
    voiceStats: () => voice.stats(),
    /** Null brings the system's own answer back. */
    setMicrophone: (access: MicrophoneAccess | null) => {
      voice.microphone.pretended = access;
      return access ?? 'unknown';
    },

    key: (key: string, modifiers?: string[]) => press(windows.app, key, modifiers),
    settingsKey: (key: string, modifiers?: string[]) => press(windows.settings, key, modifiers),
    /** Whether a whiteboard with the keyboard gets the key, and not the window. */
    drawKeyGoesToPage: (name: string, modifiers: string[] = []) => {
      const { code, mods } = keyStroke(name, modifiers);
      const held = (mod: number): boolean => (mods & mod) !== 0;
      const flags = { altKey: held(1), ctrlKey: held(2), metaKey: held(4), shiftKey: held(8), repeat: false };
      const key = { type: 'keydown', code, ...flags };
      return windows.app !== null && (whiteboardKey(key) || !new Keymap(process.platform).match(key).consume);
    },
    /** The rows of the menu that is open: the page draws them all. */
    contextMenu: () => windows.app?.run('__kest.menu()'),
    pickContextMenu: (label: string) => windows.app?.run(`__kest.pickMenu(${JSON.stringify(label)})`),

    windowState: () => windows.shown(),
    frontmost: () => windows.state.frontmost,
    /** Null brings the window's own state back. */
    setFrontmost: (frontmost: boolean | null) => {
      windows.pretend(frontmost);
      return windows.state.frontmost;
    },
    trayMenu: () => {
      const entries = app.trayEntries().filter(({ id }) => id !== 'documentacao');
      return windows.trayHost ? entries.map(trayItem) : null;
    },
    trayClick: (id: string) => {
      const entries = app.trayEntries().flatMap((one) => [one, ...(one.entries ?? [])]);
      const click = entries.find((one) => one.id === id)?.click;
      click?.();
      return click !== undefined;
    },
    setTrayHost: (there: boolean) => {
      windows.trayHost = there;
      keepAwake.update();
    },
    showWindow: () => {
      windows.bringToFront();
      return shown(true);
    },
    closeWindow: () => {
      windows.app?.close();
      return shown(false);
    },
    settingsWindow: () => windows.settings?.run(SETTINGS_LOOK) ?? null,
    closeSettingsWindow: () => windows.settings?.destroy(),
    /** On the next turn, so that the tool still gets its answer. */
    quitApp: () => void setImmediate(() => void quit.request()),
  };
}
