// A browser without a window has nowhere to ask the person. The card asks first, and then the browser knows the answer.
import type { PortalPermission } from '../../shared/portal-bridge.ts';
import { say } from './say.ts';

/**
 * Questions still open, each with the function that lets the waiting call go on.
 */
const waiting = new Map<number, () => void>();
let last = 0;

/**
 * Carries no yes or no: it only ends the wait, and the browser's own call that follows grants or
 * refuses.
 */
export function answered(id: number): void {
  waiting.get(id)?.();
  waiting.delete(id);
}

function ask(permission: PortalPermission): Promise<void> {
  const id = ++last;
  return new Promise((resolve) => {
    // Stored before the question is told, so that the answer finds it however soon it comes.
    waiting.set(id, resolve);
    say({ kind: 'ask', id, permission });
  });
}

export const askForNotices = (): Promise<void> => ask('notifications');

export function askFirst(): void {
  const media = globalThis.MediaDevices?.prototype;
  if (media) {
    const { getUserMedia } = media;
    media.getUserMedia = async function (wanted) {
      // One question after the other; the devices are requested only when those needed have been
      // answered.
      if (wanted?.audio) await ask('microphone');
      if (wanted?.video) await ask('camera');
      return getUserMedia.call(this, wanted);
    };
  }
  const clipboard = globalThis.Clipboard?.prototype;
  if (clipboard) {
    const { readText, read } = clipboard;
    clipboard.readText = async function () {
      await ask('clipboard');
      return readText.call(this);
    };
    clipboard.read = async function (...options) {
      await ask('clipboard');
      return read.apply(this, options);
    };
  }
  const places = globalThis.Geolocation?.prototype;
  if (!places) return;
  const { getCurrentPosition, watchPosition, clearWatch } = places;
  places.getCurrentPosition = function (...request) {
    void ask('geolocation').then(() => getCurrentPosition.apply(this, request));
  };
  // watchPosition must return an id at once, but the browser's own exists only after the answer.
  // The page gets a number from here, mapped to null until then.
  const watches = new Map<number, number | null>();
  let watch = 0;
  places.watchPosition = function (...request) {
    const id = ++watch;
    watches.set(id, null);
    void ask('geolocation').then(() => {
      // If the page has cleared the watch while the question was open, its entry is gone and no
      // watch starts.
      if (watches.has(id)) watches.set(id, watchPosition.apply(this, request));
    });
    return id;
  };
  places.clearWatch = function (id) {
    // Null or undefined means that no browser watch has begun, so removing the entry is enough.
    const own = watches.get(id);
    watches.delete(id);
    if (own != null) clearWatch.call(this, own);
  };
}
