import { graphemes } from '../../shared/fuzzy.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import { PROGRAMS } from './programs.ts';
import { type PaletteRow, type Presence, rowText } from './sections.ts';

/** The title, the quieter detail, and in both what was searched for. Neighbours that look alike share one element. */
function label(row: PaletteRow): HTMLElement {
  const el = h('span', 'grow cut');
  const found = new Set(row.lit);
  const titleLength = graphemes(row.title).length;
  let last = '';
  for (const [index, text] of graphemes(rowText(row)).entries()) {
    const look = found.has(index) ? 'mark' : index < titleLength ? 'title' : 'detail';
    if (look !== last) el.append(look === 'mark' ? h('mark') : h('span', look));
    last = look;
    el.lastElementChild!.append(text);
  }
  return el;
}

function presence(state: Presence): HTMLElement {
  const text = { online: t('online'), connecting: t('conectando'), offline: t('sem conexão') }[state];
  const look = { online: 'running', connecting: 'waiting', offline: '' }[state];
  const el = h('span', `presence ${look}`);
  el.append(h('i', 'dot'), text);
  return el;
}

export function paletteRow(row: PaletteRow): HTMLElement {
  const el = h('div', 'palette-row');
  el.id = el.dataset.test = `palette-row:${row.id}`;
  el.role = 'option';
  el.append(drawn('ico', icon(row.icon, 17.5, { stroke: 1.6 })), label(row));
  if (row.presence) el.append(presence(row.presence));
  if (row.place) el.append(h('span', 'place cut', row.place));
  if (row.to.kind === 'server') el.append(...PROGRAMS.map(({ keys }) => h('kbd', '', keys)));
  return el;
}
