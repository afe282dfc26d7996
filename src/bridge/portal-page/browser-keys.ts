// What a page leaves of the keys of a browser. They would act on a window that nobody sees, so those about the page itself are told.
import type { PortalStep } from '../../shared/portal-bridge.ts';
import { isBrowserShortcut } from '../browser-habits.ts';
import { say } from './say.ts';

const STEPS: Readonly<Record<string, PortalStep>> = {
  F5: 'reload',
  'Ctrl+F5': 'anew',
  'Ctrl+KeyR': 'reload',
  'Ctrl+Shift+KeyR': 'anew',
  'Alt+ArrowLeft': 'back',
  'Alt+ArrowRight': 'forward',
};

function take(key: KeyboardEvent): void {
  if (key.defaultPrevented || !isBrowserShortcut(key)) return;
  key.preventDefault();
  const { altKey, code, ctrlKey, shiftKey } = key;
  const held = (ctrlKey ? 'Ctrl+' : '') + (shiftKey ? 'Shift+' : '') + (altKey ? 'Alt+' : '');
  const to = STEPS[held + code];
  if (to && key.isTrusted && !key.repeat) say({ kind: 'go', to });
}

/** Behind all that the page itself has for the key, whenever that came. */
export function takeBrowserKeys(): void {
  addEventListener('keydown', () => addEventListener('keydown', take, { once: true }), true);
}
