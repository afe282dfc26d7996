// The chosen conversation: where it stands, its last words, and the ways to go on with it.

import type { Summary } from '../../shared/answers.ts';
import { canChat } from '../../shared/coding-agents.ts';
import type { SessionEntry, TailMessage } from '../../shared/history.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import { conversationAge } from '../base/age.ts';
import { t } from '../base/i18n.ts';
import { agentName, joined } from '../cards/texts.ts';
import { tintIcon } from '../ui/colors.ts';
import { drawn, h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { hicon, icon, workspaceIcon } from '../ui/icons.ts';
import { showMenu } from '../ui/menu.ts';
import { closeButton, emptyNote, sectionTitle } from '../ui/panel.ts';
import { tip } from '../ui/tip.ts';
import { statusLine } from './session-status.ts';

/**
 * What the detail needs from outside: texts and names to draw, and the actions behind its buttons.
 * The sheet's host extends it, so one object serves both.
 */
export interface SessionDetailHost {
  tail(entry: SessionEntry): Promise<readonly TailMessage[]>;
  /** The last line on the screen of its card. */
  openPreview(entry: SessionEntry): string | null;
  placeName(target: Target): string;
  workspaces(): readonly Summary[];
  workspaceName(id: string): string;
  current(): string | null;
  canChat(): boolean;
  goTo(entry: SessionEntry): void;
  resume(entry: SessionEntry, into: string, chat: boolean): void;
  copy(text: string): void;
}

/**
 * `show` takes the entry and fetches its last words once per chosen id; `render` then builds the
 * whole body anew from the fields. Whatever changes a field that is drawn has to call `render`
 * afterwards.
 */
export class SessionDetail {
  readonly el = h('div', 'talk-detail');
  private readonly host: SessionDetailHost;
  private readonly close: () => void;
  private readonly body = h('div', 'talk-body');
  /** The workspace that the person picked for whatever they resume. */
  private picked: string | null = null;
  private entry: SessionEntry | null = null;
  private messages: readonly TailMessage[] = [];
  private loading = false;
  /**
   * What the last drawing was made from, as JSON; `show` compares against it.
   */
  private shown = '';
  /** The entry whose last words are shown, or on their way. */
  private tailOf: string | null = null;

  constructor(host: SessionDetailHost, close: () => void) {
    this.host = host;
    this.close = close;
    this.el.append(closeButton(t('Fechar'), close), this.body);
  }

  /** Runs with every reload of the list: what would look the same stays, with what the person has selected in it. */
  show(entry: SessionEntry | null): void {
    // An open entry counts as the same however its time moves on, since `render` writes no age for
    // it. The workspaces belong to the comparison because the picker and the status line show
    // their names. Without an entry the first part is an empty object.
    const shown = JSON.stringify([
      { ...entry, updated: entry?.status === 'open' || entry?.updated },
      this.host.workspaces(),
    ]);
    // Set even when nothing is redrawn: picking a workspace later renders from this field.
    this.entry = entry;
    // Another id loads its tail and is drawn at once. The same id with changed fields, such as a
    // new title, is drawn again with the messages already held.
    if (entry && this.tailOf !== entry.id) this.loadTail(entry).catch(report);
    else if (shown === this.shown) return;
    this.shown = shown;
    this.render();
  }

  /** Does what most people do with it. */
  open(): void {
    this.el.querySelector<HTMLElement>('.primary')?.click();
  }

  /**
   * Up to its first `await` this runs within `show`, so the drawing that follows there already has
   * the old messages gone and the spinner on.
   */
  private async loadTail(entry: SessionEntry): Promise<void> {
    this.tailOf = entry.id;
    this.loading = true;
    this.messages = [];
    // Stands in for an empty tail: the line on the screen of an open card, else the preview that
    // came with the entry.
    const instead = (entry.status === 'open' && this.host.openPreview(entry)) || entry.preview;
    // Without a conversation id there is nothing to ask for.
    const tail = entry.conversation === null ? [] : await this.host.tail(entry);
    // Another entry was chosen during the wait. Choose a, then b: when the answer for a arrives,
    // `tailOf` is b and the answer is dropped.
    if (this.tailOf !== entry.id) return;
    this.messages = tail.length > 0 ? tail : instead ? [{ mine: false, text: instead }] : [];
    this.loading = false;
    this.render();
  }

  private render(): void {
    const { body, entry, host } = this;
    if (!entry) return body.replaceChildren(emptyNote('sessions', t('Escolha uma conversa.')));
    // No time for an open one, in step with `show`, which ignores changes of it.
    const age = entry.status === 'open' ? t('aberta agora') : t('última %@', conversationAge(entry.updated));
    const what = `${agentName(entry.agent)}${entry.chat ? ' · chat' : ''}`;
    const about = h('div', 'talk-about', joined(what, host.placeName(entry.target), entry.folder, age));
    const top = h('div', 'talk-top');
    top.append(h('div', 'talk-title', entry.title), about, statusLine(entry, host), ...this.actions(entry));
    const end = h('div', 'talk-end');
    const title = sectionTitle(t('O fim da conversa'));
    if (this.loading) title.append(h('span', 'spinner'));
    end.append(title, ...this.messages.map(({ mine, text }) => h('div', mine ? 'bubble mine' : 'bubble', text)));
    // Waits for the end of loading, or the note would stand beside the spinner.
    if (this.messages.length === 0 && !this.loading) {
      end.append(h('div', 'talk-note', t('Nada para mostrar desta conversa.')));
    }
    const note = t('Só o fim é trazido para a prévia; a conversa inteira vem quando você retoma.');
    end.append(h('div', 'talk-note', note));
    body.replaceChildren(top, end);
    // After the body is filled: a box outside the document has no height to scroll by.
    end.scrollTop = end.scrollHeight;
  }

  /**
   * The rows of buttons by status. Each status gives exactly one `primary` button, the one that
   * `open` clicks.
   */
  private actions(entry: SessionEntry): HTMLElement[] {
    const { host } = this;
    const { conversation, status } = entry;
    // An empty list spreads to nothing, so the rows below need no case of their own for a missing
    // id.
    const copy =
      conversation === null
        ? []
        : [action(t('Copiar o id da conversa'), 'copy', 'secondary', () => host.copy(conversation), 'copy')];
    if (status === 'open') {
      const go = () => {
        // The sheet goes first, before the host brings the card into view.
        this.close();
        host.goTo(entry);
      };
      return [line(action(t('Ir para o cartão'), 'arrowRight', 'primary', go, 'go'), ...copy)];
    }
    // Worked out at each drawing; the buttons hold this value until the next one, which is why a
    // pick has to render.
    const into = this.destination(entry);
    const resume = (chat: boolean) => () => {
      // No workspace is listed, so there is nowhere to open a card.
      if (!into) return;
      this.close();
      host.resume(entry, into.id, chat);
    };
    const picker = this.workspacePicker(into);
    // The main way when chat is not to be had, the second one beside it.
    const inTerminal = (kind: string) =>
      action(t('Abrir no terminal'), 'terminal', kind, resume(false), 'resume-terminal');
    if (status === 'archived') {
      const back = action(t('Retomar num cartão'), 'undo', 'primary', resume(entry.chat), 'resume');
      return [line(back, picker), ...(copy.length > 0 ? [line(...copy)] : [])];
    }
    // Both must hold: chat is available in the app, and this agent can do it.
    if (!host.canChat() || !canChat(entry.agent)) {
      return [line(inTerminal('primary'), picker), ...(copy.length > 0 ? [line(...copy)] : [])];
    }
    const inChat = action(t('Retomar no chat'), 'bubbles', 'primary', resume(true), 'resume-chat');
    return [line(inChat, picker), line(inTerminal('secondary'), ...copy)];
  }

  /** The picked one, else where the conversation was, else the workspace on screen. */
  private destination(entry: SessionEntry): Summary | null {
    // The first wish that is still listed wins. With nothing picked, an entry whose workspace is
    // no longer listed and 'w' on screen, it is 'w'. When no wish is listed, the first workspace
    // serves; null means that there are none.
    const { host } = this;
    const listed = host.workspaces();
    const wanted = [this.picked, entry.workspace, host.current()];
    return wanted.map((id) => listed.find((one) => one.id === id)).find((one) => one) ?? listed[0] ?? null;
  }

  private workspacePicker(into: Summary | null): HTMLElement {
    // Reads `el`, which is declared below; that works because it runs on a click, after `el`
    // exists.
    const choose = () =>
      showMenu(
        this.host.workspaces().map(({ id, name }) => ({
          label: name,
          checked: id === into?.id,
          run: () => {
            // Draws directly instead of through `show`, whose comparison knows nothing of the
            // pick.
            this.picked = id;
            this.render();
          },
        })),
        { at: el.getBoundingClientRect(), minWidth: 200, name: 'destination' },
      );
    const el = button('', 'secondary talk-destination', choose, 'destination');
    const ico = drawn('ico', icon(workspaceIcon(into?.icon ?? ''), 14, { stroke: 1.7 }));
    tintIcon(ico, into?.color);
    el.append(ico, h('span', 'cut', t('em %@', into?.name ?? '…')), drawn('', hicon('chevronDown', 11, 2)));
    tip(el, { title: t('O espaço onde o cartão abre') });
    return el;
  }
}

/**
 * `name` is what the tests find the button by, as in `[name=resume-terminal]`.
 */
function action(label: string, symbol: string, kind: string, run: () => void, name: string): HTMLElement {
  const el = button(label, kind, run, name);
  el.prepend(drawn('', hicon(symbol, 12, 2.1)));
  return el;
}

function line(...actions: readonly HTMLElement[]): HTMLElement {
  const el = h('div', 'talk-actions');
  el.append(...actions);
  return el;
}
