// One icon for each action on cards, the same in every menu and bar.

import { icon } from '../icons.ts';
import { drawing, iconTable } from './drawing.ts';
import { lucide } from './lucide.ts';

/** From an action to the symbol that stands for it. */
export const CardIcon = {
  rename: 'square.and.pencil',
  nameByAI: 'sparkles',
  link: 'arrow.triangle.branch',
  unlink: 'scissors',
  chat: 'bubble.left.and.text.bubble.right',
  terminal: 'apple.terminal',
  convert: 'arrow.triangle.2.circlepath',
  duplicate: 'plus.square.on.square',
  fileTree: 'folder.badge.plus',
  shellBeside: 'kest.terminal.badge.plus',
  editor: 'chevron.left.forwardslash.chevron.right',
  maestro: 'wand.and.stars',
  pin: 'pin',
  unpin: 'pin.slash',
  role: 'person.text.rectangle',
  sessionID: 'number',
  folderPath: 'folder',
  diagnostic: 'stethoscope',
  reconnect: 'arrow.clockwise',
  reload: 'arrow.clockwise',
  mobile: 'iphone',
  desktop: 'desktopcomputer',
  whatsApp: 'bubble.left.and.bubble.right',
  shortcut: 'star',
  send: 'paperplane',
  reveal: 'finder',
  copyFile: 'doc.on.clipboard',
  moveToWorkspace: 'arrow.right.square',
  blur: 'eye.slash',
  unblur: 'eye',
  delete: 'trash',
  focusOn: 'scope',
  focus: 'rectangle.center.inset.filled',
  standard: 'rectangle.grid.2x2',
  putBack: 'arrow.uturn.backward',
  arrangeForReading: 'book',
  arrange: 'rectangle.3.group',
  align: 'align.horizontal.left',
  takeOutOfFolder: 'rectangle.portrait.and.arrow.right',
  spread: 'rectangle.split.3x1',
  fold: 'binder',
  group: 'square.dashed',
  ungroup: 'square.slash',
  saveGroup: 'bookmark',
  newGroup: 'plus',
  showInCanvas: 'circle.grid.3x3',
  unsplit: 'arrow.up.forward.square',
  close: 'xmark',
  noteColor: 'paintpalette',
  format: 'textformat',
  smaller: 'minus',
  bigger: 'plus',
  bold: 'bold',
  italic: 'italic',
  strikethrough: 'strikethrough',
  code: 'chevron.left.forwardslash.chevron.right',
  heading: 'number',
  checklist: 'checklist',
  list: 'list.bullet',
  codeBlock: 'curlybraces',
  copyText: 'doc.on.doc',
  markdown: 'm.square',
  more: 'ellipsis',
} as const;

/**
 * Drawings kept here, by symbol and not by action: `send` stands for `paperplane`, and that is the
 * key to look for. A symbol that several actions use, such as `arrow.clockwise` for reconnecting
 * and reloading, needs one entry. A new symbol in CardIcon needs an entry either here or in
 * SHARED. The compiler does not ask for it, since cardIcon takes any string, but the test does.
 * This table is asked first, so a symbol listed in both would be drawn from here.
 */
