// The bar over the file: which file it is, what git says of it, and what can be done with it.
import { FONT_SIZES, type PaneFile } from '../src/shared/viewer.ts';
import { button, el, hidden, iconButton, wrap } from './element.ts';
import { post } from './link.ts';
import { t } from './texts.ts';

/** What passes at once does not flash. */
const SLOW_MS = 150;

/**
 * The head changes nothing by itself when one of these is asked for: the host acts, then calls
 * showMode, showFontSize or showUnsaved to bring the bar up to date.
 */
export interface HeadHost {
  save(): void;
  setMode(mode: 'file' | 'diff'): void;
  setFontSize(size: number): void;
}

export class Head {
  readonly el = el('header');
  private readonly name = el('span', 'name');
  private readonly folder = el('span', 'folder');
  private readonly unsaved = hidden(el('i', 'unsaved'));
  private readonly change = hidden(el('span', 'change'));
  private readonly spinner = hidden(el('i', 'spinner'));
  private readonly facts = el('span', 'facts');
  private readonly saving: HTMLButtonElement;
  private readonly modes: HTMLElement;
  private readonly buttons: Readonly<Record<'file' | 'diff', HTMLButtonElement>>;
  private readonly sizes: HTMLElement;
  private readonly smaller: HTMLButtonElement;
  private readonly larger: HTMLButtonElement;
  /**
   * The size last shown, from which the two buttons count their step.
   */
  private fontSize: number = FONT_SIZES.usual;
  /**
   * One timer serves both a file on its way and a save, so whichever comes later cancels the one
   * that waits.
   */
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(host: HeadHost) {
    this.unsaved.title = this.unsaved.ariaLabel = t('Não salvo');
    this.saving = hidden(button(t('Salvar'), 'small', () => host.save()));
    this.saving.title = 'Ctrl\u2009S';
    const mode = (value: 'file' | 'diff', label: string) => {
      const made = button(label, 'segment', () => host.setMode(value));
      made.role = 'radio';
      return made;
    };
    this.buttons = { file: mode('file', t('Arquivo')), diff: mode('diff', t('Diff')) };
    this.modes = hidden(wrap('segmented', this.buttons.file, this.buttons.diff));
    this.modes.role = 'radiogroup';
    // The size is read at the click, not when the button is made. The sum may pass the limits
    // here; the host clamps it and reports the size it took.
    const step = (by: number) => () => host.setFontSize(this.fontSize + by);
    this.smaller = iconButton('smaller', t('Diminuir a letra'), step(-FONT_SIZES.step));
    this.larger = iconButton('larger', t('Aumentar a letra'), step(FONT_SIZES.step));
    const title = wrap('title', this.unsaved, this.name, this.change, this.spinner, this.folder);
    this.sizes = wrap('sizes', this.smaller, this.larger);
    const look = iconButton('eye', 'Quick Look', () => post({ type: 'quickLook' }));
    const close = iconButton('close', t('Fechar o arquivo'), () => post({ type: 'close' }));
    this.el.append(title, this.facts, this.saving, this.modes, this.sizes, look, close);
  }

  show({ change, changeWords = '', dir, letter, name, relative, ...file }: PaneFile): void {
    // A file that comes within SLOW_MS cancels the timer set by leaving, so the old name gives way
    // to the new one with no spinner between.
    this.busy(false);
    this.name.textContent = name;
    this.folder.textContent = dir;
    this.name.title = this.folder.title = relative;
    this.change.hidden = !letter;
    this.change.textContent = letter ?? '';
    this.change.title = this.change.ariaLabel = changeWords;
    this.change.dataset.change = change ?? '';
    const { encoding, eol, link, readonly } = file;
    // A fact that does not apply is false, undefined or empty, and the filters below drop it. A
    // writable file that is no link is left with its encoding and line ends.
    const facts = [readonly && t('só leitura: {0}', readonly), link && t('link → {0}', link), encoding, eol];
    this.facts.replaceChildren(...facts.filter((fact) => fact).map((fact) => el('span', '', fact)));
    this.facts.title = facts.filter((fact) => fact).join(' · ');
    this.modes.hidden = !file.diff;
    // The size buttons stay for a file that is not text but has a diff, since the diff is set in
    // the same size.
    this.sizes.hidden = file.kind !== 'text' && !file.diff;
    this.showFontSize(file.fontSize);
  }

  /** Another file is on its way. */
  leaving(name: string): void {
    // Only the timer is cleared, so a spinner that already turns keeps turning when the next file
    // follows at once.
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.name.textContent = name;
      this.folder.textContent = this.facts.textContent = '';
      this.change.hidden = true;
      this.busy(true);
    }, SLOW_MS);
  }

  /** A save is under way, or over. */
  saves(isSaving: boolean): void {
    // This also clears a waiting timer, so two saves in a row leave just one running. A save over
    // within SLOW_MS shows no spinner.
    this.busy(false);
    if (isSaving) this.timer = setTimeout(() => this.busy(true), SLOW_MS);
  }

  private busy(busy: boolean): void {
    clearTimeout(this.timer);
    this.spinner.hidden = !busy;
  }

  showMode(mode: 'file' | 'diff'): void {
    for (const [value, segment] of Object.entries(this.buttons)) segment.ariaChecked = String(value === mode);
  }

  showUnsaved(dirty: boolean): void {
    // The mark and the save button come and go together.
    this.unsaved.hidden = this.saving.hidden = !dirty;
  }

  showFontSize(size: number): void {
    this.fontSize = size;
    // At either limit the button that would pass it is switched off.
    this.smaller.disabled = size <= FONT_SIZES.least;
    this.larger.disabled = size >= FONT_SIZES.most;
  }
}
