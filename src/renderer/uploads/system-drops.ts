// Files dragged into the window from other programs. Only the canvas takes them; elsewhere the browser would open the file
// in place of the app.
import type { CardView } from '../canvas/card.ts';
import { TerminalCard } from '../canvas/terminal.ts';
import { t } from '../i18n.ts';
import { claim, listen } from '../ui/element.ts';
import { DropMark } from './drop-mark.ts';

export interface DropHost {
  readonly viewport: HTMLElement;
  cardOf(target: EventTarget | null): CardView | null;
  drop(terminal: TerminalCard, files: readonly File[]): void;
}

const carriesFiles = (event: DragEvent): boolean => event.dataTransfer?.types.includes('Files') === true;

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
    event.dataTransfer!.dropEffect = terminal ? 'copy' : 'none';
    this.show(terminal);
  }

  private leave({ relatedTarget }: DragEvent): void {
    if (!(relatedTarget instanceof Element) || !this.host.viewport.contains(relatedTarget)) this.show(null);
  }

  private drop(event: DragEvent): void {
    this.show(null);
    if (!carriesFiles(event)) return;
    claim(event);
    const terminal = this.terminalAt(event);
    if (terminal) this.host.drop(terminal, [...event.dataTransfer!.files]);
  }

  private terminalAt({ target }: DragEvent): TerminalCard | null {
    const card = this.host.cardOf(target);
    return card instanceof TerminalCard ? card : null;
  }

  private show(terminal: TerminalCard | null): void {
    const remote = terminal?.target.kind === 'host';
    this.mark.show(terminal, remote ? t('Soltar para enviar ao servidor') : t('Soltar para colar o caminho'));
  }
}

function refuse(event: DragEvent): void {
  if (!carriesFiles(event)) return;
  event.preventDefault();
  event.dataTransfer!.dropEffect = 'none';
}
