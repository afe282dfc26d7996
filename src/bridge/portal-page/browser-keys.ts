// What a page leaves of the keys of a browser. They would act on a window that nobody sees, so those about the page itself are told.
import { stepOf } from '../../shared/portal-bridge.ts';
import { isBrowserShortcut } from '../browser-habits.ts';
import { say } from './say.ts';

function take(key: KeyboardEvent): void {
  if (key.defaultPrevented || !isBrowserShortcut(key)) return;
  key.preventDefault();
  const to = stepOf(key);
  if (to && key.isTrusted && !key.repeat) say({ kind: 'go', to });
}

/** Behind all that the page itself has for the key, whenever that came. */
export function takeBrowserKeys(): void {
  addEventListener('keydown', () => addEventListener('keydown', take, { once: true }), true);
}
