// What crosses between the app window's page and the main process: plain records, and the functions of `kestNative`
// that carry them. The bridge script installs that object before the page's own script runs.
import type { EngineFault } from './engine-fault.ts';
import type { KeepAwakeStatus, LidTest } from './keep-awake.ts';
import type { KeyAction } from './keymap.ts';
import type { PortalNative } from './portal-bridge.ts';
import type { EngineReply, TerminalExit } from './protocol.ts';
import type { Said } from './said.ts';
import type { Settings } from './settings.ts';
import type { Variant } from './variants.ts';
import type { AllowAnswer, AnywhereEvent, LinuxAnywhere } from './voice/anywhere.ts';
import type { CloseReason, LiveEvent, LiveOptions } from './voice/live.ts';
import type { GeminiError, PolishRequest, PolishResult, TextModel } from './voice/polish.ts';
import type { ThinkingLevel } from './voice/settings.ts';

export type Unsubscribe = () => void;

export type EngineStatus =
  | { state: 'connecting'; socket: string }
  | { state: 'starting'; socket: string; bin: string }
  | { state: 'ready'; socket: string; engine: string; platform: string; dataDir: string; features: string[] }
  | { state: 'missing'; socket: string; reason: string; bin: string | null; fault: EngineFault | null }
  | { state: 'incompatible'; socket: string; reason: string; said?: Said }
  | { state: 'lost'; socket: string; reason: string };

export interface EngineEvent {
  name: string;
  payload: unknown;
}

/** A page's request for a terminal. The port that carries its bytes comes as the window message `TerminalPortOffer`. */
export interface AttachRequest {
  /** Chosen by the page and given back with the port. */
  key: string;
  /** Empty for a setup run, as is `node`. */
  workspace: string;
  node: string;
  cols: number;
  rows: number;
  /** The card attaches again after a loss or at the person's request. */
  retry?: boolean;
  /** Stands between the last lines of a session that has ended and those of the new one. */
  divider?: string;
  /** What the card still shows of a lost session. When that has gone with its machine, the new one begins with it. */
  shown?: string;
  run?: { purpose: 'install' | 'signIn'; tool?: string; agent?: string };
}

export interface TerminalPortOffer {
  kestTerminalPort: { key: string; channel: number };
}

/** What a terminal's port carries to the page, besides the output itself (a byte array). */
export type TerminalNotice = ({ t: 'exit' } & Omit<TerminalExit, 'channel'>) | { t: 'lost' };

/** What the page posts on a terminal's port, besides input (a byte array). */
export type TerminalCommand =
  { t: 'pause' } | { t: 'resume' } | { t: 'resize'; cols: number; rows: number } | { t: 'detach' };

export interface AppInfo {
  version: string;
  /** `win32`, `linux` or `darwin`. */
  platform: string;
  /** This copy is not packaged. */
  dev: boolean;
  variant: Variant;
  product: string;
}

export interface WindowState {
  /** The app window is visible, not minimised, and has the focus. */
  frontmost: boolean;
}

export interface Badge {
  count: number;
  /** A data address of the overlay icon (Windows). */
  image?: string;
  /** The overlay's accessible description (Windows). */
  label?: string;
}

export interface GoTo {
  node: string;
  workspace: string;
}

export interface SettingsChange {
  settings: Settings;
  /** In force, after the environment's overrides; so is `language`. */
  appearance: 'dark' | 'light' | 'system';
  language: string;
}

export interface SettingsInfo extends SettingsChange {
  userData: string;
  version: string;
  product: string;
}

/** The person must confirm before this path is opened: ask, and call again with the confirmation. */
export interface OpenConfirm {
  confirm: 'program' | 'network';
  path: string;
}
export type OpenAnswer = boolean | OpenConfirm;

export interface RevealAnswer {
  ok: boolean;
  /** The shown name of a file that is gone, and the folder it was in. */
  missing?: string;
  folder?: string;
}

export interface ClipboardFile {
  path: string;
  isFolder: boolean;
}

export interface FileData {
  name: string;
  /** In base64. */
  data: string;
}

