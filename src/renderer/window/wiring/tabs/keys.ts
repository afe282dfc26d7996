// What shortcuts and commands mean while a workspace shows as tabs.

import type { KeyAction } from '../../../../shared/keymap.ts';
import { tabGroupSummaries, tabsGroupForNumber } from '../../../../shared/tabs.ts';
import { t } from '../../../base/i18n.ts';
import type { PaneDirection } from '../../../tabs/screen.ts';
import type { PaletteCommand } from '../../../ui/palette.ts';
import type { Parts } from '../../parts.ts';
import { newTab } from './actions.ts';
import type { TabsMode } from './mode.ts';

/** They belong to the canvas: here they do nothing. */
const CANVAS_KEYS: ReadonlySet<KeyAction['kind']> = new Set([
  'zoomIn',
  'zoomOut',
  'zoomFit',
  'zoomActual',
  'focusMode',
  'standardMode',
  'organize',
  'organizeReading',
  'connect',
  'folderToggle',
  'focusSelected',
  'zoomSelection',
  'group',
  'ungroup',
]);

/** False when the key means what it means on the canvas. */
export function tabsKey(
  app: Parts<'canvas' | 'extras' | 'intents' | 'preferences' | 'terminals' | 'tools'>,
  mode: TabsMode,
  action: KeyAction,
): boolean {
  // Without a board in the tabs mode the answer is false, and the key keeps its canvas meaning.
  const { board, screen } = mode;
  if (!board) return false;
  switch (action.kind) {
    case 'focusTerminal':
      screen.activateNumber(action.index);
      return true;
    case 'adjacentNode':
      screen.step(action.step);
      return true;
    // A number without a group selects nothing, yet the key still counts as handled, so it does
    // not fall through to the canvas.
    case 'goToGroup': {
      const group = tabsGroupForNumber(board.store.view, action.index);
      if (group !== null) mode.selectGroup(group);
      return true;
    }
    // Deleting here means closing the current tab.
    case 'deleteSelected':
      screen.closeCurrent();
      return true;
    case 'goToCard':
      screen.goToPane(action.direction);
      return true;
    case 'newNote':
      newTab(app, 'note');
      return true;
    // Canvas keys are swallowed by answering true without acting. All remaining kinds answer false
    // and are left to the caller.
    default:
      return CANVAS_KEYS.has(action.kind);
  }
}

/**
 * Ids of palette commands, which are named differently from the keys above: 'fit' here is
 * 'zoomFit' there. A new canvas action may need an entry in both sets.
 */
const CANVAS_COMMANDS: ReadonlySet<string> = new Set([
  'organize',
  'organizeReading',
  'focusSelected',
  'zoomSelection',
  'fit',
  'zoomIn',
  'zoomOut',
  'actual',
  'group',
  'ungroup',
  'folder',
  'connect',
  'focusMode',
  'standardMode',
]);

/**
 * Prefix of the commands that go to one group. The plain 'group' command lacks the hyphen and is
 * left out through the set instead.
 */
const GROUP = 'group-';

/** The palette's commands; those of the canvas alone are left out. */
export function tabsCommands(
  app: Parts<'canvas' | 'extras' | 'intents' | 'preferences' | 'terminals' | 'tools'>,
  mode: TabsMode,
  commands: readonly PaletteCommand[],
): PaletteCommand[] {
  const { board, screen } = mode;
  // A copy, so that the caller gets an array of its own in this case too.
  if (!board) return [...commands];
  const go = (direction: PaneDirection) => () => screen.goToPane(direction);
  // Commands that keep their entry in the palette but act on tabs instead of the canvas.
  const runs = new Map<string, () => void>([
    ['newNote', () => newTab(app, 'note')],
    ['newTree', () => newTab(app, 'tree')],
    ['newPortal', () => newTab(app, 'portal')],
    ['newDraw', () => newTab(app, 'draw')],
    ['cardLeft', go('left')],
    ['cardRight', go('right')],
    ['cardUp', go('up')],
    ['cardDown', go('down')],
    ['nextNode', () => screen.step(1)],
    ['prevNode', () => screen.step(-1)],
    ['delete', () => screen.closeCurrent()],
  ]);
  // A group with the id g1 answers to the command 'group-g1' and selects that group's tabs.
  for (const { id } of tabGroupSummaries(board.store.view)) runs.set(GROUP + id, () => mode.selectGroup(id));
  // The order of the two checks matters. A command with a replacement is kept first, so 'group-g1'
  // survives if g1 is a group of tabs, while a 'group-' command without a match is dropped below.
  // Commands that neither check knows pass through unchanged.
  return commands.flatMap((command) => {
    const { id } = command;
    const run = runs.get(id);
    // Spread into a new object, so the canvas's own command keeps its label and action.
    if (run) return { ...command, run, ...(id === 'delete' && { label: t('Fechar aba') }) };
    return CANVAS_COMMANDS.has(id) || id.startsWith('align-') || id.startsWith(GROUP) ? [] : command;
  });
}
