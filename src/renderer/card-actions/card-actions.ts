// What the person does with single cards, from their menu or a bar: each action asks the engine one thing and tells the
// outcome, or sends one change.

import { namesByAI } from '../../shared/coding-agents.ts';
import { isCard } from '../../shared/folders.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import type { Target } from '../../shared/target.ts';
import { fieldsOf, strings } from '../../shared/validate.ts';
import { FileCard } from '../attachments/card.ts';
import type { EngineApi } from '../base/api.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import type { Board } from '../canvas/board.ts';
import type { Intents } from '../canvas/intents.ts';
import type { CardView } from '../cards/card.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { terminalFolder } from '../terminals/folder.ts';
import { showInFolder } from '../ui/open-guard.ts';
import type { Toast } from '../ui/toasts.ts';

export interface CardActionsHost {
  readonly api: EngineApi;
  readonly intents: Intents;
  readonly toast: Toast;
  /** The card on screen looks different now, and so may the bars around the canvas. */
  looked(card: TerminalCard): void;
}

const place = ({ workspaceId: workspace, id: node }: TerminalCard) => ({ workspace, node });

export class CardActions {
  private readonly host: CardActionsHost;

  constructor(host: CardActionsHost) {
    this.host = host;
  }

  /** The tasks agent gives the card a short name from what the person wrote in it. */
  async nameByAI(card: TerminalCard): Promise<void> {
    if (card.naming) return;
    card.setNaming(true, true);
    this.host.looked(card);
    const reply = await this.host.api.request('terminal.name', place(card));
    const { terminal } = card.node;
    card.setNaming(has('chatNaming') && terminal !== undefined && namesByAI(terminal), false);
    this.host.looked(card);
    if ('err' in reply && reply.err.code === 'empty')
      this.host.toast(reply.err.msg); // the person has not written yet
    else if (this.succeeded(reply)) this.host.toast(t('Renomeado para «%@»', textOf(reply.ok, 'title')));
  }

  async copyResumeCommand(card: TerminalCard): Promise<void> {
    const reply = await this.host.api.request('terminal.resumeCommand', place(card));
    if (!this.succeeded(reply)) return;
    const line = textOf(reply.ok, 'line');
    if (line === '') return this.host.toast(t('Este terminal não tem uma sessão para abrir fora do Kestrun.'));
    const machine = cardHooks.placeName(card.target);
    const told = t('Comando copiado: cole num terminal de %@ (SSH, Termius…) para abrir este cartão lá.', machine);
    this.copy(line, told);
  }

  async copyFolderPath(card: TerminalCard): Promise<void> {
    const { target } = card;
    const shown = await terminalFolder(this.host.api, card);
    if (!shown) return this.host.toast(t('Não consegui ler a pasta deste terminal.'));
    const folder = await this.wholePath(target, shown);
    const local = target.kind === 'local';
    const machine = cardHooks.placeName(target);
    this.copy(folder, local ? t('Caminho copiado: %@', folder) : t('Caminho copiado (em %@): %@', machine, folder));
  }

  /** Where a chat was opened stands as the person wrote it. */
  private async wholePath(target: Target, folder: string): Promise<string> {
    if (!folder.startsWith('~') || !has('files')) return folder;
    const reply = await this.host.api.request('files.resolve', { target, paths: [folder] });
    return 'ok' in reply ? (strings(fieldsOf(reply.ok).paths, 'result.paths')[0] ?? folder) : folder;
  }

  async copySessionID(node: string): Promise<void> {
    const reply = await this.host.api.request('attention.session', { node });
    if (!this.succeeded(reply)) return;
    const session = textOf(reply.ok, 'session');
    if (session) return this.copy(session, t('ID da sessão copiado: %@', session));
    this.host.toast(t('Não achei o ID da sessão deste cartão (o agente ainda não salvou a conversa).'));
  }

  async copyAlertDiagnostic(node: string): Promise<void> {
    const reply = await this.host.api.request('attention.diagnostic', { node });
    if (this.succeeded(reply)) this.copy(textOf(reply.ok, 'text'), t('Diagnóstico dos alertas copiado'));
  }

  /** Whether what the card shows lies on this computer. */
  canReveal({ node }: CardView): boolean {
    return node.file ? has('attachments') : node.fileTree?.target.kind === 'local';
  }

  /** Shows the card's file, or the folder of a tree, where it lies. */
  async reveal(card: CardView): Promise<void> {
    const root = card.node.fileTree?.root;
    if (root !== undefined) return void (await showInFolder(root));
    if (!(card instanceof FileCard)) return;
    const { ok, missing, folder = '' } = await native().revealAttachment(card.workspaceId, card.id);
    if (missing) this.host.toast(t('“%@” não está mais neste computador: %@', missing, folder), 'error');
    else if (!ok) this.host.toast(t('Não deu para abrir o arquivo.'), 'error');
  }

  /** Those of the cards whose content can be covered. */
  blurrable(board: Board, ids: Iterable<string>): string[] {
    return has('blur') ? [...ids].filter((id) => isCard(board.cards.get(id)?.node)) : [];
  }

  allBlurred(board: Board, ids: readonly string[]): boolean {
    return ids.every((id) => board.cards.get(id)?.blurred);
  }

  toggleBlur(board: Board, ids: Iterable<string>): void {
    const nodes = this.blurrable(board, ids);
    if (nodes.length === 0) return;
    this.host.intents.send(board, { kind: 'setBlurred', nodes, blurred: !this.allBlurred(board, nodes) });
  }

  private copy(text: string, told: string): void {
    native().writeClipboard(text);
    this.host.toast(told);
  }

  /** Tells a refusal in the engine's own words. */
  private succeeded(reply: EngineReply): reply is { ok: unknown } {
    if ('err' in reply) this.host.toast(reply.err.msg, 'error');
    return 'ok' in reply;
  }
}

function textOf(answer: unknown, field: string): string {
  const value = (answer as Readonly<Record<string, unknown>> | null)?.[field];
  return typeof value === 'string' ? value : '';
}