/** What a paste into a terminal or a chat finds. */
export type ClipboardPayload =
  | { kind: 'files'; paths: string[]; dirs: string[]; files?: (FileData & { path: string })[] }
  | { kind: 'tooBig'; bytes: number }
  | { kind: 'image'; file: FileData }
  | { kind: 'text'; text: string };

export interface FileCardRef {
  workspace: string;
  node: string;
}

export interface CopiedFiles {
  paths: string[];
  /** Shown names of files that are no longer on this machine. */
  missing: string[];
}

/** `data` is in base64. */
export interface ChatImage {
  mediaType: string;
  data: string;
}

export type PickedFile =
  | ({ kind: 'image'; path: string; name: string } & ChatImage)
  | { kind: 'file'; path: string; name: string; size: number; data?: string };

export interface PickedFiles {
  files: PickedFile[];
  /** The total that was over the limit; `files` is empty then. */
  tooBig?: number;
}

export interface PickOptions {
  title?: string;
  /** The label of the dialog's button. */
  button?: string;
}

export interface CodeEditor {
  id: 'vscode' | 'cursor';
  name: string;
  /** A data address. */
  icon?: string;
}
export type EditorPlace = { folder: string } | { host: string; path: string };
export interface EditorAnswer {
  ok: boolean;
  error?: string;
}

export type SecretKind = 'password' | 'privateKey' | 'passphrase';

/** `needsConfirm`: this system has no prompt of its own, so the window asks and calls again with the confirmation. */
export type SecretAnswer =
  | { value: string }
  | { copied: true }
  | { missing: true }
  | { cancelled: true }
  | { needsConfirm: true }
  | { error: string };

/** `nokey`: no key of the speech service is saved. */
export type VoiceOpened = { id: number } | { error: 'nokey' };
export type PolishAnswer = { ok: PolishResult } | { error: GeminiError };
export type KeyCheck = { ok: true } | { error: GeminiError | { kind: 'nokey' } };
export type MicrophoneAccess = 'denied' | 'granted' | 'unknown';

/** What the page's own editing does with whatever has its keyboard. */
export type EditCommand = 'copy' | 'cut' | 'paste' | 'selectAll';

export interface KestNative extends PortalNative {
  status(): Promise<EngineStatus>;
  request(method: string, params?: unknown): Promise<EngineReply>;
  attach(request: AttachRequest): Promise<EngineReply<{ channel: number }>>;
  info(): Promise<AppInfo>;

  readClipboard(): Promise<string>;
  readSelectionClipboard(): Promise<string>;
  writeFilesClipboard(paths: string[]): Promise<string[]>;
  clipboardFiles(): Promise<ClipboardFile[]>;
  /** An address that shows a local file, or an empty text. */
  lookURL(path: string): Promise<string>;
  clipboardPayload(withData?: boolean | 'images', textFirst?: boolean): Promise<ClipboardPayload>;
  /** The local path of a picked, dropped or pasted file; an empty text when it has none. */
  pathForFile(file: File): Promise<string>;
  /** `selected`: a middle click pastes it too. */
  writeClipboard(text: string, selected?: boolean): void;
  writeNodesClipboard(clip: string, files: FileCardRef[]): Promise<CopiedFiles>;
  readNodesClipboard(): Promise<string | null>;

  editors(): Promise<CodeEditor[]>;
  openInEditor(id: string, place: EditorPlace): Promise<EditorAnswer>;

  revealServerSecret(id: string, kind: SecretKind, name: string, confirmed?: boolean): Promise<SecretAnswer>;
  copyServerSecret(id: string, kind: SecretKind, name: string, confirmed?: boolean): Promise<SecretAnswer>;
  onSecretsHide(listener: () => void): Unsubscribe;
  setAgentAccountKey(id: string, key: string): Promise<EngineReply>;

  windowState(): Promise<WindowState>;
  setBadge(badge: Badge): void;
  onStatus(listener: (status: EngineStatus) => void): Unsubscribe;
  onEvent(listener: (event: EngineEvent) => void): Unsubscribe;
  onAction(listener: (action: KeyAction) => void): Unsubscribe;
  onWindow(listener: (state: WindowState) => void): Unsubscribe;
  onGoto(listener: (place: GoTo) => void): Unsubscribe;

