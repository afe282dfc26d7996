// Every icon of the window: one function for each family, all answering markup text for `markup`.

export type { IconOptions } from './icons/drawing.ts';
export { icon, pulse, TERMINAL_ICONS, terminalIcon, workspaceIcon } from './icons/main-icons.ts';
export { moreIcon } from './icons/more-icons.ts';
export { hicon } from './icons/panel-icons.ts';
export { treeIcon } from './icons/tree-icons.ts';
export { maestroIcon } from './icons/maestro-icons.ts';
export { cloudIcon } from './icons/cloud-icons.ts';
export { setupIcon } from './icons/setup-icons.ts';
export { boardIcon, fileSymbol } from './icons/board-icons.ts';
export { ICONS } from './icons/form-icons.ts';
export { kestMark, kestrunMark } from './icons/marks.ts';
