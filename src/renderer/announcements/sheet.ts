// One announcement, to be read.
import {
  announcementButton,
  announcementLocale,
  type Announcement,
  type AnnouncementAction,
  type Block,
  type Run,
} from '../../shared/announcements.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { button, onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { Sheet } from '../ui/sheet.ts';

/**
 * Maps the icon names an announcement can carry to the names icon() takes. A name that is not
 * listed falls back to 'sparkles' where it is looked up.
 */
const ICONS = new Map([
  ['sparkles', 'sparkles'],
  ['person.2', 'users'],
  ['gift', 'gift'],
  ['bolt', 'bolt'],
  ['star', 'star'],
  ['bell', 'bell'],
]);

export interface AnnouncementHost {
  /** The person may be typing when it opens by itself. */
  readonly armMs?: number;
  openLink(address: string): void;
  /** Whether the way leads anywhere in this copy. */
  leads(action: AnnouncementAction): boolean;
  act(action: AnnouncementAction): void;
  closed(): void;
}

/**
 * Wraps from the inside out, so the nesting order is fixed: a bold code run with a link becomes a
 * > strong > code > text. The text goes in as a text node, so markup in an announcement shows as
 * plain characters.
 */
function drawRun({ text, bold, italic, code, link }: Run, openLink: (address: string) => void): Node {
  let node: Node = document.createTextNode(text);
  const within = (el: HTMLElement): void => {
    el.append(node);
    node = el;
  };
  if (code) within(h('code'));
  if (italic) within(h('em'));
  if (bold) within(h('strong'));
  if (link === undefined) return node;
  // The anchor gets no href, so the browser gives it neither focus nor a key; tabIndex, role and
  // the Enter handler supply them.
  const el = h('a');
  el.tabIndex = 0;
  el.role = 'link';
  el.title = link;
  onClick(el, () => openLink(link));
  listen(el, 'keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.stopPropagation(); // it is not the sheet's
    openLink(link);
  });
  within(el);
  return node;
}

function drawBlock(block: Block, openLink: (address: string) => void): HTMLElement {
  const line = (el: HTMLElement, runs: readonly Run[]) => {
    el.append(...runs.map((run) => drawRun(run, openLink)));
    return el;
  };
  if (block.kind === 'paragraph') return line(h('p'), block.runs);
  const el = h('ul');
  el.append(...block.items.map((runs) => line(h('li'), runs)));
  return el;
}

export function showAnnouncement(announcement: Announcement, host: AnnouncementHost): Sheet {
  const language = currentLanguage();
  const { title, blocks } = announcementLocale(announcement, language);
  const offered = announcementButton(announcement, language);
  // Null when no button is offered or its action leads nowhere here; closing is then the only and
  // primary button.
  const way = offered && host.leads(offered.action) ? offered : null;
  const sheet = new Sheet({
    icon: icon(ICONS.get(announcement.icon) ?? 'sparkles', 24, { stroke: 1.6 }),
    title,
    width: 520,
    name: 'announcement',
    ink: true,
    armMs: host.armMs,
    // main is declared further down. The arrow reads it only on submit, so the sheet must not open
    // before main is set.
    onSubmit: () => main.click(),
    onClose: () => host.closed(),
  });
  sheet.el.classList.add('announcement-sheet', 'wrap-title');
  sheet.el.dataset.announcement = announcement.id;
  sheet.titleEl.before(h('div', 'announcement-kicker', t('Novidade')));
  const text = h('div', 'announcement-text');
  text.append(...blocks.map((block) => drawBlock(block, host.openLink)));
  sheet.body.append(text);
  const close = button(t('Fechar'), way ? 'secondary' : 'primary', () => sheet.close(), 'announcement-close');
  // Attached only when way is set, which is what the non-null assertion rests on.
  const act = () => {
    sheet.close();
    host.act(way!.action);
  };
  const main = way ? button(way.label, 'primary primary-action', act, 'announcement-action') : close;
  // Without a way, close and main are the same element, and the Set leaves it in the footer once.
  sheet.footerRight.append(...new Set([close, main]));
  return sheet.open(main);
}
