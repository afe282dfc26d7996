// “Abrir em um servidor”: a search box from which a shell or an agent opens on any machine, or the person goes to a
// terminal that runs already.

import { Disposers } from '../../shared/disposers.ts';
import { report } from '../../shared/report.ts';
import { machineKey, type Target } from '../../shared/target.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { folderBrowser, type FolderBrowserHost } from '../folder-browser/host.ts';
import { claim, drawn, h, listen } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import { borrowKeyboard } from '../ui/keyboard.ts';
import { PaletteList } from './list.ts';
import { type Program, programLabel, PROGRAMS } from './programs.ts';
import { badgeText } from './row.ts';
import { type PaletteData, type PaletteRow, paletteSections } from './sections.ts';

export interface ServerPaletteHost {
  /**
   * Read at each search and again about once a second while the list is up, so it answers at once
   * with what is known; `load` fetches the rest.
   */
  data(): PaletteData;
  /** Where a new terminal opens; empty when nowhere. */
  destination(): string;
  /** Reads what `data` lacks. */
  load(): Promise<void>;
  /** Without a folder it opens in the machine's home. */
  launch(target: Target, program: Program, folder?: string): void;
  readonly folders: FolderBrowserHost;
  goTo(workspace: string, card: string): void;
  /** Every other panel of the window. */
  closeOthers(): void;
}

const REFRESH_MS = 1000;

/**
 * One layer is built once and reused: opening appends it to the parent, leaving removes it. The
 * panel shows either the list under its field or, while `choosing` is set, a folder browser.
 * Typing goes through search, the timer and the end of a load through refresh, and Enter or a
 * click through act, which hands the row to the host.
 */
export class ServerPalette {
  private readonly host: ServerPaletteHost;
  private readonly parent: HTMLElement;
  private readonly layer = h('div', 'server-palette-layer');
  private readonly panel = h('div', 'palette server-palette panel');
  private readonly head = h('div', 'palette-head');
  private readonly field = h('input', 'palette-input');
  private readonly destination = h('span', 'palette-destination cut');
  private readonly foot = h('div', 'palette-foot');
  private readonly list = new PaletteList({
    selected: () => this.selected(),
    clicked: (row) => this.act(row, 'shell'),
  });
  /** The last one chosen on each machine. */
  private readonly chosenFolders = new Map<string, string>();
  /** The choice of a folder for a machine, which has taken the place of the list. */
  private choosing: { readonly machine: string; readonly stop: AbortController } | null = null;
  private giveKeyboardBack = (): void => {};
  private opened = new Disposers();

  constructor(parent: HTMLElement, host: ServerPaletteHost) {
    this.parent = parent;
    this.host = host;
    this.build();
  }

  /**
   * Being in the document is the whole state of open or closed; no flag has to be kept in step
   * with it.
   */
  get shown(): boolean {
    return this.layer.isConnected;
  }

  /** What the person sees, for inspection. */
  get state() {
    const { shown, choosing, field, list, foot } = this;
    // While a folder is being chosen the list is out of the panel, so what comes from it is told
    // as null or empty although the palette is shown.
    const lists = shown && !choosing;
    return {
      shown,
      query: shown ? field.value : '',
      destination: shown ? this.host.destination() : '',
      chosen: lists ? (list.selected?.id ?? null) : null,
      choosingFolder: choosing?.machine ?? null,
      folders: Object.fromEntries(this.chosenFolders),
      sections: lists ? list.sections.map(({ title, rows }) => ({ title, rows: rows.map(shownRow) })) : [],
      footer: lists ? Array.from(foot.children, (hint) => hint.lastChild!.textContent) : [],
      empty: lists ? (list.el.querySelector('.palette-empty')?.textContent ?? null) : null,
    };
  }

  toggle(): void {
    if (this.shown) this.close();
    else this.open();
  }

