// Steps in a row, folded into one line that says what they did. The engine decides which steps form a group.
import { capital } from '../../src/shared/capital.ts';
import type { ChatGroup, ChatItem } from '../../src/shared/chat.ts';
import { el, icon, present, spinner, wrap } from '../element.ts';
import { state } from '../state.ts';
import { activityWords, doneWords, small } from '../steps.ts';
import { t, type Piece } from '../texts.ts';
import { lineCounts } from '../tools/diff.ts';
import { containerFor, elements, place, positionOf, setPosition } from './places.ts';
import { isOpen, setOpen } from './row.ts';

interface GroupView {
  readonly el: HTMLElement;
  readonly line: HTMLButtonElement;
  readonly steps: HTMLElement;
}

const views = new Map<string, GroupView>();

export const forgetGroups = (): void => views.clear();

type Place = Pick<ChatItem, 'pos' | 'parent'>;

/** The group's box for steps; the group is made when the page does not have it. */
export const groupSteps = (id: string, at: Place): HTMLElement => viewOf(id, at).steps;

function viewOf(id: string, at: Place): GroupView {
  const known = views.get(id);
  if (known?.el.isConnected) return known;
  const line = el('button', 'group-line');
  line.type = 'button';
  const steps = el('div', 'group-steps');
  const view = { el: wrap('div', 'group', line, steps), line, steps };
  view.el.dataset.group = id;
  setPosition(view.el, at.pos);
  view.el.classList.toggle('open', isOpen(id));
  line.addEventListener('click', () => {
    view.el.classList.toggle('open', setOpen(id, !isOpen(id)));
    line.ariaExpanded = String(isOpen(id));
  });
  views.set(id, view);
  place(containerFor(at), view.el);
  drawLine(id);
  return view;
}

function drawLine(id: string): void {
  const view = views.get(id);
  if (!view) return;
  const group: Partial<ChatGroup> = state.groups.get(id) ?? { live: { kind: 'think' } };
  const { did = [], failed, denied, added, removed, title = '' } = group;
  const parts: Piece[] = [did.length > 0 && el('span', 'group-label', doneWords(did)), ...progress(group)];
  const tell = (className: string, text: string) =>
    parts.push(el('span', className, parts.some(Boolean) ? `· ${text}` : text));
  if (failed) tell('fault', failed === 1 ? t('1 falhou') : t('{0} falharam', failed));
  if (denied) tell('denied', denied === 1 ? t('1 negado') : t('{0} negados', denied));
  if (added || removed) parts.push(lineCounts({ added: added ?? 0, removed: removed ?? 0 }));
  view.line.replaceChildren(...present(parts), icon('chev'));
  view.line.title = title;
  view.line.ariaExpanded = String(isOpen(id));
}

function progress({ did = [], live: now, waiting }: Partial<ChatGroup>): Piece[] {
  const live = now && small(activityWords(now));
  const dot = (text: string): string => (did.length > 0 ? `· ${text}` : capital(text));
  if (waiting) {
    const words = [live, t('esperando você')].filter((text) => text).join(' · ');
    return [el('span', 'waits', dot(words))];
  }
  return live ? [el('span', 'shimmer', dot(live)), spinner()] : [];
}

/** Takes the group's new record, and puts its steps into the order of that record. */
export function applyGroup(group: ChatGroup): void {
  const { id, parent, members } = group;
  state.groups.set(id, group);
  if (!views.has(id) && !members.some((member) => elements.has(member))) return; // it comes in with its steps
  const { steps } = viewOf(id, { parent });
  drawLine(id);
  const drawn = members.map((member) => elements.get(member)).filter((step) => step?.parentElement === steps);
  const inOrder = drawn.every((step, index) => step === steps.children[index]);
  if (!inOrder && drawn.length === steps.childElementCount) steps.append(...drawn.map((step) => step!));
}

/** A group that still holds steps stays in the page. */
export function removeGroup(id: string): void {
  const view = views.get(id);
  state.groups.delete(id);
  views.delete(id);
  if (view?.steps.childElementCount === 0) view.el.remove();
}

/** A group that begins in an earlier part goes to where its first step is, even when it was drawn with a later one. */
export function moveToFirstStep(id: string, before: number): void {
  const view = views.get(id);
  const pos = state.items.get(id)?.pos;
  const parent = state.groups.get(id)?.parent;
  if (!view || typeof pos !== 'number' || pos >= before) return;
  const container = containerFor({ parent });
  if (view.el.parentElement === container && positionOf(view.el) === pos) return;
  setPosition(view.el, pos);
  place(container, view.el);
}
