// Every icon of the window: one function for each family, all answering markup text for `markup`.

export type { IconOptions } from './drawing.ts';
export { icon, pulse, TERMINAL_ICONS, terminalIcon, workspaceIcon } from './main-icons.ts';
export { moreIcon } from './more-icons.ts';
export { hicon } from './panel-icons.ts';
export { treeIcon } from './tree-icons.ts';
export { maestroIcon } from './maestro-icons.ts';
export { nuvemIcon } from './cloud-icons.ts';
export { setupIcon } from './setup-icons.ts';
export { boardIcon, fileSymbol } from './board-icons.ts';
export { ICONS } from './form-icons.ts';
export { kestMark, kestrunMark } from './marks.ts';
