// The menus behind the chips: models and permission modes. The model menu follows what the agent says while it is open.
import { filesCame } from '../composer/word-menus.ts';
import { byId } from '../element.ts';
import { post } from '../link.ts';
import { modes } from '../names.ts';
import { state } from '../state.ts';
import { openCustomModel } from './custom-model.ts';
import { openedMenu, openMenu, type ChatMenuEntry } from './menu.ts';
import { modelEntries, noModels, type ModelChoice } from './model-entries.ts';

/** A reload without an answer is given up after this time. */
const RELOAD_MS = 10_000;

const modelChip = byId('model-chip');
const modeChip = byId('mode-chip');
const box = byId('menu');

let reload: ReturnType<typeof setTimeout> | undefined;
/** What the open model menu shows. */
let signature = '';

const signatureOf = (entries: readonly ChatMenuEntry<ModelChoice>[]): string =>
  JSON.stringify(
    entries.map(({ name, detail, disabled, checked, separator }) => [name, detail, disabled, checked, separator]),
  );

function openModelMenu(list: boolean, index = 0): void {
  const entries = modelEntries(reload !== undefined);
  signature = signatureOf(entries);
  openMenu(modelChip, entries, (choice) => choose(choice, list), { kind: 'model', list, index, empty: noModels() });
}

function choose(choice: ModelChoice, list: boolean): void {
  if (choice === 'custom') openCustomModel(modelChip);
  else if (choice !== 'reload') post(choice);
  else {
    post({ type: 'models', reload: true });
    if (state.info.modelsReload === 'restart') return;
    clearTimeout(reload);
    reload = setTimeout(() => {
      reload = undefined;
      redrawModelMenu();
    }, RELOAD_MS);
    openModelMenu(list);
  }
}

/** Keeps what the person looks at: the lit entry, and how far the menu is scrolled. */
function redrawModelMenu(): void {
  const menu = openedMenu();
  if (menu?.kind !== 'model' || signatureOf(modelEntries(reload !== undefined)) === signature) return;
  const lit = box.querySelector<HTMLElement>('.active')?.dataset.key;
  const { scrollTop } = box;
  openModelMenu(menu.list, menu.index);
  box.scrollTop = scrollTop;
  if (lit && !menu.list) box.querySelector(`[data-key="${CSS.escape(lit)}"]`)?.classList.add('active');
}

/** Runs after an update that brought info, status or requests: open menus follow the new lists. */
export function infoChanged(hasInfo: boolean): void {
  if (hasInfo) {
    clearTimeout(reload);
    reload = undefined;
    filesCame();
  }
  redrawModelMenu();
}

function openModeMenu(list: boolean): void {
  const { permissionMode } = state.info;
  const current = permissionMode === 'manual' ? 'default' : permissionMode;
  const offered = modes();
  const entries = offered.map(({ value, name, detail }) => ({ name, detail, value, checked: value === current }));
  const index = offered.findIndex(({ value }) => value === current);
  openMenu(modeChip, entries, (value) => post({ type: 'mode', value }), { list, index });
}

/** Opened by a key, a menu is a list, and the message box has the keyboard for it. */
const byKey = ({ detail: presses }: MouseEvent): boolean => {
  if (presses === 0) byId('input').focus();
  return presses === 0;
};

export function installMenus(): void {
  modelChip.addEventListener('click', (click) => {
    post({ type: 'models' });
    openModelMenu(byKey(click));
  });
  modeChip.addEventListener('click', (click) => openModeMenu(byKey(click)));
}
