// The cards of the window as the voice sees them: which take dictation, and what is called what around them.
import { agentTraits, codingAgent, CODING_AGENTS } from '../../shared/coding-agents.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { CardView } from '../cards/card.ts';
import type { ChatView } from '../chat/view.ts';
import { NoteCard } from '../notes/card.ts';
import { TerminalCard } from '../terminals/card.ts';
import type { TargetKind, VoiceTarget } from './target.ts';

/** Names that every transcription should get right. */
const PRODUCTS = [...CODING_AGENTS.map((agent) => agentTraits(agent).label), 'Gemini', 'Kestrun'];

/** The folders that a path ends with, without those too short to be names. */
export function folderNames(directory: string | null | undefined): string[] {
  const names = (directory ?? '').split(/[\\/]+/).filter((part) => [...part].length > 2);
  return names.slice(-3);
}

function kindOf(card: CardView): TargetKind | null {
  if (card instanceof NoteCard) return 'note';
  if (!(card instanceof TerminalCard)) return null;
  if (card.showsChat) return 'chat';
  return codingAgent(card.node.terminal?.agent) ? 'agentTerminal' : 'shell';
}

export class VoiceCards {
  private readonly canvas: Canvas;
  private readonly servers: () => readonly { readonly name: string }[];

  constructor(canvas: Canvas, servers: () => readonly { readonly name: string }[]) {
    this.canvas = canvas;
    this.servers = servers;
  }

  /** Where a dictation into that card writes; null for a card that takes none. */
  resolve(node: string): VoiceTarget | null {
    const { current, boards } = this.canvas;
    const board = [current, ...boards.values()].find((one) => one?.cards.has(node));
    const card = board?.cards.get(node);
    const kind = card && kindOf(card);
    return board && kind ? { node, workspace: board.id, kind, title: card.node.title || t('Sem título') } : null;
  }

  card({ node, workspace }: VoiceTarget): CardView | null {
    return this.canvas.boards.get(workspace)?.cards.get(node) ?? null;
  }

  /** The target's card when the workspace on screen holds it. */
  shownCard(target: VoiceTarget): CardView | null {
    return this.canvas.current?.id === target.workspace ? this.card(target) : null;
  }

  note(target: VoiceTarget): NoteCard | null {
    const card = this.card(target);
    return card instanceof NoteCard && card.editable ? card : null;
  }

  /** Only while it can be typed into. */
  terminal(target: VoiceTarget): TerminalCard | null {
    const card = this.card(target);
    return card instanceof TerminalCard && card.state === 'live' ? card : null;
  }

  chat(target: VoiceTarget): ChatView | null {
    const card = this.card(target);
    return card instanceof TerminalCard ? card.chat : null;
  }

  /** The one selected card, else the one with the keyboard. */
  chosen(): string | null {
    const board = this.canvas.current;
    if (!board) return null;
    const [selected] = board.chosen.selection.size === 1 ? board.chosen.selection : [];
    if (selected !== undefined && this.resolve(selected)) return selected;
    return [...board.cards.values()].find(hasKeyboard)?.id ?? null;
  }

  /** The note on screen that the person writes in. */
  noteWithKeyboard(): NoteCard | null {
    const cards = this.canvas.current?.cards.values() ?? [];
    return [...cards].find((card): card is NoteCard => card instanceof NoteCard && card.hasFocus) ?? null;
  }

  /** What the person may call by its name near this target. */
  context(target: VoiceTarget): string[] {
    const board: Board | undefined = this.canvas.boards.get(target.workspace);
    const node = board?.cards.get(target.node)?.node;
    const { name = '', nodes = [] } = board?.store.view ?? {};
    return [
      target.title,
      ...folderNames(node?.terminal?.directory),
      name,
      ...nodes.map(({ title }) => title),
      ...this.servers().map((server) => server.name),
      ...PRODUCTS,
    ];
  }
}

const hasKeyboard = (card: CardView): boolean =>
  (card instanceof TerminalCard && (card.hasFocus || card.chat?.hasFocus === true)) ||
  (card instanceof NoteCard && card.hasFocus);
