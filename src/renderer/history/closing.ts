// Closing terminals loses nothing: they rest in the history of their workspace. Only when one still works is the person
// asked what becomes of it.

import { recruitsOf } from '../../shared/maestro.ts';
import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import { TerminalCard } from '../terminals/card.ts';
import { hicon } from '../ui/icons.ts';
import { ask } from '../ui/sheet.ts';
import type { ArchiveToast } from './archive-toast.ts';
import type { HistoryHost } from './host.ts';
import { previewLine } from './preview.ts';

/** A terminal that has shown nothing new for so long rests. */
const QUIET_MS = 3000;

type Previews = Readonly<Record<string, string>>;

export interface ClosingHost extends Pick<HistoryHost, 'signal' | 'intent' | 'current'> {
  readonly notice: ArchiveToast;
  /** Brings the cards back without moving the view. */
  undo(workspace: string, cards: readonly string[]): void;
  showHistory(): void;
  runningPrograms(nodes: readonly Node[]): Promise<ReadonlySet<string>>;
}

export class Closing {
  private readonly host: ClosingHost;
  /** Cards whose closing is under way: the key may be pressed again. */
  private readonly under = new Set<string>();
  /** What the last notice told of. */
  private closed: { readonly board: Board; readonly cards: readonly string[] } | null = null;

  constructor(host: ClosingHost) {
    this.host = host;
  }

  /** Without a board, only what the engine tells is known. */
  isWorking(board: Board | null, id: string): boolean {
    const { working, asking } = this.host.signal(id);
    const card = board?.cards.get(id);
    if (working) return true;
    if (!(card instanceof TerminalCard)) return false;
    return card.showsChat ? asking : card.state === 'live' && card.quietMs() < QUIET_MS;
  }

  /** Those that would lose something if they were ended. */
  async busy(board: Board | null, nodes: readonly Node[]): Promise<Node[]> {
    const working = nodes.filter((node) => this.isWorking(board, node.id));
    if (working.length > 0 || nodes.length === 0) return working;
    const running = await this.host.runningPrograms(nodes);
    return nodes.filter((node) => running.has(node.id));
  }

  /** Only of a terminal's face: the engine tells the last words of a chat itself. */
  previewOf(board: Board, id: string): string | null {
    const card = board.cards.get(id);
    return card instanceof TerminalCard && !card.showsChat ? previewLine(card.screenLines()) : null;
  }

  /** `also`: other cards that are closed with them. Answers false when the person gave up. */
  async closeTerminals(board: Board, ids: readonly string[], also: readonly string[] = []): Promise<boolean> {
    const nodes = nodesOf(board, ids).filter(({ id }) => !this.under.has(id));
    if (nodes.length === 0) return false;
    for (const { id } of nodes) this.under.add(id);
    try {
      return await this.close(board, nodes, also);
    } finally {
      for (const { id } of nodes) this.under.delete(id);
    }
  }

  private async close(board: Board, nodes: readonly Node[], also: readonly string[]): Promise<boolean> {
    const previews = Object.fromEntries(
      nodes.flatMap(({ id }) => {
        const preview = this.previewOf(board, id);
        return preview === null ? [] : [[id, preview]];
      }),
    );
    const terminals = nodes.map((node) => node.id);
    const busy = await this.busy(board, nodes);
    const choice = busy.length === 0 ? 'stop' : await whatBecomesOf(nodes, busy);
    if (choice === null) return false;
    if (choice === 'discard') {
      this.host.intent(board, { kind: 'discardNodes', nodes: terminals });
      this.archiveCards(board, also);
    } else this.archive(board, [...terminals, ...also], choice === 'keep', previews);
    return true;
  }

  /** Undo and redo take terminals away too. Only a program that runs in one is asked about, not a shell just made. */
  async mayTake(terminals: readonly Node[]): Promise<boolean> {
    if (terminals.some(({ id }) => this.under.has(id))) return false;
    for (const { id } of terminals) this.under.add(id);
    try {
      const running = await this.host.runningPrograms(terminals);
      const busy = terminals.filter(({ id }) => running.has(id));
      return busy.length === 0 || (await mayStop(terminals, busy));
    } finally {
      for (const { id } of terminals) this.under.delete(id);
    }
  }

  taken(board: Board, terminals: readonly Node[]): void {
    if (board.id === this.host.current()) this.tell(board, terminals);
  }

  /** Cards of any kind, without a question. */
  archiveCards(board: Board, ids: readonly string[]): void {
    if (ids.length > 0) this.archive(board, ids, false, {});
  }

