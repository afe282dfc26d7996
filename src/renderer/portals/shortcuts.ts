/*
 * Keeps a short list of saved addresses as JSON under one remembered key and draws them as tiles
 * on the start page. Nothing is held in memory: each change reads the list, alters it and writes
 * it back, and the page shows it only when `show` is called.
 */
import { isRecord } from '../../shared/validate.ts';
import { short } from '../../shared/web-address.ts';
import { t } from '../base/i18n.ts';
import { remember, remembered } from '../base/remember.ts';
import { drawn, h } from '../ui/element.ts';
import { iconButton, onClick } from '../ui/forms.ts';
import { icon, treeIcon } from '../ui/icons.ts';

export interface PortalShortcut {
  title: string;
  url: string;
}

const KEY = 'portalShortcuts';
const MOST = 12;

/**
 * Stored text may be broken or of another shape: unreadable JSON gives an empty list, and an entry
 * without both strings is left out while the others stay.
 */
export function shortcuts(): PortalShortcut[] {
  try {
    const stored: unknown = JSON.parse(remembered(KEY) ?? '[]');
    const known = Array.isArray(stored) ? stored.filter(isRecord) : [];
    return known.flatMap(({ title, url }) =>
      typeof title === 'string' && typeof url === 'string' ? { title, url } : [],
    );
  } catch {
    return [];
  }
}

/**
 * The newest are at the end, so a thirteenth shortcut pushes out the first.
 */
const keep = (list: readonly PortalShortcut[]): void => remember(KEY, JSON.stringify(list.slice(-MOST)));

export function addShortcut(shortcut: PortalShortcut): void {
  // An address already there moves to the end with its new title and is not listed twice.
  keep([...shortcuts().filter(({ url }) => url !== shortcut.url), shortcut]);
}

/** What an empty portal shows. */
export class StartPage {
  readonly el = h('div', 'pt-start');
  private readonly open: (url: string) => void;

  constructor(open: (url: string) => void) {
    this.open = open;
  }

  show(): void {
    const known = shortcuts();
    const says = known.length > 0 ? t('Seus atalhos') : t('Digite o endereço de uma página, como localhost:3000.');
    const tiles = h('div', 'pt-shortcuts');
    tiles.append(...known.map((shortcut) => this.tile(shortcut)));
    this.el.replaceChildren(drawn('pt-start-icon', icon('globe', 28, { stroke: 1.4 })), h('p', '', says), tiles);
  }

  private tile({ title, url }: PortalShortcut): HTMLElement {
    const el = h('div', 'pt-shortcut');
    const open = h('button', 'pt-shortcut-open');
    open.type = 'button';
    open.append(h('span', 'cut', title || short(url)), h('span', 'pt-shortcut-url cut', short(url)));
    onClick(open, () => this.open(url));
    const remove = iconButton(treeIcon('xmark', 11), { title: t('Tirar dos atalhos') }, () => {
      // Read again at the click, so shortcuts added since the tiles were drawn are not lost.
      keep(shortcuts().filter((other) => other.url !== url));
      this.show();
    });
    el.append(open, remove);
    return el;
  }
}
