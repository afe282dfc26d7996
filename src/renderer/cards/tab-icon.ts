import { agentIcon, codingAgent } from '../../shared/coding-agents.ts';
import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { icon, terminalIcon } from '../ui/icons.ts';
import { DRAW_TAB_ICON } from '../ui/icons/draw-icons.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { cardHooks } from './card-hooks.ts';

// The glyphs and names of the kinds of cards. All are constant markup.

const BODIES: Record<string, string> = {
  terminal: '<rect x="1.5" y="2.5" width="13" height="11" rx="2.5"/><path d="m4.5 6 2 2-2 2M8.5 10.2h3"/>',
  note: '<path d="M3 3.5A1.5 1.5 0 0 1 4.5 2h5L13 5.5V12.5A1.5 1.5 0 0 1 11.5 14h-7A1.5 1.5 0 0 1 3 12.5zM5.5 7h5M5.5 9h5M5.5 11h3"/>',
  chat: '<path d="M3.5 2.5h9a2 2 0 0 1 2 2v5a2 2 0 0 1-2 2H7l-3.2 2.5v-2.5h-.3a2 2 0 0 1-2-2v-5a2 2 0 0 1 2-2zM4.8 5.8h6.4M4.8 8.3h4"/>',
  browser: '<circle cx="8" cy="8" r="6"/><path d="M2 8h12M8 2c2.3 2.1 2.3 9.9 0 12M8 2c-2.3 2.1-2.3 9.9 0 12"/>',
  file: '<path d="M9.5 2h-5A1.5 1.5 0 0 0 3 3.5v9A1.5 1.5 0 0 0 4.5 14h7a1.5 1.5 0 0 0 1.5-1.5v-7zM9.5 2v3.5H13"/>',
  fileTree:
    '<path d="M1.8 4.3a1.3 1.3 0 0 1 1.3-1.3h2.7l1.5 1.7h5.6a1.3 1.3 0 0 1 1.3 1.3v5.7a1.3 1.3 0 0 1-1.3 1.3H3.1a1.3 1.3 0 0 1-1.3-1.3z"/>',
  cloud: '<path d="M4.7 12.5a2.9 2.9 0 0 1-.3-5.8 3.8 3.8 0 0 1 7.3.7 2.6 2.6 0 0 1-.2 5.1z"/>',
  text: '<path d="M3.5 4.5v-1.5h9v1.5M8 3v10M6.3 13h3.4"/>',
  drawing: '<path d="m3 13 .7-3L10.6 3.1a1.3 1.3 0 0 1 1.9 0l.4.4a1.3 1.3 0 0 1 0 1.9L6 12.3z"/>',
  unknown: '<rect x="2.5" y="2.5" width="11" height="11" rx="2.5" stroke-dasharray="2.5 2"/>',
};

const glyph = (body: string) => drawing(body, 14, { stroke: 1.4, grid: 16 });

export const KIND_ICONS: ReadonlyMap<string, string> = new Map(
  Object.entries(BODIES).map(([kind, body]) => [kind, glyph(body)]),
);

export function kindIcon(kind: string): string {
  if (kind === 'draw') return DRAW_TAB_ICON;
  return KIND_ICONS.get(kind) ?? KIND_ICONS.get('unknown')!;
}

const LABELS: ReadonlyMap<string, string> = new Map([
  ['note', 'Nota'],
  ['text', 'Texto'],
  ['drawing', 'Desenho'],
  ['file', 'Arquivo'],
  ['fileTree', 'Árvore de arquivos'],
  ['browser', 'Portal'],
  ['cloud', 'Nuvem'],
  ['draw', 'Draw'],
]);

export function kindLabel(kind: string): string {
  const label = LABELS.get(kind);
  return label ? t(label) : kind;
}

/** The agent that a terminal's tab shows: the one it was made for, else one that the person started in it. */
export function shownAgent(node: Node): string | null {
  const own = node.terminal?.agent ?? null;
  return codingAgent(own) ?? cardHooks.runningAgent?.(node.id) ?? own;
}

export function tabIcon(node: Node): string {
  const line = { stroke: 1.6 };
  if (node.kind === 'terminal' || node.terminal) {
    return icon(terminalIcon(node.terminal?.icon) ?? agentIcon(shownAgent(node)), 17.5, line);
  }
  if (node.kind === 'note') return icon('scroll', 17.5, line);
  if (node.kind === 'fileTree') return icon('folder', 16.5, line);
  if (node.kind === 'browser') return icon('globe', 15.5, line);
  return kindIcon(node.kind);
}
