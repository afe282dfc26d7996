/*
 * Shows one changed file as a row with a checkbox, and holds whether the file goes into the
 * commit. Rows start ticked; measured() adds line counts and size later and may untick a big file,
 * but not once the person has decided. Locked rows stay ticked throughout.
 */
import { changeLetter, type GitChange } from '../../shared/git.ts';
import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { pathText } from '../ui/path-text.ts';
import { changeWords } from './change-words.ts';

/** A larger file is left out of the commit, unless the person wants it in. */
const BIG_FILE = 50 * 1024 * 1024;

export interface ChangedFile {
  readonly path: string;
  readonly change: GitChange;
  /** The commit takes it in any case. */
  readonly locked: boolean;
  /** Before it was renamed. */
  readonly old: string | undefined;
}

export class CommitRow implements ChangedFile {
  readonly path: string;
  readonly change: GitChange;
  readonly locked: boolean;
  readonly old: string | undefined;
  readonly el = h('label', 'git-check commit-row');
  private readonly box = h('input');
  private readonly size = h('span', 'commit-size');
  private readonly lines = h('span', 'commit-lines');
  private big: string | null = null;
  /** The person has decided about the file. */
  private decided = false;

  constructor({ path, change, locked, old }: ChangedFile, changed: () => void) {
    this.path = path;
    this.change = change;
    this.locked = locked;
    this.old = old;
    const { box, el } = this;
    box.type = 'checkbox';
    box.checked = true;
    box.disabled = locked;
    el.dataset.change = change;
    const letter = h('span', 'ft-letter', changeLetter(change) || '·');
    letter.title = changeWords(change);
    const name = pathText(path);
    name.classList.add('grow');
    name.title = old === undefined ? path : `${old} → ${path}`;
    el.append(box, letter, name, this.size, this.lines);
    // The browser fires this for the person's own clicks, not when check() sets the box, so an
    // automatic untick never counts as a decision.
    listen(box, 'change', () => {
      this.decided = true;
      this.note();
      changed();
    });
  }

  get checked(): boolean {
    return this.box.checked;
  }

  /** The person's word for all files at once. */
  decide(on: boolean): void {
    this.decided = true;
    this.check(on);
  }

  private check(on: boolean): void {
    // A locked row stays ticked even when everything is unticked at once.
    this.box.checked = on || this.locked;
    this.note();
  }

  setBusy(busy: boolean): void {
    this.box.disabled = busy || this.locked;
  }

  /**
   * Appends the counts, so a second call would show them twice. A file of exactly 52,428,800 bytes
   * is not yet big; one byte more is.
   */
  measured(
    lines: readonly [added: number, removed: number] | undefined,
    size: number | undefined,
    told: (size: number) => string,
  ): void {
    const [added, removed] = lines ?? [0, 0];
    if (added > 0) this.lines.append(h('span', 'added', `+${added}`));
    if (removed > 0) this.lines.append(h('span', 'removed', `−${removed}`));
    this.big = size !== undefined && size > BIG_FILE ? told(size) : null;
    // An untouched file of 60 MiB loses its tick here, while one that the person has already
    // clicked keeps its state.
    this.check(this.decided ? this.checked : this.big === null);
  }

  private note(): void {
    if (this.big !== null) this.size.textContent = this.checked ? this.big : `${this.big} · ${t('fora do commit')}`;
  }
}
