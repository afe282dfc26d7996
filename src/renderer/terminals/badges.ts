// The small pills behind a terminal card's title: what is special about it.

import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { WORKSPACE_COLORS } from '../ui/colors.ts';
import { h } from '../ui/element.ts';
import { maestroIcon, setupIcon } from '../ui/icons.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { lucide } from '../ui/icons/lucide.ts';
import { markup } from '../ui/markup.ts';

export interface TerminalBadge {
  readonly text: string;
  readonly icon: string;
  readonly color: string;
  readonly detail: string;
}

/** The account that a card's agent runs in; filled by the window's controller. */
export const accountBadgeHook: { badge(node: Node): TerminalBadge | null } = { badge: () => null };

/** Further badges, of agents that run outside the app; filled by their controller. */
export const badgeHooks: { extra(node: Node): readonly TerminalBadge[] } = { extra: () => [] };

/**
 * Builds the list in a fixed order: pin, Maestro, role, account, then whatever the extra hook
 * adds. A node without a terminal gets none, and the hooks are not asked.
 */
export function terminalBadges(node: Node): TerminalBadge[] {
  const { terminal } = node;
  if (!terminal) return [];
  const badges: TerminalBadge[] = [];
  if (node.pinned && node.group !== null) {
    const detail = t('Fixado no grupo: um clique no grupo na barra de grupos abre este cartão depois dos alertas.');
    badges.push({ text: t('Fixado'), icon: 'pin', color: 'gray', detail });
  }
  if (terminal.maestro) {
    const detail = t(
      'Modo Maestro: este agente decide quando dividir o trabalho, cria terminais ligados a ele, dá papéis e dirige o time.',
    );
    badges.push({ text: 'Maestro', icon: 'wand', color: 'accent', detail });
  }
  if (terminal.role) {
    const { name, color, instructions } = terminal.role;
    badges.push({ text: name, icon: 'role', color, detail: instructions });
  }
  // Until the hook is filled it gives null, so no account shows.
  const account = accountBadgeHook.badge(node);
  if (account) badges.push(account);
  return [...badges, ...badgeHooks.extra(node)];
}

/**
 * Covers all four fields, so a role whose instructions alone changed gives another key although
 * its pill looks the same.
 */
export const badgesKey = (badges: readonly TerminalBadge[]): string =>
  badges.map(({ icon, color, text, detail }) => [icon, color, text, detail].join(':')).join('|');

/**
 * Two names become CSS variables, so 'accent' gives `var(--accent)`. Others are looked up in the
 * palette, and an unknown one falls back to gray, which must therefore stay in it.
 */
export function badgeColor(name: string): string {
  if (name === 'accent' || name === 'waiting') return `var(--${name})`;
  return WORKSPACE_COLORS.get(name) ?? WORKSPACE_COLORS.get('gray')!;
}

const PERSON_WITH_KEY =
  '<path d="M11 15H7a4 4 0 0 0-4 4v2"/><circle cx="9" cy="7" r="4"/>' +
  '<circle cx="16" cy="20" r="2"/><path d="m17.5 18.500 4.500-4.500M20 16l1.500 1.500"/>';

function badgeIcon(name: string): string {
  switch (name) {
    case 'plug':
      return setupIcon('plug', 11, { stroke: 1.6 });
    case 'wandStars':
      return setupIcon('wandStars', 12, { stroke: 1.4 });
    case 'wand':
      return maestroIcon('wand', 11, { stroke: 1.4 });
    case 'pin':
      return drawing(lucide.pin, 11);
    case 'account':
      return drawing(PERSON_WITH_KEY, 11);
    // 'role' has no case of its own and lands here, as does any unknown name.
    default:
      return maestroIcon('idCard', 11, { stroke: 1.6 });
  }
}

/**
 * Replaces all pills at once, so nothing of an earlier drawing stays.
 */
export function renderBadges(container: HTMLElement, badges: readonly TerminalBadge[]): void {
  container.replaceChildren(
    ...badges.map(({ text, icon, color, detail }) => {
      const pill = h('span', 'badge');
      pill.dataset.badge = text;
      pill.dataset.icon = icon;
      pill.style.setProperty('--badge', badgeColor(color));
      if (detail.trim() !== '') pill.title = detail;
      // Must come before the text is appended, since setting `innerHTML` wipes what the pill
      // holds.
      pill.innerHTML = markup(badgeIcon(icon));
      // A string given to `append` becomes a text node, so a role named '<b>x</b>' shows those
      // very signs instead of bold type.
      pill.append(text);
      return pill;
    }),
  );
  // Set at every drawing, so a container hidden by an empty list shows again with the next badge.
  container.hidden = badges.length === 0;
}
