import { type ISearchOptions, SearchAddon } from '@xterm/addon-search';
import type { Terminal } from '@xterm/xterm';
import { report } from '../../shared/report.ts';

/** What has scrolled away, where the session keeps it and not the emulator. */
export interface PastLines {
  readonly apart: boolean;
  /** The emulator that shows them, while it is open. */
  readonly screen: Terminal | undefined;
  open(): Promise<Terminal | undefined>;
  close(): void;
}

type Wish = readonly [text: string, forward: boolean, options: ISearchOptions];

interface Match {
  readonly column: number;
  readonly fromEnd: number;
  readonly text: string;
}

/** The match of the screen, in the history; not when the screen has changed since. */
function choose(opened: Terminal, { column, fromEnd, text }: Match): void {
  opened.select(column, opened.buffer.active.length - fromEnd, text.length);
  if (opened.getSelection() !== text) opened.clearSelection();
}

/**
 * Searches a terminal: a text that is typed first on the screen, and then, as every further step, in the session's
 * history, which opens for it and stays open while it shows a match.
 */
export class TerminalSearch {
  private readonly live: Terminal;
  private readonly past: PastLines | undefined;
  private readonly addons = new WeakMap<Terminal, SearchAddon>();
  /** Waits for the history. */
  private wish: Wish | undefined;
  private opening = false;

  constructor(live: Terminal, past?: PastLines) {
    this.live = live;
    this.past = past;
    this.addon(live);
  }

  private get shown(): Terminal {
    return this.past?.screen ?? this.live;
  }

  get selection(): string {
    return this.shown.getSelection();
  }

  clear(): void {
    this.wish = undefined;
    this.shown.clearSelection();
  }

  run(...wish: Wish): void {
    const { past, shown } = this;
    const onScreen = past?.apart === true && shown === this.live;
    this.wish = this.opening ? wish : undefined; // the history will lie over what is found here meanwhile
    if ((!onScreen || wish[2].incremental) && this.look(shown, ...wish)) return;
    if (!onScreen) return;
    this.wish = wish;
    if (this.opening) return;
    this.opening = true;
    const match = this.match();
    past
      .open()
      .then((opened) => this.goOn(past, opened, match))
      .catch(report);
  }

  private goOn(past: PastLines, opened: Terminal | undefined, match: Match | undefined): void {
    this.opening = false;
    const { live, wish } = this;
    this.wish = undefined;
    if (!opened) {
      if (wish) this.look(live, ...wish);
      return;
    }
    if (wish) {
      const [text, forward, options] = wish;
      if (match) choose(opened, match);
      // without a match to go on from, what came last is found first
      if (this.look(opened, text, forward && opened.hasSelection(), options)) return;
    }
    past.close();
  }

  private match(): Match | undefined {
    const { live } = this;
    const at = live.getSelectionPosition()?.start;
    return at && { column: at.x, fromEnd: live.buffer.active.length - at.y, text: live.getSelection() };
  }

  private look(term: Terminal, text: string, forward: boolean, options: ISearchOptions): boolean {
    const addon = this.addon(term);
    try {
      return forward ? addon.findNext(text, options) : addon.findPrevious(text, options);
    } catch (error) {
      if (!(error instanceof SyntaxError)) throw error;
      term.clearSelection(); // a regular expression that is not finished yet finds nothing
      return true;
    }
  }

  private addon(term: Terminal): SearchAddon {
    let addon = this.addons.get(term);
    if (!addon) {
      addon = new SearchAddon();
      this.addons.set(term, addon);
      term.loadAddon(addon);
    }
    return addon;
  }

  dispose(): void {
    this.wish = undefined;
    this.addon(this.live).dispose();
  }
}
