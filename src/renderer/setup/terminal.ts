// A small terminal in which the person watches an installation or a sign-in, and answers it.
import type { Terminal } from '@xterm/xterm';
import type { TerminalCommand } from '../../shared/bridge.ts';
import { Disposers } from '../../shared/disposers.ts';
import type { RunWish } from '../../shared/setup.ts';
import { LOCAL } from '../../shared/target.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { attachRun, native } from '../base/native.ts';
import { pasteSafe, takePastes } from '../terminals/clipboard.ts';
import { makeEmulator } from '../terminals/emulator.ts';
import { currentTheme } from '../terminals/look.ts';
import { openLink } from '../terminals/open-links.ts';
import { cellSize } from '../terminals/private.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { setupIcon } from '../ui/icons.ts';

/**
 * Handed to the emulator as its font size; CELL gives the width and height of one character that
 * fit assumes while cellSize answers nothing.
 */
const FONT = 11.5;
/** Until the emulator has measured its own. */
const CELL = { w: 6.9, h: 15 };
/**
 * In pixels. While the body is narrower or lower than this, as when it is not laid out and
 * measures 0, fit leaves the grid alone instead of squeezing it to 10 by 3.
 */
const SMALLEST = 10;

const encoder = new TextEncoder();

/**
 * Links open as on this computer, with no directory to resolve against. The promise is dropped, so
 * nothing here waits for the link to open.
 */
const open = (address: string, event: MouseEvent): void =>
  void openLink(address, event, { target: LOCAL, directory: null, windows: false });

/**
 * Joins one emulator to one run over a MessagePort. What is typed goes out as bytes and commands
 * go out as objects; the program's bytes and the news of its end come back through receive. Both
 * start and show mount the emulator when first needed, so the owner may put el in the page before
 * or after making it, but should do so before either call for the size to be right.
 */
export class SetupTerminal {
  readonly el = h('section', 'setup-terminal');
  state: 'running' | 'ok' | 'failed' = 'running';
  channel: number | null = null;
  /** All that it has shown. */
  text = '';
  private readonly title = h('span', 'cut grow');
  private readonly dot = h('i', 'setup-dot running');
  private readonly body = h('div', 'setup-terminal-body');
  private readonly term: Terminal;
  private readonly owned = new Disposers();
  /**
   * One decoder serves all chunks, because a character may be cut between two of them: it keeps
   * the first bytes until the rest arrive.
   */
  private readonly decoder = new TextDecoder();
  /**
   * Set between a successful start and the end of the run. While it is null, send and tell drop
   * what they are given.
   */
  private port: MessagePort | null = null;
  private isOpen = false;
  private isDisposed = false;

  constructor(title: string) {
    this.setTitle(title);
    const tab = h('div', 'setup-mini-tab');
    tab.append(drawn('setup-muted', setupIcon('terminal', 13)), this.title, this.dot);
    this.el.append(tab, this.body);
    this.term = makeEmulator({
      cols: 40,
      rows: 10,
      fontSize: FONT,
      scrollback: 2000,
      fileLinks: false,
      openLink: open,
    });
    this.term.onData((typed) => this.send(encoder.encode(typed)));
    this.term.onResize(({ cols, rows }) => this.tell({ t: 'resize', cols, rows }));
  }

  /** Answers what went wrong, if anything did. */
  async start(run: RunWish): Promise<string | null> {
    // Mounting comes first so that the run begins with the measured columns and rows, not with the
    // 40 by 10 that the emulator was made with.
    this.mount();
    const outcome = await attachRun(run, this.term.cols, this.term.rows);
    // A refused run leaves port and channel null, so typing goes nowhere. The message is drawn dim
    // and also answered to the caller, but it is not added to text.
    if ('error' in outcome) {
      this.end('failed');
      this.term.write(`\x1b[2m${outcome.error.msg}\x1b[0m\r\n`);
      return outcome.error.msg;
    }
    this.port = outcome.port;
    this.channel = outcome.channel;
    // dispose may have run during the wait, when there was no port to let go of yet. The run is
    // then detached here, and nothing is written to the disposed emulator.
    if (this.isDisposed) this.letGo();
    else {
      // The port holds its messages back until start is called, so listening first loses none of
      // them.
      this.owned.add(listen(outcome.port, 'message', ({ data }) => this.receive(data)));
      outcome.port.start();
      this.tell({ t: 'resize', cols: this.term.cols, rows: this.term.rows }); // it may have changed meanwhile
    }
    return null;
  }