const OWN = iconTable({
  pin: lucide.pin,
  'pin.slash': lucide['pin-off'],
  finder: lucide['folder-search'],
  'doc.on.clipboard':
    '<rect x="8" y="2" width="8" height="4" rx="1"/><path d="M16 4h2a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2h2M8 11.5h8M8 16h5"/>',
  paperclip: lucide.paperclip,
  ellipsis:
    '<g fill="currentColor" stroke="none"><circle cx="5" cy="12" r="1.4"/><circle cx="12" cy="12" r="1.4"/><circle cx="19" cy="12" r="1.4"/></g>',
  scissors: lucide.scissors,
  'bubble.left.and.text.bubble.right': `${lucide['messages-square']}<path d="M5.5 5.5h7M5.5 8.5h4"/>`,
  'arrow.triangle.2.circlepath': lucide['refresh-cw'],
  'arrow.clockwise': lucide['rotate-cw'],
  'plus.square.on.square': lucide['copy-plus'],
  'chevron.left.forwardslash.chevron.right': lucide['code-xml'],
  'person.text.rectangle': lucide['square-user'],
  number: lucide.hash,
  stethoscope: lucide.stethoscope,
  desktopcomputer: lucide.monitor,
  'bubble.left.and.bubble.right': lucide['messages-square'],
  paperplane: lucide.send,
  'eye.slash': lucide['eye-off'],
  eye: lucide.eye,
  scope: lucide.crosshair,
  'arrow.uturn.backward': lucide['undo-2'],
  'rectangle.3.group': lucide['layout-dashboard'],
  'align.horizontal.left': lucide['align-start-vertical'],
  'rectangle.portrait.and.arrow.right': lucide['log-out'],
  'square.slash': lucide['square-slash'],
  bookmark: lucide.bookmark,
  'circle.grid.3x3': lucide.grip,
  'arrow.up.forward.square': lucide['square-arrow-out-up-right'],
  xmark: lucide.x,
  'lock.shield':
    '<path d="M20 13c0 5-3.5 7.5-7.66 8.95a1 1 0 0 1-.67-.01C7.5 20.5 4 18 4 13V6a1 1 0 0 1 1-1c2 0 4.5-1.2 6.24-2.72a1.17 1.17 0 0 1 1.52 0C14.51 3.81 17 5 19 5a1 1 0 0 1 1 1z"/><rect x="8.5" y="11" width="7" height="5" rx="1"/><path d="M10 11V9.5a2 2 0 0 1 4 0V11"/>',
  paintpalette: lucide.palette,
  textformat: lucide['case-sensitive'],
  bold: lucide.bold,
  italic: lucide.italic,
  strikethrough: lucide.strikethrough,
  checklist: lucide['list-checks'],
  'list.bullet': lucide.list,
  curlybraces: lucide.braces,
  'doc.on.doc': lucide.copy,
  'm.square': lucide['square-m'],
});

/** Symbols drawn by the main set. */
const SHARED = new Map([
  ['square.and.pencil', 'rename'],
  ['sparkles', 'sparkles'],
  ['arrow.triangle.branch', 'branch'],
  ['apple.terminal', 'terminal'],
  ['folder.badge.plus', 'folderPlus'],
  ['folder', 'folder'],
  ['wand.and.stars', 'wand'],
  ['iphone', 'phone'],
  ['star', 'star'],
  ['arrow.right.square', 'moveTo'],
  ['trash', 'trash'],
  ['rectangle.center.inset.filled', 'focus'],
  ['rectangle.grid.2x2', 'grid'],
  ['book', 'book'],
  ['rectangle.split.3x1', 'split'],
  ['binder', 'binder'],
  ['square.dashed', 'squareDashed'],
  ['plus', 'plus'],
  ['minus', 'minus'],
]);

// The badge stands in a gap that a mask cuts into the window around it.
const SHELL_BESIDE =
  '<mask id="kest-shell-plus"><path fill="#fff" stroke="none" d="M0 0h24v24H0Z"/><circle cx="19" cy="18.5" r="6.2" fill="#000" stroke="none"/></mask>' +
  '<g mask="url(#kest-shell-plus)"><rect x="2.5" y="3.5" width="17" height="15" rx="3"/><path d="m6.5 8 2.5 2.5L6.5 13M11 13h4"/></g>' +
  '<circle cx="19" cy="18.5" r="4.6" fill="currentColor" stroke="none"/>' +
  '<path stroke="var(--icon-plus-knockout, #fff)" stroke-width="1.6" d="M19 16.5v4M17 18.5h4"/>';

/**
 * Answers markup text for a symbol, which is a value of CardIcon and not its key. There are three
 * ways through. `arrow.clockwise` is found in OWN, and its body is drawn here at the given size.
 * `trash` is not in OWN; SHARED turns it into the main set's name for it, and `icon` draws that. A
 * symbol in neither table becomes the dashed square, which is also the proper drawing of
 * `square.dashed`. So a misspelt symbol does not throw: it shows as the grouping icon.
 */
export function cardIcon(symbol: string, size = 16, stroke = 1.75): string {
  // The shell with its badge is a constant of its own, outside the table, so it is picked by
  // comparison. For a symbol that has no drawing here, `own` is undefined, and the next line turns
  // to the main set.
  const own = symbol === CardIcon.shellBeside ? SHELL_BESIDE : OWN.get(symbol);
  // Size and stroke are handed on either way, so icons from both sources come out alike in one
  // menu. The fallback is a name of the main set, `squareDashed`, and not the symbol
  // `square.dashed`.
  return own ? drawing(own, size, { stroke }) : icon(SHARED.get(symbol) ?? 'squareDashed', size, { stroke });
}
