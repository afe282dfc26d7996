// News about the app, as the engine tells of them. Whatever does not read is left out: an announcement is never worth an
// error.
import { fieldsOf, isRecord, ProtocolError, type Fields } from './validate.ts';

/**
 * A mark that does not apply is absent, never false.
 */
export interface Run {
  readonly text: string;
  readonly bold?: true;
  readonly italic?: true;
  readonly code?: true;
  readonly link?: string;
}

export type Block =
  | { readonly kind: 'paragraph'; readonly runs: readonly Run[] }
  | { readonly kind: 'list'; readonly items: readonly (readonly Run[])[] };

export interface Locale {
  readonly title: string;
  /** Of the button that leads on. */
  readonly ctaLabel: string;
  readonly blocks: readonly Block[];
}

export interface Announcement {
  readonly id: string;
  readonly publishedAt: string;
  readonly icon: string;
  /**
   * Kept as it came, even when it leads nowhere; `announcementAction` decides that when the button
   * is built.
   */
  readonly cta: { readonly action: string; readonly url: string | null } | null;
  readonly locales: { readonly pt: Locale; readonly en: Locale; readonly es: Locale };
}

export interface AnnouncementsState {
  /** Waits to be shown to this person. */
  readonly pending: Announcement | null;
  readonly latest: Announcement | null;
  readonly lastCheck: string | null;
}

/**
 * The only pages that an action `settings:<page>` can open. A name missing here gives no button.
 */
export const ANNOUNCEMENT_PAGES = ['general', 'agents', 'voice', 'alerts', 'energy', 'portals', 'updates'] as const;
export type AnnouncementPage = (typeof ANNOUNCEMENT_PAGES)[number];

export type AnnouncementAction =
  | { readonly kind: 'changelog' }
  | { readonly kind: 'url'; readonly url: string }
  | { readonly kind: 'settings'; readonly page: AnnouncementPage };

/**
 * The fallback may be null, which tells a missing text apart from an empty one.
 */
const textOr = <T>(value: unknown, fallback: T): string | T => (typeof value === 'string' ? value : fallback);
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? (value as unknown[]) : []);

/** An https address that says where it leads: no name, password or port, and nothing that could end a text around it. */
export function safeLink(value: unknown): string | null {
  if (typeof value !== 'string' || !/^https:\/\/[^/]/.test(value) || /[\s<>"'\\`]/.test(value)) return null;
  try {
    const { protocol, hostname, username, password, port } = new URL(value);
    return protocol === 'https:' && hostname && !username && !password && !port ? value : null;
  } catch {
    return null;
  }
}

/**
 * Returning an empty list from `flatMap` drops the run. A run whose link is refused stays as plain
 * text.
 */
function parseRuns(value: unknown): Run[] {
  return listOf(value).flatMap((item) => {
    const { text, bold, italic, code, link } = fieldsOf(item);
    if (typeof text !== 'string' || text === '') return [];
    const safe = safeLink(link);
    return {
      text,
      ...(bold === true && { bold }),
      ...(italic === true && { italic }),
      ...(code === true && { code }),
      ...(safe !== null && { link: safe }),
    };
  });
}

/**
 * Gives a list of one block or none, so that `flatMap` in `parseLocale` leaves out unknown kinds
 * and blocks with nothing to show.
 */
function parseBlock(value: unknown): Block[] {
  const { kind, runs, items } = fieldsOf(value);
  if (kind === 'paragraph') {
    const parsed = parseRuns(runs);
    return parsed.length > 0 ? [{ kind, runs: parsed }] : [];
  }
  if (kind !== 'list') return [];
  // Empty items go first, then the list itself if none is left: `[[], [b]]` keeps one item,
  // `[[{}]]` yields no block.
  const parsed = listOf(items)
    .map(parseRuns)
    .filter((item) => item.length > 0);
  return parsed.length > 0 ? [{ kind, items: parsed }] : [];
}

/**
 * null only for what is no object. An empty object gives a locale with empty texts, and then
 * `parseAnnouncement` does not fall back to Portuguese.
 */
function parseLocale(value: unknown): Locale | null {
  if (typeof value !== 'object' || value === null) return null;
  const { title, ctaLabel, blocks } = value as Fields;
  return { title: textOr(title, ''), ctaLabel: textOr(ctaLabel, ''), blocks: listOf(blocks).flatMap(parseBlock) };
}

/**
 * An id and a Portuguese locale are the two things an announcement cannot do without; everything
 * else has a default.
 */
export function parseAnnouncement(value: unknown): Announcement | null {
  const { id, publishedAt, icon, cta, locales } = fieldsOf(value);
  const { pt: portuguese, en, es } = fieldsOf(locales);
  const pt = parseLocale(portuguese);
  if (typeof id !== 'string' || id === '' || !pt) return null;
  const { action, url } = fieldsOf(cta);
  return {
    id,
    publishedAt: textOr(publishedAt, ''),
    icon: textOr(icon, 'sparkles'),
    cta: typeof action === 'string' ? { action, url: textOr(url, null) } : null,
    locales: { pt, en: parseLocale(en) ?? pt, es: parseLocale(es) ?? pt },
  };
}

/**
 * Unlike the parsers above, this one throws, since a state without its keys tells nothing. Both
 * keys must exist but may hold null, and an announcement in them that does not read becomes null
 * as well.
 */
export function parseAnnouncementsState(value: unknown): AnnouncementsState {
  if (typeof value !== 'object' || value === null) throw new ProtocolError('announcements: estado inválido');
  if (!isRecord(value) || !('pending' in value) || !('latest' in value)) {
    throw new ProtocolError('announcements: faltam pending e latest');
  }
  const { pending, latest, lastCheck } = value;
  return {
    pending: parseAnnouncement(pending),
    latest: parseAnnouncement(latest),
    lastCheck: textOr(lastCheck, null),
  };
}

export function announcementLocale({ locales }: Announcement, language: string): Locale {
  // `en_GB` and `en-US` both become `en`; `pt-BR` and any language without a locale end at
  // Portuguese.
  const code = language.split(/[-_]/)[0]!.toLowerCase();
  return code === 'en' || code === 'es' ? locales[code] : locales.pt;
}

export function announcementAction({ cta }: Announcement): AnnouncementAction | null {
  if (cta?.action === 'changelog') return { kind: 'changelog' };
  if (cta?.action === 'url') {
    // The link is checked here and not while parsing, so each caller gets either an address that
    // passed or null.
    const url = safeLink(cta.url);
    return url === null ? null : { kind: 'url', url };
  }
  // Without a `cta` the comparison is with undefined, so no page matches and the result is null.
  const page = ANNOUNCEMENT_PAGES.find((one) => cta?.action === `settings:${one}`);
  return page ? { kind: 'settings', page } : null;
}

export function announcementButton(
  announcement: Announcement,
  language: string,
): { action: AnnouncementAction; label: string } | null {
  const action = announcementAction(announcement);
  // A label of blanks alone counts as none, and without a label there is no button, however good
  // the action is.
  const label = announcementLocale(announcement, language).ctaLabel.trim();
  return action && label ? { action, label } : null;
}