  private build(): void {
    const { layer, field, head, list, panel } = this;
    const name = t('Servidor, pasta ou cartão');
    panel.role = 'dialog';
    panel.ariaLabel = name;
    field.placeholder = name;
    field.ariaLabel = name;
    field.spellcheck = false;
    field.role = 'combobox';
    field.ariaExpanded = 'true';
    layer.dataset.test = 'server-palette';
    field.dataset.test = 'server-palette-field';
    head.append(drawn('palette-glass', icon('search', 18)), field, this.destination);
    panel.append(head, list.el, this.foot);
    layer.append(panel);

    listen(field, 'input', () => this.search());
    listen(field, 'keydown', (event) => this.key(event));
    // Focus is looked at a frame later, when the palette may have closed or given its place to the
    // folder browser; in both cases the field must not take the keyboard back.
    listen(field, 'blur', () => requestAnimationFrame(() => this.shown && !this.choosing && field.focus()));
    listen(layer, 'mousedown', (event) => {
      const beside = event.target === layer;
      // the field keeps the keyboard, or whoever gets it back
      if (beside || (event.target !== field && !this.choosing)) event.preventDefault();
      if (beside) this.close();
    });
  }

  private open(): void {
    this.host.closeOthers();
    this.giveKeyboardBack = borrowKeyboard(this.layer);
    this.field.value = '';
    // Filled before it is attached: search draws even while the palette is hidden, whereas refresh
    // would return at once.
    this.search();
    this.parent.append(this.layer);
    this.field.focus();
    this.opened = new Disposers();
    const timer = setInterval(() => this.refresh(), REFRESH_MS);
    this.opened.add(() => clearInterval(timer));
    // The list stands already with what the host knew, and the end of the load draws the rest. If
    // the palette has closed by then, refresh does nothing.
    this.host
      .load()
      .then(() => this.refresh())
      .catch(report);
  }

  close(): void {
    if (!this.shown) return;
    this.leave();
    this.giveKeyboardBack();
  }

  /** Without giving the keyboard back: what opens takes it. */
  private leave(): void {
    this.opened.dispose();
    // The abort comes while `choosing` still holds its controller, since showList clears it.
    // Putting the list back also readies the reused panel for the next opening.
    this.choosing?.stop.abort();
    this.showList();
    this.layer.remove();
  }

  private showList(): void {
    this.choosing = null;
    this.panel.replaceChildren(this.head, this.list.el, this.foot);
  }

  /** The next terminal on the row's machine opens in the folder. */
  private async chooseFolder({ to }: PaletteRow): Promise<void> {
    if (to.kind === 'running') return;
    const key = machineKey(to.target);
    if (to.kind === 'recent') this.chosenFolders.set(key, to.folder);
    // The object itself marks this choice. If the palette closes and the same machine is chosen
    // again, the key is equal but the object is not, so the older call stops at the comparison
    // below. It is set before the panel loses the field, because the blur handler looks at it.
    const choosing = (this.choosing = { machine: key, stop: new AbortController() });
    const into = h('div', 'palette-folders');
    this.panel.replaceChildren(into);
    const start = this.chosenFolders.get(key) ?? '';
    const browseFolder = await folderBrowser.load();
    const folder = await browseFolder(this.host.folders, to.target, start, { into, signal: choosing.stop.signal });
    if (this.choosing !== choosing) return; // the palette has closed
    this.showList();
    this.field.focus();
    // Null keeps the search as it was; the refresh makes up for those skipped while choosing.
    if (folder === null) this.refresh();
    else this.takeFolder(to.target, folder);
  }

  /** What opens on the machine next opens in the folder. */
  takeFolder(target: Target, folder: string): void {
    const key = machineKey(target);
    this.chosenFolders.set(key, folder);
    // The query becomes the machine's name, and search draws the rows for it before choose looks
    // for the machine's row by its id.
    this.field.value = this.host.folders.machineName(target);
    this.search();
    this.list.choose(`server:${key}`);
  }

