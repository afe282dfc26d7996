/*
 * Builds the view menu of a file tree and carries out what is picked in it. The check marks and
 * disabled entries of the menu itself are worked out once per call, from the card's spec and model
 * as they stand then. Choices of what shows go through `card.change`, and the bar and the rows are
 * redrawn after it; choices of another place are handed to the card's `travel`.
 */
import { FilePath } from '../../shared/file-paths.ts';
import { sameTarget } from '../../shared/target.ts';
import { t } from '../base/i18n.ts';
import { machineTarget } from '../machines/choices.ts';
import { showMenu, withGroupHeaders, type MenuEntry } from '../ui/menu.ts';
import type { FileTreeCard } from './card.ts';
import { lastFolder } from './last-folder.ts';
import { holdWhileOpen } from './menu-hold.ts';

/** What of the folder shows, and on which machine the tree is. */
export function viewMenu(card: FileTreeCard, anchor: HTMLElement): void {
  const { model, spec, travel } = card;
  const onlyChanged = spec.viewMode === 'changed';
  const entries: MenuEntry[] = [
    { label: t('Todos os arquivos'), checked: !onlyChanged, run: () => showOnlyChanged(card, false) },
    {
      label: t('Só alterados'),
      checked: onlyChanged,
      disabled: model.git === null,
      run: () => showOnlyChanged(card, true),
    },
    'separator',
    { label: t('Mostrar ocultos'), checked: spec.showsHidden, run: () => showHidden(card, !spec.showsHidden) },
    { label: t('Pasta de cima'), disabled: FilePath.isTop(spec.root), run: () => void travel.goUp() },
    { label: t('Atualizar'), run: () => void card.listing.refresh() },
    'separator',
    { label: t('Máquina'), submenu: () => machines(card), name: 'tree-machine' },
    { label: t('Ir para a pasta…'), run: () => card.bar.path.focus() },
  ];
  const menu = showMenu(entries, { at: anchor.getBoundingClientRect(), minWidth: 200, name: 'tree-view' });
  holdWhileOpen(card.listing, menu);
}

export function showOnlyChanged(card: FileTreeCard, only: boolean): void {
  // Cleared before the rows are rendered, so that what was collapsed in one view does not carry
  // over into the other.
  card.model.collapsed.clear();
  card.change({ viewMode: only ? 'changed' : null });
  card.bar.update();
  card.rows.render();
}

function showHidden(card: FileTreeCard, showsHidden: boolean): void {
  card.change({ showsHidden });
  card.bar.update();
  card.rows.render();
}

/**
 * With no lock (null) a person may pick any of the machines; with one, only the machine that it
 * names stays enabled. The mark goes by the spec's target, not by the lock.
 */
function machines({ host, id, spec, travel }: FileTreeCard): MenuEntry[] {
  const locked = host.lockedTarget(id);
  return withGroupHeaders(host.machines(), ({ label, value }) => {
    const target = machineTarget(value);
    return {
      label,
      checked: sameTarget(target, spec.target),
      disabled: locked !== null && !sameTarget(target, locked),
      run: () => travel.go(lastFolder(target), target),
    };
  });
}
