// What a window remembers by itself. A storage that is full or cannot be used only forgets it.

const PREFIX = 'kest.';

export function remembered(key: string, prefix = PREFIX): string | null {
  try {
    return localStorage.getItem(prefix + key);
  } catch {
    return null;
  }
}

export function remember(key: string, value: string, prefix = PREFIX): void {
  try {
    localStorage.setItem(prefix + key, value);
  } catch {
    // the window works without it
  }
}

export function forget(key: string): void {
  try {
    localStorage.removeItem(PREFIX + key);
  } catch {
    // there is nothing to forget
  }
}
