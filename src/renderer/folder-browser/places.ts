/*
 * Turns the engine's answer about places into a scrolling row of buttons, and a click hands the
 * path to the callback. Filling builds the chips; each later update marks the one that matches the
 * current folder, disables them all while loading, and scrolls a newly marked chip into sight. Two
 * classes on the row tell at which ends more chips are out of view.
 */
import { FilePath } from '../../shared/file-paths.ts';
import { parsePlaces, type FolderPlace } from '../../shared/files.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';

const FADE = 32;

const SYMBOLS: Readonly<Record<string, string>> = {
  desktop: 'desktop',
  documents: 'documents',
  downloads: 'downloads',
  icloud: 'cloud',
  onedrive: 'cloud',
};

function placeLabel({ kind, name }: FolderPlace): string {
  const labels: Readonly<Record<string, () => string>> = {
    home: () => t('Início'),
    desktop: () => t('Área de Trabalho'),
    documents: () => t('Documentos'),
    downloads: () => 'Downloads',
    icloud: () => 'iCloud Drive',
  };
  // Looks at own keys only, so a kind such as "constructor" finds no inherited function. A kind
  // without a label, like onedrive, shows the name it came with.
  return Object.hasOwn(labels, kind) ? labels[kind]!() : name;
}

/** The well-known folders of this computer, one chip each. */
export class PlacesRow {
  readonly el = h('div', 'fb-places');
  private readonly open: (path: string) => void;
  private chips: { readonly path: string; readonly el: HTMLButtonElement }[] = [];
  private lit: HTMLElement | null = null;

  constructor(open: (path: string) => void) {
    this.open = open;
    this.el.addEventListener('scroll', () => this.fade(), { passive: true });
  }

  /** Whether there is anything to show. */
  fill(answer: unknown): boolean {
    this.chips = parsePlaces(answer).map((place) => {
      const el = h('button', 'fb-place');
      el.type = 'button';
      el.title = place.path;
      el.append(drawn('', treeIcon(SYMBOLS[place.kind] ?? 'house', 13)), placeLabel(place));
      onClick(el, () => this.open(place.path));
      return { path: place.path, el };
    });
    this.el.replaceChildren(...this.chips.map(({ el }) => el));
    this.fade();
    return this.chips.length > 0;
  }

  update(folder: string | null, loading: boolean, isWindows: boolean): void {
    let lit: HTMLElement | null = null;
    for (const { path, el } of this.chips) {
      const here = folder !== null && FilePath.same(path, folder, isWindows);
      el.ariaPressed = String(here);
      el.disabled = loading;
      if (here) lit = el;
    }
    // Only a change of the lit chip scrolls; otherwise every update would undo the person's own
    // scrolling.
    if (lit && lit !== this.lit) this.reveal(lit);
    this.lit = lit;
  }

  private reveal({ offsetLeft: start, offsetWidth: width }: HTMLElement): void {
    const { el } = this;
    // The range of scroll positions that show the chip with FADE pixels to spare on both sides. A
    // chip at 300, 80 wide, in a row 200 wide gives 212 to 268, so a row at 0 moves to 212.
    const [least, most] = [start + width + FADE - el.clientWidth, start - FADE];
    if (el.scrollLeft < least) el.scrollLeft = least;
    else if (el.scrollLeft > most) el.scrollLeft = most;
  }

  /** An end fades while more lies beyond it. */
  private fade(): void {
    const { clientWidth, scrollLeft, scrollWidth, classList } = this.el;
    // The pixel of tolerance absorbs fractional scroll positions, which may stop just short of an
    // end.
    classList.toggle('more-before', scrollLeft > 1);
    classList.toggle('more-after', scrollLeft + clientWidth < scrollWidth - 1);
  }
}
