import { Desktop, type DesktopOptions } from './desktop.ts';
import { WindowsDesktop } from './windows/desktop.ts';

/** The desktop of the system that this program runs on. */
export const openDesktop = (options: DesktopOptions): Desktop =>
  process.platform === 'win32' ? new WindowsDesktop(options) : new Desktop(options);
