// What the server palette lists: every machine, the places where terminals were closed lately, and the cards that wait for the
// person or work. While something is searched for, all places and the terminals of all workspaces.

import { agentIcon, codingAgent } from '../../shared/coding-agents.ts';
import { beginsWords, fuzzyMatch, wordMatch } from '../../shared/fuzzy.ts';
import type { HistoryCard } from '../../shared/history.ts';
import { machineKey, type Target } from '../../shared/target.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import { choiceInfo } from '../agents/choices.ts';
import type { BellRow } from '../attention/rows.ts';
import { t } from '../base/i18n.ts';
import { terminalIcon } from '../ui/icons.ts';
import { paletteAge } from './age.ts';

export interface PaletteMachine {
  readonly target: Target;
  readonly name: string;
  /** As the server book tells it; this computer is always "connected". */
  readonly state: string;
  readonly group: string | null;
  /** Where new terminals open, when the person has chosen it. */
  readonly folder?: string | null;
}

export interface PaletteData {
  readonly machines: readonly PaletteMachine[];
  /** Those that the window has read. */
  readonly workspaces: readonly Workspace[];
  readonly closed: readonly HistoryCard[];
  /** Who waits for the person or works, in the order in which they count. */
  readonly busy: readonly Pick<BellRow, 'node' | 'kind'>[];
  readonly now: number;
  machineName(target: Target): string;
}

/** What a row leads to: a new terminal on a machine, maybe in a folder, or a terminal that runs already. */
export type Destination =
  | { readonly kind: 'server'; readonly target: Target }
  | { readonly kind: 'recent'; readonly target: Target; readonly folder: string }
  | { readonly kind: 'running'; readonly node: string; readonly workspace: string };

export type PaletteBadge = 'online' | 'connecting' | 'offline' | BellRow['kind'];

export interface PaletteRow {
  readonly id: string;
  readonly to: Destination;
  readonly icon: string;
  readonly title: string;
  readonly detail: string | null;
  /** Which graphemes of the title, a blank and the detail were searched for. */
  readonly lit: readonly number[];
  readonly score: number;
  /** The letters that were searched for are only scattered over it. */
  readonly isLoose: boolean;
  readonly badge: PaletteBadge | null;
  /** The age of a closed terminal, the group or workspace of a running one. */
  readonly trailing: string | null;
}

export interface PaletteSection {
  readonly title: string;
  readonly rows: readonly PaletteRow[];
}

const RECENT_COUNT = 6;

const PRESENCE: ReadonlyMap<string, PaletteBadge> = new Map([
  ['connected', 'online'],
  ['connecting', 'connecting'],
  ['failed', 'offline'],
]);

/** The text that a row shows, and that it is searched by. */
export const rowText = ({ title, detail }: Pick<PaletteRow, 'title' | 'detail'>): string =>
  detail === null ? title : `${title} ${detail}`;

function found(query: string, row: Omit<PaletteRow, 'lit' | 'score' | 'isLoose'>): PaletteRow[] {
  const text = rowText(row);
  const words = wordMatch(query, text);
  const match = words ?? fuzzyMatch(query, text);
  if (!match) return [];
  return [{ ...row, lit: match.positions, score: match.score, isLoose: !words && !beginsWords(text, match) }];
}

function serverRows({ machines }: PaletteData, query: string): PaletteRow[] {
  return machines.flatMap(({ target, name, state, group, folder }) =>
    found(query, {
      id: `server:${machineKey(target)}`,
      to: { kind: 'server', target },
      icon: target.kind === 'local' ? 'laptop' : 'server',
      title: name,
      detail: [group, folder && `› ${folder}`].filter(Boolean).join('  ') || null,
      badge: PRESENCE.get(state) ?? null,
      trailing: null,
    }),
  );
}

/** Each folder of a machine once, as the terminal that was closed there last. */
function recentRows({ closed, machineName, now }: PaletteData, query: string): PaletteRow[] {
  const seen = new Set<string>();
  return closed
    .toSorted((one, other) => other.archivedAt - one.archivedAt)
    .flatMap(({ node: { terminal }, archivedAt }) => {
      if (!terminal) return [];
      const { agent, directory, icon, target } = terminal;
      const folder = directory || '~';
      const id = `recent:${machineKey(target)}:${folder}`;
      if (seen.has(id)) return [];
      seen.add(id);
      return found(query, {
        id,
        to: { kind: 'recent', target, folder },
        icon: terminalIcon(icon) ?? agentIcon(agent),
        title: `${choiceInfo(codingAgent(agent) ?? 'shell').label} · ${machineName(target)}`,
        detail: `› ${folder}`,
        badge: null,
        trailing: paletteAge(archivedAt, now),
      });
    });
}

function runningRows({ workspaces, busy, machineName }: PaletteData, query: string, all: boolean): PaletteRow[] {
  const cards = new Map<string, { readonly node: Node; readonly workspace: Workspace }>();
  for (const workspace of workspaces) {
    for (const node of workspace.nodes) {
      if (!cards.has(node.id)) cards.set(node.id, { node, workspace }); // one just moved may still stand in its old workspace
    }
  }
  const kinds = new Map(busy.map(({ node, kind }) => [node, kind]));
  const listed = all ? new Set([...kinds.keys(), ...cards.keys()]) : kinds.keys();
  return [...listed].flatMap((id) => {
    const { node, workspace } = cards.get(id) ?? {};
    if (!node?.terminal || !workspace) return [];
    const { title, group, terminal } = node;
    return found(query, {
      id: `running:${id}`,
      to: { kind: 'running', node: id, workspace: workspace.id },
      icon: terminalIcon(terminal.icon) ?? agentIcon(terminal.agent),
      title: `${title || t('Sem título')} · ${machineName(terminal.target)}`,
      detail: terminal.directory ? `› ${terminal.directory}` : null,
      badge: kinds.get(id) ?? null,
      trailing: group ? workspace.groups[group] || t('Grupo') : workspace.name,
    });
  });
}

export function paletteSections(data: PaletteData, query: string): PaletteSection[] {
  const isSearch = query.trim() !== '';
  const recent = recentRows(data, query);
  const sections = [
    { title: t('Servidores'), rows: serverRows(data, query) },
    { title: t('Recentes'), rows: isSearch ? recent : recent.slice(0, RECENT_COUNT) },
    { title: t('Rodando agora'), rows: runningRows(data, query, isSearch) },
  ];
  // scattered letters are a last resort: they would stand above the word itself in a later section
  const hasWords = sections.some(({ rows }) => rows.some((row) => !row.isLoose));
  return sections
    .map(({ title, rows }) => {
      const kept = hasWords ? rows.filter((row) => !row.isLoose) : rows;
      return { title, rows: isSearch ? kept.toSorted((one, other) => other.score - one.score) : kept };
    })
    .filter(({ rows }) => rows.length > 0);
}
