// What the window tells the page in its address.
import type { DrawLook, DrawText } from '../src/shared/drawings.ts';

const address = new URLSearchParams(location.search);

export const text = (name: DrawText): string => address.get(name) ?? '';

/** A hidden page that only carries out what agents ask. */
export const isWorker = address.get('mode') === 'worker';
export const startLook: DrawLook = address.get('look') === 'clean' ? 'clean' : 'sketch';
export const startTheme = address.get('theme') === 'light' ? 'light' : 'dark';

const LANGUAGES: Readonly<Record<string, string>> = { en: 'en', es: 'es-ES' };
export const language = LANGUAGES[address.get('lang') ?? ''] ?? 'pt-BR';
