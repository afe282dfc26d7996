/** Contents by format, under the system's own names. */
export type ClipboardFormats = Readonly<Record<string, string | Uint8Array>>;

const no = new Uint8Array(4);
/** With these beside it, Windows leaves what is copied out of its history and away from other devices. */
export const UNRECORDED: ClipboardFormats = {
  ExcludeClipboardContentFromMonitorProcessing: no,
  CanIncludeInClipboardHistory: no,
  CanUploadToCloudClipboard: no,
};

export interface SystemClipboard {
  readText(): Promise<string>;
  /** What was selected last with the mouse. */
  readSelectionText(): Promise<string>;
  /** Null when the clipboard does not offer the format. */
  read(format: string): Promise<Uint8Array | null>;
  /** One item with all formats; fails when the system refuses one of them. */
  write(formats: ClipboardFormats): Promise<void>;
  clear(): Promise<void>;
  /** This process ends: what was copied should stay. */
  handOver(): Promise<void>;
}