  settings(): Promise<SettingsInfo>;
  /** `patch` holds only what changes, down to the fields of a section. */
  setSettings(patch: unknown): Promise<Settings>;
  onSettings(listener: (change: SettingsChange) => void): Unsubscribe;
  reload(): Promise<void>;

  openExternal(url: string): Promise<boolean>;
  openPath(path: string, confirmed?: boolean): Promise<OpenAnswer>;
  showInFolder(path: string, confirmed?: boolean): Promise<OpenAnswer>;
  pickFiles(options?: PickOptions & { withData?: boolean }): Promise<PickedFiles>;
  fitChatImage(image: ChatImage): Promise<ChatImage | null>;
  pickKeyFile(button?: string): Promise<string | null>;

  focusSettings(): Promise<boolean>;
  windowAction(target: 'app' | 'settings', action: 'close' | 'minimize' | 'zoom'): void;
  setTabsMode(on: boolean): void;
  /** The page's own copy or paste on what has the focus. */
  editInPage(command: EditCommand): Promise<void>;
  /** A real click at that point of the window, also where it shows a framed page. */
  portalClick(x: number, y: number): Promise<void>;

  openAttachment(workspace: string, node: string, confirmed?: boolean): Promise<OpenAnswer>;
  revealAttachment(workspace: string, node: string): Promise<RevealAnswer>;
  pickAttachments(options?: PickOptions): Promise<string[]>;
  savePasted(name: string, data: string): Promise<string | null>;
  canvasClipboard(): Promise<{ paths: string[] }>;

  awakeStatus(): Promise<KeepAwakeStatus>;
  onAwake(listener: (status: KeepAwakeStatus) => void): Unsubscribe;
  /** Null where there is nothing to test. */
  testAwake(): Promise<LidTest | null>;

  beep(): void;
  onCloseNotice(listener: () => void): Unsubscribe;
  closeNoticeAnswer(answer: 'quit' | 'hide'): void;
  /** Another build was started and waits to take this one's place; false: it waits no longer. */
  onNewBuild(listener: (waits: boolean) => void): Unsubscribe;
  newBuildAnswer(agreed: boolean): void;

  /** Live transcriptions go by the number that opening one gives. Only the page that opened one hears of it. */
  voiceOpen(options: LiveOptions): Promise<VoiceOpened>;
  voiceAudio(id: number, pcm: Uint8Array): void;
  /** False for a session that is not open. */
  voiceFinish(id: number, expectFinal: boolean): Promise<boolean>;
  voiceClose(id: number): void;
  onVoiceEvent(listener: (message: { id: number; event: LiveEvent }) => void): Unsubscribe;
  onVoiceClosed(listener: (message: { id: number; reason: CloseReason }) => void): Unsubscribe;
  voicePolish(request: PolishRequest, models: readonly string[], thinking: ThinkingLevel): Promise<PolishAnswer>;
  /** Tests the saved key. */
  voiceCheck(): Promise<KeyCheck>;
  voiceModels(): Promise<TextModel[]>;
  /** Ask right before the page opens the microphone: the browser lets it only after this answer. */
  voiceMic(): Promise<MicrophoneAccess>;
  /** Opens the system's own settings about it, where there are any. */
  voiceMicSettings(): Promise<boolean>;

  /** Dictation into another program. Each answer tells whether the text went in; the person is told when it did not. */
  onAnywhere(listener: (event: AnywhereEvent) => void): Unsubscribe;
  anywherePhrase(text: string): Promise<boolean>;
  /** In the place of what is selected there. */
  anywhereReplace(text: string): Promise<boolean>;
  /** The whole text of a bar, which ends it. */
  anywhereDeliver(text: string): Promise<boolean>;
  /** Ends it, and presses the Return that was held back. */
  anywhereReturn(): Promise<void>;
  /** What shows while the voice writes there, on systems where no window of the browser can. */
  anywherePicture(image: string): void;
  anywhereClose(): void;
  /** Ends it, and shows the app window. */
  anywhereFront(): void;
  /** Null where other programs cannot be reached; `tap`: a tap of the right Alt key is enough. */
  anywhereLinux(): Promise<LinuxAnywhere | 'tap' | null>;
  /** The desktop asks the person whether this program may press keys in others. */
  anywhereAllow(): Promise<AllowAnswer>;
}
