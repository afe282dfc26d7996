// What the window does for the chat faces of its cards: it answers the pages, and switches cards between chat and terminal.
import { report } from '../../../shared/report.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import { native } from '../../base/native.ts';
import { withKeys } from '../../base/shortcuts.ts';
import type { Board } from '../../canvas/board.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { chatHub } from '../../chat/hub.ts';
import { ChatView } from '../../chat/view.ts';
import { allTerminals } from '../../terminals/all-terminals.ts';
import { TerminalCard } from '../../terminals/card.ts';
import { chatFace } from '../../terminals/face.ts';
import { ChatFiles } from '../../uploads/chat-files.ts';
import type { Parts } from '../parts.ts';

/**
 * What a page sends is not checked on arrival, so each field is unknown until it is read.
 */
type Message = Readonly<Record<string, unknown>>;

/**
 * A field that is missing or of another type becomes an empty string, so the cases below need no
 * checks of their own.
 */
const text = (value: unknown): string => (typeof value === 'string' ? value : '');

export class ChatHost {
  readonly files: ChatFiles;
  private readonly app: Parts<'canvas' | 'events' | 'extras' | 'intents' | 'theme' | 'toasts' | 'uploads'>;

  constructor(app: Parts<'canvas' | 'events' | 'extras' | 'intents' | 'theme' | 'toasts' | 'uploads'>) {
    this.app = app;
    this.files = new ChatFiles(app.uploads, app.toasts.show);
    const { canvas, events, theme } = app;
    // Zoom and undo act on the canvas in view, so they need a card on the current board. A touch
    // or a drop counts on any board and goes through cardOf alone.
    const onScreen = (view: ChatView): TerminalCard | null => {
      const place = this.cardOf(view);
      return place && place.board === canvas.current ? place.card : null;
    };
    // Replaces all the hooks at once, so the hub answers to the ChatHost made last.
    chatHub.hooks = {
      local: (view, type, message) => void this.local(view, type, message).catch(report),
      zoom: (view, deltaY, deltaMode, x, y) => {
        const card = onScreen(view);
        if (card) canvas.view.wheelZoom(card, deltaY, deltaMode, x, y);
      },
      touched: (view) => {
        const place = this.cardOf(view);
        if (place) canvas.use(place.board, place.card.id);
      },
      drop: (view, files) => {
        const card = this.cardOf(view)?.card;
        if (card) void this.files.drop(card, files).catch(report);
      },
      undo: (view, redo) => {
        const card = onScreen(view);
        if (card) canvas.undoFromCard(card, redo);
      },
      refused: (why, isWritten) => app.toasts.show(isWritten ? t('A mensagem não foi enviada: %@', why) : why, 'error'),
    };
    events.on('chat.call', (call) => call, chatHub.call.bind(chatHub));
    app.intents.made.on(({ board, intent }) => {
      // For other intents this is false, and for an unknown node undefined; the instanceof below
      // turns both away.
      const card = intent.kind === 'setChatMode' && board.cards.get(intent.node);
      // on a slow computer the engine may have been asked for the terminal long before, and have refused it
      if (card instanceof TerminalCard && !card.showsChat) card.channel.resume();
    });
    theme.changed.on(() => chatHub.views.forEach((view) => view.showTheme()));
    // Has to come before the loop: the terminals that exist already apply their face again, now
    // that a chat view can be made for them.
    chatFace.make = (node, workspace) => new ChatView(node, workspace);
    for (const card of allTerminals) card.face.apply();
  }

  /** The card that shows this very view, wherever its workspace is. */
  private cardOf(view: ChatView): { board: Board; card: TerminalCard } | null {
    const board = this.app.canvas.boards.get(view.workspace);
    const card = board?.cards.get(view.node);
    // The card must still hold this view. A message from a view that the card has since replaced
    // finds no card, even though workspace and node match.
    return board && card instanceof TerminalCard && card.chat === view ? { board, card } : null;
  }

  private async local(view: ChatView, type: string, message: Message): Promise<void> {
    // May be null when the view's card is gone. Copying, opening a link and the voice cases go on
    // without it; the others check first.
    const place = this.cardOf(view);
    switch (type) {
      case 'copy':
        native().writeClipboard(text(message.text));
        return;
      case 'open':
        // The card gets the link first, and only when the hook does not take it does the browser
        // open it. A false from openExternal means that the link was turned down, which the toast
        // explains.
        if (place && cardHooks.showThere?.(place.card, text(message.url))) return;
        if (!(await native().openExternal(text(message.url)))) {
          this.app.toasts.show(t('Só links http e https abrem no navegador.'));
        }
        return;
      case 'pick':
        if (place) await this.files.pick(place.card);
        return;
      case 'voice':
        this.app.extras.use(({ voice }) => voice.voice.micTapped(view.node));
        return;
      case 'voiceCaret':
        view.voiceCaret = view.pageRect(message);
        return;
      case 'voiceStop':
        // A reason that is missing, empty or not a string counts as 'pause'.
        this.app.extras.use(({ voice }) => voice.voice.pageStopped(view.node, text(message.how) || 'pause'));
        return;
      case 'polish':
        this.app.extras.use(({ voice }) => voice.polishing.chat(view, text(message.text), view.pageRect(message)));
        return;
      case 'terminal':
        if (place) this.setMode(place.board, place.card, false);
        return;
      case 'cancelSwitch':
        // The page is told first that no switch is pending, even if the card is gone. Then the
        // chat mode is sent again, to undo the switch to the terminal.
        view.call('switchPending', false);
        if (place) this.setMode(place.board, place.card, true);
    }
  }

  /** Switches a card to its chat, or back to its terminal. */
  setMode(board: Board, card: TerminalCard, chat: boolean): void {
    const { canvas, intents, toasts } = this.app;
    if (!has('chat')) {
      toasts.show(t('Este motor ainda não tem o chat.'));
      return;
    }
    // Silent, unlike the missing feature above, which affects the whole window and gets a toast.
    if (!card.canChat) return;
    intents.send(board, { kind: 'setChatMode', node: card.id, chat });
    // A card may be switched while its board is in the background; the keyboard then stays where
    // it is.
    if (canvas.current === board && canvas.holds(card)) canvas.focusCard(card);
  }

  /** The card with the keyboard, else the first selected or the active one that has a chat. */
  toggle(): void {
    const board = this.app.canvas.current;
    if (!board) return;
    const withKeyboard = board.terminals.find((card) => card.hasFocus || card.chat?.hasFocus);
    const ids = [withKeyboard?.id, ...board.chosen.selection, board.chosen.activeId];
    // The first candidate that can chat wins. With the keyboard in a, b and c selected and d
    // active, the order is a, b, c, d; if a has no chat, b is switched. Ids that come up twice do
    // no harm, since only the first match is used.
    const card = ids.map((id) => board.cards.get(id ?? '')).find((one) => one instanceof TerminalCard && one.canChat);
    if (card) this.setMode(board, card as TerminalCard, !(card as TerminalCard).showsChat);
    else this.app.toasts.show(withKeys(t('⌘J alterna entre chat e terminal nos cartões do Claude Code e do Codex.')));
  }
}
