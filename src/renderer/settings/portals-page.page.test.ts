/*
 * Drives the real page in a browser, with a variable in place of the stored limits. Each case
 * starts from the standard limits with some changed, picks a new value and checks whether the
 * sheet about the risk opens. Where it does, the case goes through twice, first cancelled and then
 * confirmed.
 */
import { userEvent } from '@vitest/browser/context';
import { beforeEach, expect, test } from 'vitest';
import { WA_STANDARD, type WhatsAppLimits } from '../../shared/settings.ts';
import { currentSheet } from '../ui/sheet.ts';
import { settingsParts } from './parts.ts';
import { portalsPage } from './portals-page.ts';

let stored: WhatsAppLimits;

/**
 * Serves as the host's refresh too, so a label read afterwards comes from the stored limits and
 * not from what the picker was left showing.
 */
const show = () => {
  const change = (limits: WhatsAppLimits) => Promise.resolve((stored = limits));
  document.body.replaceChildren(...portalsPage({ limits: () => stored, change, refresh: show }, settingsParts));
};
const label = (name: string) => document.querySelector(`[name=${name}]`)!.textContent;

async function choose(name: string, value: string): Promise<void> {
  await userEvent.click(document.querySelector(`[name=${name}]`)!);
  const entries = [...document.querySelectorAll('[role^=menuitem]')];
  await userEvent.click(entries.find((entry) => entry.textContent === value)!);
}

beforeEach(() => (stored = WA_STANDARD));

/**
 * A question needs both a looser value than before and one beyond the standard. Going from 10 s to
 * 5 s only reaches the standard, and from 2 s to 3 s is stricter than before, so neither asks.
 */
const changes: [before: Partial<WhatsAppLimits>, picker: string, value: string, asks: boolean][] = [
  [{}, 'whatsapp-interval', '3 s', true],
  [{ interval: 10 }, 'whatsapp-interval', '5 s', false],
  [{ interval: 2 }, 'whatsapp-interval', '3 s', false],
  [{}, 'whatsapp-per-hour', '90', true],
  [{}, 'whatsapp-per-day', '200', false],
  [{ perDay: 500 }, 'whatsapp-per-day', '750', true],
];

test.each(changes)('from %j, choosing %s %s: the person is asked first: %s', async (before, picker, value, asks) => {
  stored = { ...stored, ...before };
  show();
  const [was, shown] = [stored, label(picker)];
  await choose(picker, value);
  expect(currentSheet() !== undefined).toBe(asks);
  if (!asks) return expect(label(picker)).toBe(value);
  await userEvent.click(document.querySelector('[data-sheet=whatsapp-limits-risk] [name=cancel]')!);
  // After a refusal the picker must show the old value again, not just leave the limits alone.
  expect([stored, label(picker)]).toEqual([was, shown]);
  await choose(picker, value);
  await userEvent.click(document.querySelector('[data-sheet=whatsapp-limits-risk] [name=confirm]')!);
  await expect.poll(() => label(picker)).toBe(value);
});
