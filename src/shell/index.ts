// The desktop shell: everything that the main process knows of windows, pages and the desktop around them. Another
// shell can take this one's place by giving the same names.
export type { GuestDownload } from './guests/guest-page.ts';

export { type ClipboardFormats, type SystemClipboard, UNRECORDED } from './clipboard-formats.ts';

export { endBegun } from './ahead.ts';
export { beginWindow, NoBrowser } from './browser.ts';
export type { Desktop } from './desktop.ts';
export { GuestBrowser, type GuestBrowserOptions } from './guests/guest-browser.ts';
export type { Cookie } from './guests/cookies.ts';
export { GuestProfile, type ProfileWindow, type SitePermission } from './guests/guest-profile.ts';
export type { GuestDialog, GuestPage, GuestPageHost } from './guests/guest-page.ts';
export type { GuestScreen } from './guests/laid-windows.ts';
export { tellPage, type GuestContext } from './guests/page-contexts.ts';
export type { GuestPicture } from './guests/screencast.ts';
export { preparePerson } from './browser.ts';
export { claimInstance, type Successor } from './instance.ts';
export { openDesktop } from './open-desktop.ts';
export type { SystemNotice } from './notifications.ts';
export type { Caret, FrontApp, OtherApps, PasteResult } from './other-apps/other-apps.ts';
export { bindingLabel, GnomeShortcut, isGnome } from './gnome-shortcut.ts';
export { KeysRefused, type PortalKeyboard } from './portal-keyboard.ts';
export type { PageRequest, PageResponse } from './page-requests.ts';
export type { PagePort } from './ports.ts';
export { Shell } from './shell.ts';
export type { Tray, TrayContent, TrayLook } from './tray.ts';
export type { TrayEntry } from './tray-menu.ts';
export type { Sender, ShellWindow, WindowHost } from './window.ts';
