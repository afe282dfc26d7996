/*
 * Builds the element of one row: icon, label with the found letters lit, badge, and at the end the
 * trailing text and the keys. It keeps no state, so a change is shown by building the row anew.
 */
import { graphemes } from '../../shared/graphemes.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import { PROGRAMS } from './programs.ts';
import { type PaletteBadge, type PaletteRow, rowText } from './sections.ts';

/** The title, the quieter detail, and in both what was searched for. Neighbours that look alike share one element. */
function label(row: PaletteRow): HTMLElement {
  const el = h('span', 'grow cut');
  // These positions count graphemes of rowText, so the title is measured in graphemes too. For
  // “Web › ~” with 0 and 1 lit, the parts are “We” as mark, “b” as title and “ › ~” as detail.
  const found = new Set(row.lit);
  const titleLength = graphemes(row.title).length;
  let last = '';
  for (const [index, text] of graphemes(rowText(row)).entries()) {
    const look = found.has(index) ? 'mark' : index < titleLength ? 'title' : 'detail';
    // The empty start value differs from every look, so the first grapheme opens the element that
    // the append below needs.
    if (look !== last) el.append(look === 'mark' ? h('mark') : h('span', look));
    last = look;
    el.lastElementChild!.append(text);
  }
  return el;
}

export const badgeText = (kind: PaletteBadge): string =>
  ({
    online: t('online'),
    connecting: t('conectando'),
    offline: t('sem conexão'),
    working: t('trabalhando'),
    asking: t('esperando você'),
    done: t('terminou'),
  })[kind];

/** Who waits for the person stands out; the rest is a dot and a word. */
function badge(kind: PaletteBadge): HTMLElement {
  const text = badgeText(kind);
  if (kind === 'asking' || kind === 'done') return h('span', `palette-alert ${kind}`, text);
  // Only these four kinds get past the return above.
  const look = { online: 'running', connecting: 'waiting', offline: '', working: '' }[kind];
  const el = h('span', `presence ${look}`);
  el.append(h('i', kind === 'working' ? 'spinner' : 'dot'), text);
  return el;
}

export function paletteRow(row: PaletteRow): HTMLElement {
  const el = h('div', 'palette-row');
  el.id = el.dataset.test = `palette-row:${row.id}`;
  el.role = 'option';
  el.append(drawn('ico', icon(row.icon, 17.5, { stroke: 1.6 })), label(row));
  if (row.badge) el.append(badge(row.badge));
  const end = h('span', 'palette-end');
  if (row.trailing) end.append(h('span', 'trailing cut', row.trailing));
  // The keys pick a program for a new terminal; a running one is only gone to.
  if (row.to.kind !== 'running') {
    const keys = h('span', 'keys');
    keys.append(...PROGRAMS.map((program) => h('kbd', '', program.keys)));
    end.append(keys);
  }
  el.append(end);
  return el;
}
