// The rows of the history's panel: a closed card, and a Maestro's round.

import type { Summary } from '../../shared/answers.ts';
import type { HistoryCard, MaestroRound } from '../../shared/history.ts';
import type { Target } from '../../shared/target.ts';
import { conversationAge } from '../base/age.ts';
import { t } from '../base/i18n.ts';
import { tabIcon } from '../cards/tab-icon.ts';
import { joined, noteLine, terminalLine } from '../cards/texts.ts';
import { drawn, h } from '../ui/element.ts';
import { iconButton } from '../ui/forms.ts';
import { hicon } from '../ui/icons.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';
import { maestroPill, pill, rolePill } from '../ui/panel.ts';

/**
 * What the rows call back into. They change nothing themselves; each button and menu entry ends in
 * one of these.
 */
export interface RowsHost {
  /** The workspaces that a card may come back to instead. */
  others(): readonly Summary[];
  placeName(target: Target): string;
  /**
   * `into` is the id of another workspace. The row's own button leaves it out; only the "Reabrir
   * em" submenu gives it.
   */
  reopen(ids: readonly string[], into?: string): void;
  reopenRound(round: MaestroRound): void;
  rename(card: HistoryCard): void;
  forget(card: HistoryCard): void;
  stop(card: HistoryCard): void;
}

/**
 * Returns the text column next to the row because callers add their further lines to that column,
 * below the title and age made here.
 */
function rowOf(mark: string, title: string, closedAt: number, now: number): { el: HTMLElement; text: HTMLElement } {
  const el = h('div', 'history-row');
  const text = h('div', 'history-text');
  const head = h('div', 'history-line');
  head.append(h('span', 'history-title cut', title), h('span', 'history-age', conversationAge(closedAt, now)));
  text.append(head);
  el.append(drawn('history-mark', mark), text);
  return { el, text };
}

/**
 * `running` is decided by the caller and changes only the actions: a running card gets a spinner
 * and a stop button, any other a single reopen button. The menu follows in both cases.
 */
export function cardRow(host: RowsHost, card: HistoryCard, running: boolean, now: number): HTMLElement {
  const { node, preview, role } = card;
  const { terminal } = node;
  // `||` and not `??`, so that an empty title also gets the substitute.
  const { el, text } = rowOf(tabIcon(node), node.title || t('Sem título'), card.archivedAt, now);
  // HistoryPanel finds the row again by this id when it restores the keyboard after a redraw.
  el.dataset.node = node.id;
  if (terminal)
    text.append(
      h(
        'div',
        'history-about cut',
        terminalLine(terminal, (target) => host.placeName(target)),
      ),
    );
  // The note's text stands in only when the preview is null or undefined. An empty preview is
  // kept, and then no line is added.
  const shown = preview ?? noteLine(node);
  if (shown) text.append(h('div', 'history-preview', shown));

  const actions = h('div', 'history-actions');
  // The label varies, but the action name stays 'reopen' whether the card runs or not.
  const reopen = (label: string) => pill(label, () => host.reopen([node.id]), { name: 'reopen' });
  if (running) {
    const state = h('span', 'history-running');
    state.append(h('span', 'spinner'), t('rodando'));
    actions.append(
      state,
      reopen(t('Ver agora')),
      pill(t('Parar'), () => host.stop(card), { name: 'stop' }),
    );
  } else {
    // Covers a card without a terminal, a terminal without an agent and the agent 'shell'. Any
    // other agent gets the label about the same place.
    const isPlain = !terminal?.agent || terminal.agent === 'shell';
    actions.append(reopen(isPlain ? t('Abrir de novo') : t('Reabrir no mesmo lugar')));
  }
  const more = iconButton(hicon('ellipsis', 14, 2), { title: t('Mais') }, (button) =>
    showMenu(menuOf(host, card), { at: button.getBoundingClientRect(), name: 'history-card' }),
  );
  actions.append(more);
  if (role) actions.append(rolePill(role.name, role.color));
  if (card.maestro) actions.append(maestroPill());
  text.append(actions);
  return el;
}

/**
 * Built anew on each click, so it lists the workspaces as they are then. The submenu reuses that
 * same list.
 */
function menuOf(host: RowsHost, card: HistoryCard): MenuEntry[] {
  const others = host.others();
  const into = (): MenuEntry[] =>
    others.map(({ id, name }) => ({ label: name, run: () => host.reopen([card.node.id], id) }));
  // With no other workspace the entry is left out rather than shown with an empty submenu.
  return [
    { label: t('Renomear…'), run: () => host.rename(card) },
    ...(others.length > 0 ? [{ label: t('Reabrir em'), name: 'reopen-in', submenu: into }] : []),
    'separator',
    { label: t('Esquecer'), danger: true, run: () => host.forget(card) },
  ];
}

/** `cards` are its rows, while they are shown. */
export function roundRow(
  host: RowsHost,
  round: MaestroRound,
  cards: readonly HTMLElement[] | null,
  toggle: () => void,
  now: number,
): HTMLElement {
  const { maestro, recruits } = round;
  const { terminal, title } = maestro.node;
  const { el, text } = rowOf(hicon('wand', 15, 1.7), t('Rodada de %@', title), maestro.archivedAt, now);
  // Only exactly 1 takes the singular: 2 recruits read "Maestro + 2 recrutas", and 0 would use the
  // plural too.
  const size = recruits.length === 1 ? t('Maestro + 1 recruta') : t('Maestro + %lld recrutas', recruits.length);
  // The prefix keeps the round apart from the maestro's own card, which is also a row while the
  // round is open: 'round:m' beside 'm'.
  el.dataset.node = `round:${maestro.node.id}`;
  // An empty directory is shown as '~'. Without a terminal the line holds just the size.
  const place = terminal ? [host.placeName(terminal.target), terminal.directory || '~'] : [];
  text.append(h('div', 'history-about cut', joined(size, ...place)));
  if (maestro.preview) text.append(h('div', 'history-preview', t('Maestro: “%@”', maestro.preview)));
  const actions = h('div', 'history-actions');
  actions.append(
    pill(t('Retomar a rodada'), () => host.reopenRound(round), { name: 'round' }),
    pill(cards ? t('Esconder os cartões') : t('Ver os cartões'), toggle, { name: 'round-cards' }),
  );
  text.append(actions);
  // A folded round is the bare row; an open one is wrapped so that its cards follow the row inside
  // one element.
  if (!cards) return el;
  const whole = h('div', 'history-round');
  whole.append(el, ...cards);
  return whole;
}
