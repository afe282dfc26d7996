// What tabs, pane headers and lists of cards show of a card beside its name.

import type { Node, Target } from '../../shared/workspace.ts';
import { workspaceColor } from '../ui/colors.ts';
import type { CardView } from './card.ts';
import { cardHooks } from './card-hooks.ts';
import { CHAT_ICON } from './kinds.ts';
import { tabIcon } from './tab-icon.ts';

/** The card's icon in the colour of its state; it has none of its own while the card is not on the board. */
export function tabCardIcon(node: Node, card: CardView | null, size: number): string {
  const classes = card?.el.classList;
  const drawing = (classes?.contains('chat') ? CHAT_ICON : tabIcon(node))
    .replace(/ width="[^"]*"/, ` width="${size}"`)
    .replace(/ height="[^"]*"/, ` height="${size}"`);
  if (classes?.contains('working')) return painted(drawing, 'var(--running)');
  if (classes?.contains('alert-asking') || classes?.contains('conn-connecting')) {
    return painted(drawing, 'var(--waiting)');
  }
  if (classes?.contains('conn-offline')) return painted(drawing, 'var(--offline)');
  const tint = workspaceColor(node.terminal?.color);
  return tint.startsWith('#') ? tinted(drawing, tint) : painted(drawing, 'var(--muted)');
}

/** Some drawings bring a style of their own. */
const styled = (drawing: string, style: string): string =>
  drawing.includes(' style="')
    ? drawing.replace(' style="', ` style="${style}; `)
    : drawing.replace('<svg', `<svg style="${style}"`);

const painted = (drawing: string, color: string): string => styled(drawing, `color: ${color}`);

/** A colour that the person chose is mixed towards the text until it reads. */
const tinted = (drawing: string, color: string): string =>
  styled(drawing, `--tint: ${color}`).replace('<svg', '<svg class="tinted"');

const targetOf = (node: Node): Target | undefined =>
  node.terminal?.target ?? node.browser?.target ?? node.fileTree?.target;

/** The machine of a card that works on another one. */
export function serverName(node: Node): string | null {
  const target = targetOf(node);
  return target?.kind === 'host' ? cardHooks.placeName(target) : null;
}

/** Host, port and path, without what every address has. */
function shortAddress(address: string): string {
  if (!URL.canParse(address)) return address;
  const { host, pathname } = new URL(address);
  return host + pathname.replace(/\/$/, '');
}

/** Where the card works. */
export function placeText(node: Node): string | null {
  const target = targetOf(node);
  if (!target) return null;
  const folder = node.terminal ? node.terminal.directory || '~' : node.fileTree?.root;
  const within = folder ?? (node.browser?.url && shortAddress(node.browser.url));
  return [cardHooks.placeName(target), within].filter(Boolean).join(' · ');
}