  /** An engine that ended right after cards were closed had heard of it or not: only now does the window know. */
  connected(): void {
    const { board, cards = [] } = this.closed ?? {};
    if (board?.store.view.nodes.some(({ id }) => cards.includes(id))) this.host.notice.hide();
  }

  private archive(board: Board, ids: readonly string[], keepRunning: boolean, previews: Previews): void {
    const nodes = nodesOf(board, ids);
    const said = Object.keys(previews).length > 0 && { previews };
    const sent = this.host.intent(board, { kind: 'archiveNodes', nodes: ids, keepRunning, ...said });
    if (sent && board.id === this.host.current() && nodes.length > 0) this.tell(board, nodes);
  }

  private tell(board: Board, nodes: readonly Node[]): void {
    const ids = nodes.map((node) => node.id);
    this.closed = { board, cards: ids };
    const undo = () => this.host.undo(board.id, ids);
    const closed = new Set(ids);
    const leaves = (node: Node) => recruitsOf(board.store.view, node.id).some(({ id }) => !closed.has(id));
    this.host.notice.show(closedText(nodes, nodes.some(leaves)), undo, () => this.host.showHistory());
  }
}

function nodesOf(board: Board, ids: readonly string[]): Node[] {
  const { nodes } = board.store.view;
  return ids.flatMap((id) => nodes.find((node) => node.id === id) ?? []);
}

const isShell = (node: Node): boolean => node.terminal?.agent === 'shell';

/** `leaving`: a Maestro is gone, and agents that it recruited are not. */
function closedText(nodes: readonly Node[], leaving: boolean): string {
  const [first] = nodes;
  const shells = nodes.every(isShell);
  if (nodes.length === 1) {
    const title = first!.title || t('Sem título');
    if (leaving) return t('“%@” foi para o histórico. Os recrutas continuam aqui.', title);
    return shells ? t('“%@” foi fechado.', title) : t('“%@” foi para o histórico.', title);
  }
  if (shells) return t('%lld shells foram fechados.', nodes.length);
  return nodes.every((node) => node.terminal)
    ? t('%lld terminais foram para o histórico.', nodes.length)
    : t('%lld cartões foram para o histórico.', nodes.length);
}

const closeTitle = (nodes: readonly Node[]): string =>
  nodes.length === 1 ? t('Fechar "%@"?', nodes[0]!.title) : t('Fechar %lld terminais?', nodes.length);

async function mayStop(nodes: readonly Node[], busy: readonly Node[]): Promise<boolean> {
  const choice = await ask({
    icon: hicon('archive', 20, 1.6),
    title: closeTitle(nodes),
    message: workingText(nodes, busy),
    name: 'take-terminals',
    buttons: [{ label: t('Fechar e parar'), kind: 'primary', name: 'stop' }],
    cancel: t('Cancelar'),
  });
  return choice === 0;
}

async function whatBecomesOf(
  nodes: readonly Node[],
  busy: readonly Node[],
): Promise<'stop' | 'keep' | 'discard' | null> {
  const shells = nodes.every(isShell);
  const choice = await ask({
    icon: hicon('archive', 20, 1.6),
    title: closeTitle(nodes),
    message: `${workingText(nodes, busy)} ${fateText(nodes.length, shells)}`,
    name: 'close-terminals',
    buttons: [
      { label: shells ? t('Fechar e parar') : t('Arquivar e parar'), kind: 'primary', name: 'stop' },
      {
        label: shells ? t('Fechar e deixar terminar') : t('Arquivar e deixar terminar'),
        kind: 'secondary',
        name: 'keep',
      },
      { label: t('Excluir de vez'), kind: 'danger-secondary', name: 'discard' },
    ],
    cancel: t('Cancelar'),
  });
  return (['stop', 'keep', 'discard'] as const)[choice] ?? null;
}

function workingText(nodes: readonly Node[], busy: readonly Node[]): string {
  if (nodes.length === 1) return t('Ele ainda está trabalhando.');
  return busy.length === 1
    ? t('"%@" ainda está trabalhando.', busy[0]!.title)
    : t('%lld deles ainda estão trabalhando.', busy.length);
}

function fateText(count: number, shells: boolean): string {
  if (shells) {
    return t(
      'Shells não ficam no histórico: fechado, ele some do canvas. Deixando terminar, a sessão continua na lista do servidor.',
    );
  }
  return count === 1
    ? t('O cartão vai para o histórico deste espaço e as conversas continuam salvas: dá para reabrir no mesmo lugar.')
    : t(
        'Os cartões vão para o histórico deste espaço e as conversas continuam salvas: dá para reabrir no mesmo lugar.',
      );
}
