// The kinds of cards, one row for each: what the window shows of a card around its content. The content is the class in the
// kind's own room; how large a card is read stands in `geometry/card-reading.ts`.
import { t } from '../base/i18n.ts';
import { boardIcon, icon } from '../ui/icons.ts';
import { DRAW_TAB_ICON, PENCIL_AND_SCRIBBLE, svg2 } from '../ui/icons/draw-icons.ts';
import { drawing } from '../ui/icons/drawing.ts';

export interface CardTraits {
  readonly name: () => string;
  readonly glyph: string;
  /** On its tab, when that is not the glyph. */
  readonly tabIcon?: string;
  /** Its place when cards are arranged; one without it is a main card. */
  readonly arranged?: 'companion' | 'attachment' | 'note';
  readonly cables?: true;
  /** Why its cables lead to terminals only. */
  readonly terminalsOnly?: () => string;
  /** Why its cables lead to no terminal on a server. */
  readonly hereOnly?: () => string;
  /** In the list of a saved group, when that is not the glyph. */
  readonly symbol?: string;
  /** What opening a saved group brings back of it. */
  readonly comesBack?: () => string;
  readonly newTab?: NewTab;
}

/** How the tabs mode offers a new one. */
export interface NewTab {
  readonly make: 'note' | 'files' | 'tree' | 'portal' | 'draw' | 'cloud';
  readonly icon: string;
  readonly title: () => string;
  /** Of the engine. */
  readonly feature?: string;
  /** After the leader key. */
  readonly key?: string;
}

const glyph = (body: string) => drawing(body, 14, { stroke: 1.4, grid: 16 });
const LINE = { stroke: 1.6 };
const UNKNOWN = glyph('<rect x="2.5" y="2.5" width="11" height="11" rx="2.5" stroke-dasharray="2.5 2"/>');

/** In the order in which new ones are offered. */
const KINDS: Readonly<Record<string, CardTraits>> = {
  terminal: {
    name: () => t('Terminal'),
    glyph: glyph('<rect x="1.5" y="2.5" width="13" height="11" rx="2.5"/><path d="m4.5 6 2 2-2 2M8.5 10.2h3"/>'),
    cables: true,
  },
  note: {
    name: () => t('Nota'),
    glyph: glyph(
      '<path d="M3 3.5A1.5 1.5 0 0 1 4.5 2h5L13 5.5V12.5A1.5 1.5 0 0 1 11.5 14h-7A1.5 1.5 0 0 1 3 12.5zM5.5 7h5M5.5 9h5M5.5 11h3"/>',
    ),
    tabIcon: icon('scroll', 17.5, LINE),
    arranged: 'note',
    cables: true,
    symbol: 'note',
    comesBack: () => t('o texto vai junto'),
    newTab: { make: 'note', icon: 'scroll', title: () => t('Nota') },
  },
  file: {
    name: () => t('Arquivo'),
    glyph: glyph(
      '<path d="M9.5 2h-5A1.5 1.5 0 0 0 3 3.5v9A1.5 1.5 0 0 0 4.5 14h7a1.5 1.5 0 0 0 1.5-1.5v-7zM9.5 2v3.5H13"/>',
    ),
    arranged: 'attachment',
    cables: true,
    symbol: 'doc',
    comesBack: () => t('o arquivo vai junto'),
    newTab: {
      make: 'files',
      icon: boardIcon('paperclip', 15, LINE),
      title: () => t('Anexar arquivos…'),
      feature: 'attachments',
    },
  },
  fileTree: {
    name: () => t('Árvore de arquivos'),
    glyph: glyph(
      '<path d="M1.8 4.3a1.3 1.3 0 0 1 1.3-1.3h2.7l1.5 1.7h5.6a1.3 1.3 0 0 1 1.3 1.3v5.7a1.3 1.3 0 0 1-1.3 1.3H3.1a1.3 1.3 0 0 1-1.3-1.3z"/>',
    ),
    tabIcon: icon('folder', 16.5, LINE),
    arranged: 'companion',
    cables: true,
    terminalsOnly: () => t('Uma árvore de arquivos só se liga a um terminal.'),
    symbol: 'folder',
    comesBack: () => t('abre a pasta'),
    newTab: { make: 'tree', icon: 'folder', title: () => t('Árvore de arquivos…'), feature: 'files' },
  },
  browser: {
    name: () => t('Portal'),
    glyph: glyph('<circle cx="8" cy="8" r="6"/><path d="M2 8h12M8 2c2.3 2.1 2.3 9.9 0 12M8 2c-2.3 2.1-2.3 9.9 0 12"/>'),
    tabIcon: icon('globe', 15.5, LINE),
    arranged: 'companion',
    cables: true,
    terminalsOnly: () => t('Um portal só se liga a um terminal.'),
    symbol: 'globe',
    comesBack: () => t('abre o endereço'),
    newTab: { make: 'portal', icon: 'globe', title: () => t('Portal'), feature: 'portals' },
  },
  draw: {
    name: () => t('Draw'),
    glyph: DRAW_TAB_ICON,
    comesBack: () => t('o desenho vai junto'),
    newTab: { make: 'draw', icon: svg2(PENCIL_AND_SCRIBBLE, 16, 1), title: () => t('Draw'), feature: 'draw' },
  },
  cloud: {
    name: () => t('Nuvem'),
    glyph: glyph('<path d="M4.7 12.5a2.9 2.9 0 0 1-.3-5.8 3.8 3.8 0 0 1 7.3.7 2.6 2.6 0 0 1-.2 5.1z"/>'),
    arranged: 'companion',
    cables: true,
    terminalsOnly: () => t('Uma conta na nuvem só se liga a um terminal.'),
    hereOnly: () => t('Num servidor, os agentes usam as contas de lá. Ligue esta a um agente deste computador.'),
    symbol: 'cloud',
    comesBack: () => t('a conta volta logada'),
    newTab: { make: 'cloud', icon: 'cloud', title: () => t('Conta na nuvem…'), feature: 'cloud', key: 'U' },
  },
  text: {
    name: () => t('Texto'),
    glyph: glyph('<path d="M3.5 4.5v-1.5h9v1.5M8 3v10M6.3 13h3.4"/>'),
    symbol: 'text',
  },
  drawing: {
    name: () => t('Desenho'),
    glyph: glyph('<path d="m3 13 .7-3L10.6 3.1a1.3 1.3 0 0 1 1.9 0l.4.4a1.3 1.3 0 0 1 0 1.9L6 12.3z"/>'),
    symbol: 'scribble',
  },
};

/** A newer engine may know more kinds. */
export const cardTraits = (kind: string): CardTraits =>
  Object.hasOwn(KINDS, kind) ? KINDS[kind]! : { name: () => kind, glyph: UNKNOWN, symbol: 'doc' };

/** A terminal that shows its agent's conversation. */
export const CHAT_ICON = glyph(
  '<path d="M3.5 2.5h9a2 2 0 0 1 2 2v5a2 2 0 0 1-2 2H7l-3.2 2.5v-2.5h-.3a2 2 0 0 1-2-2v-5a2 2 0 0 1 2-2zM4.8 5.8h6.4M4.8 8.3h4"/>',
);

export const newTabs = (): readonly NewTab[] => Object.values(KINDS).flatMap(({ newTab }) => newTab ?? []);
