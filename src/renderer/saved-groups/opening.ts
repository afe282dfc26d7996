// Brings a saved group back onto a canvas. A conversation goes on in one card at a time, so a group that is open already is
// shown where it is, unless the person wants a copy with new conversations.

import { roundedToPoints } from '../../shared/rects.ts';
import { report } from '../../shared/report.ts';
import { parseSavedLive, parseSavedOpened, type SavedGroup, type SavedLive } from '../../shared/saved-groups.ts';
import { t } from '../base/i18n.ts';
import { logged } from '../base/logged.ts';
import { cloudIcon } from '../ui/icons.ts';
import { ask } from '../ui/sheet.ts';
import type { SavedGroupsHost } from './host.ts';

/**
 * showCards() pauses this long between two looks at the board. With 60 looks there are at most 59
 * pauses, so it waits about 2.95 seconds before it makes do with the cards that are there.
 */
const LOOK_MS = 50;
const LOOKS = 60;

export class SavedOpening {
  private readonly host: SavedGroupsHost;
  private readonly closePanel: () => void;
  /** Saved groups that are being opened: a second click does nothing. */
  private readonly underWay = new Set<string>();

  constructor(host: SavedGroupsHost, closePanel: () => void) {
    this.host = host;
    this.closePanel = closePanel;
  }

  /** Without a workspace: into the one on screen. */
  async open(group: SavedGroup, into: string | null = this.host.current()): Promise<void> {
    const { id } = group;
    // The id is marked before the first await, so a second call made in the same tick already
    // finds it. A null workspace means none is on screen, and nothing is asked of the engine.
    if (into === null || this.underWay.has(id)) return;
    this.underWay.add(id);
    try {
      const live = await this.live(id);
      // A null choice is a cancelled question: neither branch below runs.
      const choice = live.workspace === null ? 'open' : await this.askAboutLive(group, live.workspace);
      if (choice === 'show') await this.showCards(live.workspace!, live.nodes);
      else if (choice !== null) await this.place(group, into, choice === 'copy');
    } finally {
      this.underWay.delete(id);
    }
  }

  private async live(id: string): Promise<SavedLive> {
    const reply = await this.host.api.request('savedGroups.live', { id });
    // An error reply or an unreadable one counts as "not open anywhere", so a failed lookup does
    // not keep the group from being opened.
    const live = 'err' in reply ? null : logged('savedGroups.live', () => parseSavedLive(reply.ok));
    return live ?? { workspace: null, nodes: [] };
  }

  private async askAboutLive({ name }: SavedGroup, workspace: string): Promise<'show' | 'copy' | null> {
    const chosen = await ask({
      icon: cloudIcon('bookmark', 20, { stroke: 1.6 }),
      title: t('“%@” já está aberto no %@', name, this.host.workspaceName(workspace)),
      message: t(
        'Abrir de novo poria as mesmas conversas em dois cartões. Uma cópia abre os cartões com conversas novas; o grupo aberto e o salvo não mudam.',
      ),
      name: 'saved-already-open',
      buttons: [
        { label: t('Mostrar o grupo'), kind: 'primary', name: 'show' },
        { label: t('Abrir uma cópia'), kind: 'secondary', name: 'copy' },
      ],
      cancel: t('Cancelar'),
    });
    // The answer is the index of the pressed button, so this order must match `buttons` above: 0
    // shows, 1 copies. Another index gives undefined, which becomes null.
    return (['show', 'copy'] as const)[chosen] ?? null;
  }

  private async place({ id, name }: SavedGroup, workspace: string, asCopy: boolean): Promise<void> {
    const { host } = this;
    this.closePanel();
    host.toast(t('Abrindo “%@”…', name));
    // The visible area means something only on the canvas being looked at. For another workspace
    // `visible` is left out of the request.
    const shown = workspace === host.current() ? host.board(workspace) : null;
    const reply = await host.api.request('savedGroups.open', {
      id,
      workspace,
      ...(asCopy && { asCopy }),
      ...(shown && { visible: roundedToPoints(host.visible(shown)) }),
    });
    // The mark goes once the engine has answered, so the wait for the cards does not hold back
    // another opening of this group. The `finally` in open() covers the ways that end sooner.
    this.underWay.delete(id);
    if ('err' in reply) return host.toast(t('Não deu para abrir: %@', reply.err.msg), 'error');
    const opened = logged('savedGroups.open', () => parseSavedOpened(reply.ok));
    if (!opened) return;
    await this.showCards(opened.workspace, opened.nodes);
    host.cardsToast.show({
      text: asCopy ? t('Cópia de “%@” aberta', name) : t('“%@” aberto', name),
      undo: () => void this.undo(opened.workspace, opened.nodes).catch(report),
    });
  }

  /** The engine's answer may come before the change that brings the cards. */
  private async showCards(workspace: string, nodes: readonly string[]): Promise<void> {
    const { host } = this;
    this.closePanel();
    const board = await host.open(workspace);
    if (!board || nodes.length === 0) return;
    // Reads the store's view anew at each call, since cards may arrive between two looks.
    const there = (): string[] => nodes.filter((id) => board.store.view.nodes.some((node) => node.id === id));
    for (let look = 1; look < LOOKS && there().length < nodes.length; look++) {
      await new Promise((done) => setTimeout(done, LOOK_MS));
    }
    // After the last look the cards that did arrive are shown, even if some are still absent.
    host.show(board, there());
  }

  private async undo(workspace: string, nodes: readonly string[]): Promise<void> {
    // Without a true from settle() the engine is not asked to take anything back.
    if (!(await this.host.settle(nodes))) return;
    const reply = await this.host.api.request('savedGroups.undoOpen', { workspace, nodes });
    if ('err' in reply) {
      this.host.toast(t('Não dá mais para desfazer: os cartões mudaram desde então.'), 'error');
    }
  }
}
