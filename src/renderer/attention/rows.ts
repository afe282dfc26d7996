// One line of the panel that tells who waits and who works.
import { reasonText } from '../../shared/alert-reasons.ts';
import type { Summary } from '../../shared/answers.ts';
import { waitingAge } from '../base/age.ts';
import { t } from '../base/i18n.ts';
import { tintIcon } from '../ui/colors.ts';
import { drawn, h } from '../ui/element.ts';
import { icon, workspaceIcon } from '../ui/icons.ts';
import type { CardDirectory, DirectoryCard } from './directory.ts';
import { sinceMs, type AttentionState } from './state.ts';
import { elapsed, workingText } from './texts.ts';

/**
 * Gives alerts and working cards one shape, so that a single function can draw both. Here `since`
 * is a number, while an alert of the engine carries it as text.
 */
export interface BellRow {
  readonly node: string;
  readonly workspace: string;
  readonly kind: 'asking' | 'done' | 'working';
  readonly reason: string;
  readonly text: string;
  /** Milliseconds since 1970; null for a working card whose beginning is not known. */
  readonly since: number | null;
}

/** Alerts, the longest waiting first; then the working cards, those of the shown workspace first. */
export function bellRows(
  state: AttentionState,
  find: CardDirectory['find'],
  current: string | null,
  now = Date.now(),
): BellRow[] {
  // The same `now` serves the sort and the conversion, so an alert whose time does not read gets
  // exactly `now` in both and cannot sort by one moment and show another.
  const alerts = state.oldestFirst(now).map((item): BellRow => ({ ...item, since: sinceMs(item, now) }));
  const working = state.workingCards.flatMap((node): BellRow[] => {
    const workspace = find(node)?.workspace;
    if (workspace === undefined) return []; // not read yet
    const reason = workingText(state.workingStatus(node));
    return [{ node, workspace, kind: 'working', reason, text: '', since: state.workingSince(node) }];
  });
  const away = ({ workspace }: BellRow): number => Number(workspace !== current);
  // With w on screen, a card of w begun at 5, one of w without a beginning and one of x begun at 1
  // come out in just that order: the workspace decides before the time does.
  working.sort(
    (one, other) => away(one) - away(other) || (one.since ?? Infinity) - (other.since ?? Infinity) || 0, // NaN: both unknown
  );
  return [...alerts, ...working];
}

/**
 * A working card shows how long it has run; an alert shows its wait, worked out from its starting
 * time.
 */
export function ageOf({ kind, since }: BellRow, now = Date.now()): string {
  if (since === null) return '';
  return kind === 'working' ? elapsed(now - since) : waitingAge(since, now);
}

export interface RowPlace {
  readonly workspace: Summary | null;
  readonly card: DirectoryCard | null;
  /** In the workspace on screen. */
  readonly isHere: boolean;
  /** The key that opens it; null after the ninth. */
  readonly digit: number | null;
}

/**
 * Keyed by every kind of row, so a new kind does not compile until it has a mark.
 */
const MARKS: Readonly<Record<BellRow['kind'], string>> = {
  asking: 'dot halo waiting',
  done: 'dot halo running',
  working: 'spinner',
};

export function bellRow(row: BellRow, { workspace, card, isHere, digit }: RowPlace): HTMLButtonElement {
  const el = h('button', `now-row ${row.kind}`);
  el.type = 'button';
  el.dataset.key = el.dataset.node = row.node;
  el.dataset.kind = row.kind;
  const where = h('span', 'where');
  if (workspace) {
    const ico = drawn('ico', icon(workspaceIcon(workspace.icon), 12));
    tintIcon(ico, workspace.color);
    where.append(ico, h('span', 'cut', workspace.name));
  }
  // A card in a nameless group still shows that it is in one, under the general word; a card
  // without a group shows nothing here.
  if (card?.group) where.append(h('span', 'cut', `› ${card.groupName ?? t('Grupo')}`));
  if (isHere) where.append(h('span', 'here', t('aqui')));
  el.append(
    h('i', MARKS[row.kind]),
    where,
    h('span', 'number', ageOf(row)),
    h('span', 'what cut', card?.title || t('Cartão')),
  );
  // The fallback depends on the kind: an alert without a readable reason still says why it is
  // listed, while a working card may stay without this line.
  const why = reasonText(row.reason, t) || { asking: t('esperando você'), done: t('Terminou'), working: '' }[row.kind];
  // Empty parts are dropped before joining, so "Perguntou" and "Qual?" give "Perguntou: Qual?",
  // and one part alone gets no colon.
  if (why || row.text) el.append(h('span', 'why', [why, row.text].filter(Boolean).join(': ')));
  if (digit !== null) el.append(h('kbd', '', String(digit)));
  return el;
}
