/*
 * Tests for when announcements appear and when they count as seen, run on fake time. The fake host
 * answers every request with the current `pending` and a fixed latest announcement, and writes
 * down what was asked and opened. Each test starts with a connected controller that has 'a'
 * pending, so moving the clock is what makes it show.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setFeatures } from '../base/features.ts';
import { currentSheet } from '../ui/sheet.ts';
import { AnnouncementsController } from './controller.ts';

const runs = [{ text: 'Leia ' }, { text: 'mais', link: 'https://a.com/b' }];
const news = (id: string) => ({
  id,
  cta: { action: 'settings:energy' },
  locales: { pt: { title: `Oi ${id}`, ctaLabel: 'Ver', blocks: [{ kind: 'paragraph', runs }] } },
});

let pending: object | null;
let asked: string[];
let opened: string[];
let covered: boolean;
let controller: AnnouncementsController;

beforeEach(async () => {
  // Must come before the controller connects, or its interval would run on real time.
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="app"><div id="viewport" tabindex="-1"></div><input id="other"></div>';
  [pending, asked, opened, covered] = [news('a'), [], [], false];
  setFeatures(['announcements']);
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  controller = new AnnouncementsController({
    request: (method, params) => {
      asked.push(method);
      // Once 'a' is reported as seen the host has nothing pending, which is what keeps it from
      // showing again.
      if (method === 'announcements.seen' && (params as { id: string }).id === 'a') pending = null;
      return Promise.resolve({ ok: { pending, latest: news('a') } });
    },
    covered: () => covered,
    openSettings: (page) => opened.push(page),
    openExternal: (address) => opened.push(address),
    changed: () => {},
  });
  controller.enabled = true;
  await controller.connected();
});

afterEach(() => {
  currentSheet()?.close();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The async form also lets promises settle, which is needed because the controller awaits a reply
 * before it shows anything.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test('it waits for a calm moment, shows once, and leads on', async () => {
  covered = true;
  await pass(3000);
  covered = false;
  // Nothing covers the window now, but the focus is in an input, which counts as writing.
  document.getElementById('other')!.focus();
  await pass(3000);
  expect(currentSheet()).toBeUndefined();
  document.getElementById('viewport')!.focus();
  await pass(1000);
  const sheet = currentSheet()!;
  expect(sheet.titleEl.textContent).toBe('Oi a');
  sheet.el.querySelector('a')!.click();
  sheet.el.querySelector<HTMLButtonElement>('[name=announcement-action]')!.click();
  await pass(5000);
  expect(opened).toEqual(['https://a.com/b', 'energy']);
  expect(asked.at(-1)).toBe('announcements.seen');
  expect(currentSheet()).toBeUndefined();
});

test('one that is withdrawn while it shows goes, and counts as seen; at the person’s wish nothing does', async () => {
  await pass(1000);
  expect(currentSheet()).toBeDefined();
  // The pending announcement no longer matches the one on show, so its sheet closes, and closing
  // reports it as seen.
  controller.changed({ pending: null, latest: null });
  expect(currentSheet()).toBeUndefined();
  // Moves no time but lets the reply to announcements.seen arrive. It brings `latest` back, which
  // the message above had set to null and showLatest needs.
  await pass(0);
  expect(asked.at(-1)).toBe('announcements.seen');
  asked = [];
  controller.showLatest();
  currentSheet()!.close();
  await pass(5000);
  // Closing a sheet opened at the person's wish reports nothing, and with nothing pending no tick
  // asks either.
  expect(asked).toEqual([]);
});