  /** Shows a text that no program has printed. */
  show(text: string): void {
    this.mount();
    // The kept text has plain line feeds, while the emulator needs a carriage return too, or the
    // next line would begin below the end of the last: "a\nb" is written as "a\r\nb".
    this.text += text;
    this.term.write(text.replaceAll('\n', '\r\n'));
  }

  setTitle(title: string): void {
    this.title.textContent = title;
    this.el.ariaLabel = title;
  }

  get isAttached(): boolean {
    return this.port !== null;
  }

  get hasFocus(): boolean {
    return this.body.contains(document.activeElement);
  }

  focus(): void {
    this.term.focus();
  }

  copy(): void {
    const selected = this.term.getSelection();
    // Without a selection the clipboard keeps what it had.
    if (selected) native().writeClipboard(selected);
  }

  async paste(): Promise<void> {
    this.term.paste(pasteSafe(await native().readClipboard()));
  }

  selectAll(): void {
    this.term.selectAll();
  }

  retheme(): void {
    this.term.options.theme = currentTheme();
  }

  dispose(): void {
    // The flag goes first for a start that is still waiting, and the port is let go of before the
    // listeners and the emulator are.
    this.isDisposed = true;
    this.letGo();
    this.owned.dispose();
    this.term.dispose();
    this.el.remove();
  }

  /** The emulator can only measure itself in the page. */
  private mount(): void {
    // Opening twice would add a second paste handler and a second observer.
    if (this.isOpen) return;
    this.isOpen = true;
    this.term.open(this.body);
    this.owned.add(takePastes(this.body, (text) => this.term.paste(pasteSafe(text))));
    this.fit();
    const sizes = new ResizeObserver(() => this.fit());
    sizes.observe(this.body);
    this.owned.add(() => sizes.disconnect());
  }

  private fit(): void {
    const { clientWidth: width, clientHeight: height } = this.body;
    // A body of 400 by 200 pixels with the assumed cell of 6.9 by 15 gives 57 columns and 13 rows.
    // Very small bodies still get at least 10 by 3.
    if (width < SMALLEST || height < SMALLEST) return;
    const cell = cellSize(this.term) ?? CELL;
    const cols = Math.max(10, Math.floor(width / cell.w));
    const rows = Math.max(3, Math.floor(height / cell.h));
    // A resize makes onResize tell the program, so an unchanged grid is left alone.
    if (cols !== this.term.cols || rows !== this.term.rows) this.term.resize(cols, rows);
  }

  private receive(data: unknown): void {
    // Binary data is output of the program; whatever else arrives is read as a message about the
    // run.
    if (data instanceof Uint8Array || data instanceof ArrayBuffer) {
      const bytes = data instanceof Uint8Array ? data : new Uint8Array(data);
      this.text += this.decoder.decode(bytes, { stream: true });
      return this.term.write(bytes);
    }
    const { t: told, code } = fieldsOf(data);
    // An exit decides between ok and failed by its code, 0 being ok. A lost run closes the port
    // too but leaves state as it was, so isAttached is what shows the difference.
    if (told === 'exit') this.end(code === 0 ? 'ok' : 'failed');
    if (told === 'exit' || told === 'lost') this.close();
  }

  private end(state: 'ok' | 'failed'): void {
    this.state = state;
    this.dot.className = `setup-dot ${state}`;
  }

  private send(bytes: Uint8Array): void {
    if (bytes.length > 0) this.port?.postMessage(bytes);
  }

  private tell(command: TerminalCommand): void {
    this.port?.postMessage(command);
  }

  private letGo(): void {
    // The message must be posted while the port is still there. A second call finds null and does
    // nothing.
    this.tell({ t: 'detach' });
    this.close();
  }

  private close(): void {
    this.port?.close();
    this.port = null;
  }
}
