// Copies of cards, which the engine makes. The clipboard holds only the id under which the engine keeps the copied cards,
// and the files of attachments for programs outside.

import type { CopiedFiles } from '../../shared/bridge.ts';
import { str, obj } from '../../shared/validate.ts';
import type { Frame } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/api.ts';
import { changeFailure } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import type { Board } from '../canvas/board.ts';
import { copiedFilesNotice } from '../ui/reveal.ts';
import type { Toast } from '../ui/toasts.ts';
import { engineThere } from '../workspaces/engine-state.ts';

export interface CardCopiesHost {
  readonly api: EngineApi;
  readonly toast: Toast;
  ready(): boolean;
  /** What the person sees of the board, in canvas units. */
  visible(board: Board): Frame;
  /** Selects the cards, if the board is still on screen. */
  select(board: Board, ids: readonly string[]): void;
}

export class CardCopies {
  private readonly host: CardCopiesHost;
  /** Who copies and pastes at once means the new copies. */
  private copying: Promise<unknown> = Promise.resolve();

  constructor(host: CardCopiesHost) {
    this.host = host;
  }

  get available(): boolean {
    return has('copyNodes');
  }

  copy(board: Board, ids: readonly string[]): Promise<boolean> {
    const copied = this.write(board, ids);
    this.copying = copied.catch(() => {});
    return copied;
  }

  private async write(board: Board, ids: readonly string[]): Promise<boolean> {
    if (!this.available || ids.length === 0 || !engineThere(this.host)) return false;
    const clip = await this.keep(board, ids);
    if (clip === null) return false;
    const chosen = new Set(ids);
    const files = board.store.view.nodes
      .filter((node) => chosen.has(node.id) && node.kind === 'file')
      .map((node) => ({ workspace: board.id, node: node.id }));
    const written = await native()
      .writeNodesClipboard(clip, files)
      .catch((): CopiedFiles => ({ paths: [], missing: [] }));
    const notice = files.length > 0 && copiedFilesNotice(written.paths, written.missing);
    if (notice) this.host.toast(notice.text, notice.error ? 'error' : 'info');
    return true;
  }

  /** The id under which the engine keeps the cards as they are now. */
  private async keep(board: Board, nodes: readonly string[]): Promise<string | null> {
    const reply = await this.host.api.request('nodes.copy', { workspace: board.id, nodes });
    try {
      if ('ok' in reply) return str(obj(reply.ok, 'result').clip, 'result.clip');
    } catch {
      // an answer without an id is no copy
    }
    this.host.toast('err' in reply ? changeFailure(reply.err) : t('Não deu para copiar os cartões.'), 'error');
    return null;
  }

  async canPaste(): Promise<boolean> {
    return (await this.copied()) !== null;
  }

  private async copied(): Promise<string | null> {
    await this.copying;
    return (this.available && (await native().readNodesClipboard())) || null;
  }

  /** False only when there are no copied cards to paste. */
  async paste(board: Board): Promise<boolean> {
    const clip = await this.copied();
    if (!clip) return false;
    if (!engineThere(this.host)) return true;
    const outcome = await board.store.intent({ kind: 'pasteNodes', clip, visible: this.host.visible(board) });
    if (outcome.status === 'ok' && outcome.created.length > 0) this.host.select(board, outcome.created);
    return true;
  }

  /** The copies lie exactly on their cards, in the order of the ids. */
  async duplicate(board: Board, ids: readonly string[]): Promise<readonly string[]> {
    if (!this.available || ids.length === 0 || !this.host.ready()) return [];
    const outcome = await board.store.intent({ kind: 'duplicateNodes', nodes: [...ids] });
    return outcome.status === 'ok' ? outcome.created : [];
  }
}
