// Files dragged into the window from other programs. Only the canvas takes them; elsewhere the browser would open the file
// in place of the app.
import type { Point } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import type { CardView } from '../cards/card.ts';
import { TerminalCard } from '../terminals/card.ts';
import { claim, listen } from '../ui/element.ts';
import { DropMark } from './drop-mark.ts';

export interface DropHost {
  readonly viewport: HTMLElement;
  cardOf(target: EventTarget | null): CardView | null;
  drop(terminal: TerminalCard, files: readonly File[]): void;
  /** Files can become cards. */
  takesFiles(): boolean;
  dropOnCanvas(files: readonly File[], at: Point): void;
}

/**
 * While a drag is under way the browser tells only the types of what it carries, not the files, so
 * the type has to do.
 */
const carriesFiles = (event: DragEvent): boolean => event.dataTransfer?.types.includes('Files') === true;

/**
 * The viewport's handlers serve drags over the canvas and its cards; `refuse` on the window keeps
 * the browser from opening files let go elsewhere. Drags without files are left alone by both.
 */
export class SystemDrops {
  private readonly host: DropHost;
  private readonly mark = new DropMark();

  constructor(host: DropHost) {
    this.host = host;
    const { viewport } = host;
    listen(viewport, 'dragover', (event) => this.over(event));
    listen(viewport, 'dragleave', (event) => this.leave(event));
    listen(viewport, 'drop', (event) => this.drop(event));
    for (const type of ['dragover', 'drop'] as const) listen(window, type, refuse);
  }

  private over(event: DragEvent): void {
    if (!carriesFiles(event)) return;
    claim(event);
    const terminal = this.terminalAt(event);
    // A terminal takes files in any case; everything else under the pointer only if the host can
    // make cards of them.
    event.dataTransfer!.dropEffect = terminal || this.host.takesFiles() ? 'copy' : 'none';
    this.show(terminal);
  }

  private leave({ relatedTarget }: DragEvent): void {
    // The event also comes when the pointer moves between elements inside the viewport.
    // `relatedTarget` is the one entered; it is null when the drag leaves the window, which clears
    // the mark too.
    if (!(relatedTarget instanceof Element) || !this.host.viewport.contains(relatedTarget)) this.show(null);
  }

  private drop(event: DragEvent): void {
    this.show(null);
    if (!carriesFiles(event)) return;
    claim(event);
    const terminal = this.terminalAt(event);
    // Copied while the event is being handled, as the browser empties its DataTransfer afterwards.
    const files = [...event.dataTransfer!.files];
    if (terminal) this.host.drop(terminal, files);
    else if (this.host.takesFiles()) this.host.dropOnCanvas(files, { x: event.clientX, y: event.clientY });
  }

  private terminalAt({ target }: DragEvent): TerminalCard | null {
    const card = this.host.cardOf(target);
    return card instanceof TerminalCard ? card : null;
  }

  private show(terminal: TerminalCard | null): void {
    // Called on every dragover; DropMark does nothing as long as the terminal stays the same.
    this.mark.show(terminal, terminal ? dropWords(terminal) : '');
  }
}

function dropWords({ showsChat, target }: TerminalCard): string {
  // Asked before the kind of machine: a chat on a host attaches files too, so it gets these words.
  if (showsChat) return t('Soltar para anexar ao chat');
  return target.kind === 'host' ? t('Soltar para enviar ao servidor') : t('Soltar para colar o caminho');
}

function refuse(event: DragEvent): void {
  if (!carriesFiles(event)) return;
  event.preventDefault();
  event.dataTransfer!.dropEffect = 'none';
}
