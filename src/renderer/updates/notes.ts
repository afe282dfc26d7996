// The release notes as the feed brings them: a small HTML text with a section for each language. It is taken apart, never shown
// as it is.
import { currentLanguage } from '../base/i18n.ts';

interface Section {
  heading: string;
  items: string[];
}

const ENTITIES: readonly (readonly [string, string])[] = [
  ['&quot;', '"'],
  ['&#39;', "'"],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&nbsp;', ' '],
  ['&amp;', '&'], // last, so that an escaped entity is read once
];

const before = (text: string, end: string): string => text.split(end, 1)[0]!;

function plain(html: string): string {
  const text = ENTITIES.reduce((rest, [entity, sign]) => rest.replaceAll(entity, sign), html.replace(/<[^>]*>/g, ''));
  return text.replace(/\s+/g, ' ').trim();
}

export function parseReleaseNote(html: string): Section[] {
  const sections = html.split('<h2>').slice(1);
  return sections
    .map((section) => ({
      heading: plain(before(section, '</h2>')),
      items: section
        .split('<li>')
        .slice(1)
        .map((item) => plain(before(item, '</li>')))
        .filter((item) => item !== ''),
    }))
    .filter(({ items }) => items.length > 0);
}

export function noteItems(html: string, language: string): string[] {
  const sections = parseReleaseNote(html);
  const wanted = language.startsWith('en') ? 'English' : language.startsWith('es') ? 'Español' : null;
  return (sections.find(({ heading }) => heading === wanted) ?? sections[0])?.items ?? [];
}

/** In the window's language. */
export const releaseItems = (notes: string | undefined): string[] => (notes ? noteItems(notes, currentLanguage()) : []);
