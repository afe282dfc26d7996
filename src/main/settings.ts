// The settings file, which only this process reads and writes. Readers ask `value` each time and never keep it.
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Environment } from '../shared/engine-place.ts';
import { APPEARANCES, merge, sanitize, type Appearance, type Settings } from '../shared/settings.ts';
import { fieldsOf, isRecord, type Fields } from '../shared/validate.ts';
import type { Log } from './desktop.ts';

/** What a newer version has written and this one does not know. It stays in the file for whoever goes back and forth. */
function unknownIn(written: Fields, known: Fields): Fields {
  const fields = Object.entries(written).flatMap(([name, value]): [string, unknown][] => {
    if (!Object.hasOwn(known, name)) return [[name, value]];
    return isRecord(value) && isRecord(known[name]) ? [[name, unknownIn(value, known[name])]] : [];
  });
  return Object.fromEntries(fields);
}

function joined(known: Fields, unknown: Fields): Fields {
  const fields = Object.entries(known).map(([name, value]) => {
    return [name, isRecord(value) ? joined(value, fieldsOf(unknown[name])) : value];
  });
  return { ...known, ...unknown, ...Object.fromEntries(fields) }; // the known ones first, in their order
}

/** A full disk may have room again. */
const AGAIN_MS = 10_000;

export class SettingsStore {
  value: Settings;
  private readonly file: string;
  private readonly log: Log;
  private unknown: Fields = {};
  /** The file on disk could not be read: one typo must not cost the rest of it when the next change is written. */
  private broken = false;
  private again: NodeJS.Timeout | undefined;

  constructor(file: string, log: Log) {
    this.file = file;
    this.log = log;
    this.value = this.load();
  }

  update(patch: unknown): Settings {
    this.value = merge(this.value, patch);
    this.keep((error) => this.log('[ajustes] não deu para gravar:', error));
    return this.value;
  }

  /** What cannot be written holds for this run, and is written as soon as it can be. */
  private keep(failed?: (error: unknown) => void): void {
    clearTimeout(this.again);
    try {
      this.write();
    } catch (error) {
      failed?.(error);
      this.again = setTimeout(() => this.keep(), AGAIN_MS).unref();
    }
  }

  private load(): Settings {
    if (!existsSync(this.file)) return sanitize({});
    try {
      const written: unknown = JSON.parse(readFileSync(this.file, 'utf8'));
      const settings = sanitize(written);
      this.unknown = unknownIn(fieldsOf(written), { ...settings });
      return settings;
    } catch (error) {
      this.broken = true;
      this.log('[ajustes] arquivo ilegível, usando o padrão:', error);
      return sanitize({});
    }
  }

  private write(): void {
    mkdirSync(dirname(this.file), { recursive: true });
    if (this.broken && existsSync(this.file)) renameSync(this.file, `${this.file}.bad`);
    this.broken = false;
    writeFileSync(`${this.file}.tmp`, `${JSON.stringify(joined({ ...this.value }, this.unknown), null, 2)}\n`);
    renameSync(`${this.file}.tmp`, this.file);
  }
}

/** What the environment says comes first, so that a test or a single start can differ from the settings. */
export function appearanceInForce(settings: Settings, env: Environment): Appearance {
  return APPEARANCES.find((appearance) => appearance === env.KEST_APPEARANCE) ?? settings.appearance;
}

export function languageInForce(settings: Settings, env: Environment, locale: string): 'pt-BR' | 'en' | 'es' {
  const chosen = settings.language === 'system' ? '' : settings.language;
  const language = (env.KEST_LANG || chosen || locale || 'pt-BR').toLowerCase();
  if (language.startsWith('pt')) return 'pt-BR';
  return language.startsWith('es') ? 'es' : 'en';
}
