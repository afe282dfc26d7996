// Reads what agents tell. Their versions differ, so nothing here refuses a value: one of another kind counts as absent.
import { isRecord, type Fields } from '../../shared/validate.ts';

export const text = (value: unknown): string => (typeof value === 'string' ? value : '');

/** Not an empty one. */
export const someText = (value: unknown): string | undefined => text(value) || undefined;

export const someNumber = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

const list = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

export const records = (value: unknown): Fields[] => list(value).filter(isRecord);
export const texts = (value: unknown): string[] => list(value).filter((item) => typeof item === 'string');

/** Only the fields that are there. */
export function given<T extends object>(record: { [K in keyof T]: T[K] | undefined }): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T;
}
