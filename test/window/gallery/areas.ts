// All screens, by area. A new area gets a file of its own and a line here.
import { board } from './board.ts';
import { canvas } from './canvas.ts';
import { chats } from './chat.ts';
import { cloud } from './cloud.ts';
import { engine } from './engine.ts';
import { files } from './files.ts';
import { first } from './first.ts';
import { history } from './history.ts';
import { menus } from './menus.ts';
import { notes } from './notes.ts';
import { portals } from './portals.ts';
import { servers } from './servers.ts';
import { settings } from './settings.ts';
import { sheets } from './sheets.ts';
import { sidebar } from './sidebar.ts';
import type { Screens } from './stage.ts';
import { tabs } from './tabs.ts';
import { trees } from './trees.ts';

/** Before there is any workspace. */
export const FIRST: Screens = first;

export const AREAS: Screens = {
  ...canvas,
  ...menus,
  ...sheets,
  ...sidebar,
  ...servers,
  ...history,
  ...settings,
  ...tabs,
  ...trees,
  ...cloud,
  ...portals,
  ...notes,
  ...board,
  ...files,
  ...chats,
  ...engine,
};
