/*
 * Feeds malformed and borderline announcements to the parsers and checks what is left of them.
 * Single parts are dropped quietly, a state without its two keys throws, and a button appears only
 * with both an action that is allowed and a label.
 */
import { expect, test } from 'vitest';
import {
  announcementButton,
  announcementLocale,
  parseAnnouncement,
  parseAnnouncementsState,
  safeLink,
} from './announcements.ts';

const pt = { title: 'Oi', ctaLabel: ' Ver ', blocks: [] };
/**
 * `more` comes last, so a case that gives `locales` replaces them whole.
 */
const news = (more: object) => parseAnnouncement({ id: 'a', locales: { pt }, ...more });

test('only what reads is left of an announcement', () => {
  const blocks = [
    { kind: 'paragraph', runs: [{ text: 'a', bold: 'true', link: 'http://a.com' }, { text: '' }] },
    { kind: 'list', items: [[], [{ text: 'b', code: true }]] },
    { kind: 'list', items: [[{}]] },
    { kind: 'picture' },
    7,
  ];
  // The title 1 becomes empty, the http link and the bold that is a string fall away, and `en` and
  // `es` take over the Portuguese text.
  expect(news({ locales: { pt: { title: 1, blocks }, en: 'no' } })).toEqual({
    ...{ id: 'a', publishedAt: '', icon: 'sparkles', cta: null },
    locales: Object.fromEntries(
      ['pt', 'en', 'es'].map((language) => [
        language,
        {
          ...{ title: '', ctaLabel: '' },
          blocks: [
            { kind: 'paragraph', runs: [{ text: 'a' }] },
            { kind: 'list', items: [[{ text: 'b', code: true }]] },
          ],
        },
      ]),
    ),
  });
  expect(news({ id: '' })).toBeNull();
  // English alone is not enough, because Portuguese is what the other languages fall back to.
  expect(news({ locales: { en: pt } })).toBeNull();
});

test('a state must tell what is pending and what came last', () => {
  expect(parseAnnouncementsState({ pending: null, latest: 7 })).toEqual({
    pending: null,
    latest: null,
    lastCheck: null,
  });
  expect(() => parseAnnouncementsState(null)).toThrow('estado inválido');
  for (const part of [{ pending: null }, []]) expect(() => parseAnnouncementsState(part)).toThrow('faltam pending');
});

/**
 * Port 443 passes because `URL` reports the default port of https as empty; capital letters fail
 * the pattern on the raw text.
 */
const links: [address: unknown, isSafe: boolean][] = [
  ['https://a.com/b?c#d', true],
  ['https://a.com:443/', true],
  ['HTTPS://a.com', false],
  ['http://a.com', false],
  ['https:///a.com', false],
  ['https://ana@a.com', false],
  ['https://a.com:8080', false],
  ['https://a.com/ b', false],
  ['https://a.com/"', false],
];

test.each(links)('the link %s is safe: %s', (address, isSafe) => {
  expect(safeLink(address)).toBe(isSafe ? address : null);
});

test('a button leads only where it may', () => {
  const button = (action: string, url?: string) => announcementButton(news({ cta: { action, url } })!, 'pt-BR');
  expect(button('settings:energy')).toEqual({ label: 'Ver', action: { kind: 'settings', page: 'energy' } });
  expect(button('url', 'https://a.com')).toMatchObject({ action: { kind: 'url', url: 'https://a.com' } });
  for (const [action, url] of [['settings:secrets'], ['url', 'http://a.com'], ['run']] as const) {
    expect(button(action, url)).toBeNull();
  }
  const en = { ...pt, title: 'Hi' };
  // The region is cut off at a hyphen or an underscore; French has no text of its own and gets
  // Portuguese.
  expect(announcementLocale(news({ locales: { pt, en } })!, 'en_GB').title).toBe('Hi');
  expect(announcementLocale(news({ locales: { pt, en } })!, 'fr').title).toBe('Oi');
});