  private search(): void {
    this.showDestination();
    this.list.start(this.field.value, this.sections());
  }

  private refresh(): void {
    if (!this.shown || this.choosing) return;
    this.showDestination();
    this.list.update(this.sections());
  }

  /**
   * Adds to each machine the folder chosen for it, or null. The spreads make new objects, so the
   * host's own stay as they are.
   */
  private sections() {
    const data = this.host.data();
    const folder = (target: Target) => this.chosenFolders.get(machineKey(target)) ?? null;
    const machines = data.machines.map((machine) => ({ ...machine, folder: folder(machine.target) }));
    return paletteSections({ ...data, machines }, this.field.value);
  }

  private showDestination(): void {
    const place = this.host.destination();
    const text = place && t('abre em %@', place);
    // The title holds the text without the marks, so it serves to compare: the timer comes here
    // each second, and an unchanged text writes nothing.
    if (text === this.destination.title) return;
    this.destination.title = text;
    // The label is cut at its start, which turns its direction around; the marks keep the text itself as it is.
    this.destination.textContent = `\u202A${text}\u202C`;
  }

  /**
   * Focus stays in the field, so assistive technology learns of the row through
   * aria-activedescendant. The footer follows the row's kind: a running one can just be gone to,
   * another offers one hint for each program and, with the `files` feature, the folder.
   */
  private selected(): void {
    const { selected, selectedElement } = this.list;
    this.field.setAttribute('aria-activedescendant', selectedElement?.id ?? '');
    const goes = selected?.to.kind === 'running';
    const hints = goes
      ? [hint('↩', t('Ir para o cartão'))]
      : [
          ...PROGRAMS.map(({ program, keys }) => hint(keys, programLabel(program))),
          ...(has('files') ? [hint('⇥', t('Escolher a pasta'))] : []),
        ];
    this.foot.replaceChildren(...hints, hint('esc', t('Fechar')));
  }

  private key(event: KeyboardEvent): void {
    // While an input method composes, Enter and the arrows belong to it.
    if (event.isComposing) return;
    const actions: Readonly<Record<string, () => void>> = {
      ArrowDown: () => this.list.move(1),
      ArrowUp: () => this.list.move(-1),
      Escape: () => this.close(),
      Tab: () => {
        const { selected } = this.list;
        if (selected && has('files')) void this.chooseFolder(selected).catch(report);
      },
      // With Ctrl and Alt both held, Ctrl wins and opens claude.
      Enter: () => this.act(this.list.selected, event.ctrlKey ? 'claude' : event.altKey ? 'codex' : 'shell'),
    };
    const action = actions[event.key];
    if (!action) return;
    claim(event);
    action();
  }

  /**
   * The palette leaves before the host acts. A running row ignores the program. A recent row opens
   * in its own folder even if another was chosen for the machine; a machine's row uses the chosen
   * one, or undefined for the home.
   */
  private act(row: PaletteRow | null, program: Program): void {
    if (!row) return;
    this.leave();
    const { to } = row;
    if (to.kind === 'running') return this.host.goTo(to.workspace, to.node);
    const folder = to.kind === 'recent' ? to.folder : this.chosenFolders.get(machineKey(to.target));
    this.host.launch(to.target, program, folder);
  }
}

/**
 * A badge of `asking` or `done` is told as `waiting` with its text; another gives its own name as
 * the kind, and a missing one stays missing.
 */
const shownRow = ({ id, title, detail, lit, trailing, badge }: PaletteRow) => ({
  ...{ id, title, detail, lit, trailing },
  badge:
    badge === 'asking' || badge === 'done' ? { kind: 'waiting', text: badgeText(badge) } : badge && { kind: badge },
});

/**
 * The title has to stay the last child: `state` reads the footer's texts from there.
 */
function hint(keys: string, title: string): HTMLElement {
  const el = h('span', 'palette-hint');
  el.append(h('kbd', '', keys), h('span', '', title));
  return el;
}
