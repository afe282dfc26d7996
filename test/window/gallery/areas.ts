// All screens, by area. A new area gets a file of its own and a line here.
import { board } from './board.ts';
import { canvas } from './canvas.ts';
import { chats } from './chat.ts';
import { cloud } from './cloud.ts';
import { drawings } from './drawings.ts';
import { dictation } from './dictation.ts';
import { engine } from './engine.ts';
import { files } from './files.ts';
import { first } from './first.ts';
import { history } from './history.ts';
import { menus } from './menus.ts';
import { messenger } from './messenger.ts';
import { notes } from './notes.ts';
import { portals } from './portals.ts';
import { requests } from './requests.ts';
import { servers } from './servers.ts';
import { settings } from './settings.ts';
import { setup } from './setup.ts';
import { sheets } from './sheets.ts';
import { sidebar } from './sidebar.ts';
import type { Screens } from './stage.ts';
import { tabs } from './tabs.ts';
import { trees } from './trees.ts';
import { updates } from './updates.ts';
import { voice } from './voice.ts';

/** Before there is any workspace. */
export const FIRST: Screens = first;

/**
 * The order here is the order in which the screens are taken, since the walk goes through the
 * entries as they were inserted. Names must differ across all areas: with the same name twice, the
 * later area's screen replaces the earlier one without a word. The name also labels pictures and
 * findings and is what the command line matches, so a shared beginning lets a whole area be asked
 * for at once.
 */
export const AREAS: Screens = {
  ...canvas,
  ...menus,
  ...sheets,
  ...sidebar,
  ...servers,
  ...history,
  ...settings,
  ...voice,
  ...dictation,
  ...tabs,
  ...trees,
  ...cloud,
  ...requests,
  ...portals,
  ...messenger,
  ...notes,
  ...board,
  ...drawings,
  ...files,
  ...chats,
  ...engine,
  ...setup,
  ...updates,
};
