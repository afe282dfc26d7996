// The right-click menu of text: what a desktop program offers in its fields and on selected text. The canvas and its
// cards answer their own right clicks first.
import type { EditCommand } from '../../shared/bridge.ts';
import type { Point } from '../../shared/frame.ts';
import type { Fields } from '../../shared/validate.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { listen } from './element.ts';
import { hearFrames } from './hear-frames.ts';
import { showMenu, type MenuEntry } from './menu.ts';
import { isTextTarget, undoTarget } from './undo-owner.ts';

type Field = HTMLElement & Partial<Pick<HTMLInputElement, 'type' | 'value' | 'selectionStart' | 'selectionEnd'>>;

/** Fields without a readable selection, such as numbers, count as selected when they hold something. */
function hasSelection(field: Field, view: Window): boolean {
  if (field.type === 'password') return false;
  if (field.value === undefined) return !view.getSelection()?.isCollapsed;
  return field.selectionStart == null ? field.value !== '' : field.selectionStart !== field.selectionEnd;
}

function fieldEntries(field: Field, view: Window): MenuEntry[] {
  const selected = hasSelection(field, view);
  // The menu may have taken the focus, and each command works on what has it.
  const command = (name: string) => (): void => {
    field.focus({ preventScroll: true });
    if (name === 'paste') void native().editInPage('paste');
    else view.document.execCommand(name);
  };
  return [
    { label: t('Recortar'), run: command('cut'), disabled: !selected },
    { label: t('Copiar'), run: command('copy'), disabled: !selected },
    { label: t('Colar'), run: command('paste') },
    'separator',
    { label: t('Selecionar tudo'), run: command('selectAll') },
  ];
}

function entriesAt(target: Element, view: Window): MenuEntry[] {
  const field = target.closest<HTMLElement>('input, textarea, [contenteditable]') ?? (target as HTMLElement);
  const facts = undoTarget(field);
  if (facts.inTerminal) return [];
  if (isTextTarget(facts)) return fieldEntries(field, view);
  const text = view.getSelection()?.toString() ?? '';
  return text.trim() ? [{ label: t('Copiar'), run: () => native().writeClipboard(text) }] : [];
}

/** A right click on text in a framed page, which has told of it. */
function frameMenu({ field, selected }: Fields, at: Point): void {
  const entry = (label: string, command: EditCommand, disabled = false): MenuEntry => {
    return { label, disabled, run: () => void native().editInPage(command) };
  };
  const copy = entry(t('Copiar'), 'copy', selected !== true);
  const entries: MenuEntry[] = field
    ? [
        entry(t('Recortar'), 'cut', selected !== true),
        copy,
        entry(t('Colar'), 'paste'),
        'separator',
        entry(t('Selecionar tudo'), 'selectAll'),
      ]
    : [copy];
  showMenu(entries, { at, name: 'text' });
}

export function installFrameMenus(): void {
  hearFrames('kestTextMenu', (said, inWindow) => {
    if (said) frameMenu(said, inWindow({ x: Number(said.x), y: Number(said.y), w: 0, h: 0 }));
  });
}

export function installFieldMenu(view: Window): void {
  // On the document: what reaches the window counts as answered, since the browser's own menu is held back there.
  listen(view.document, 'contextmenu', (event) => {
    if (event.defaultPrevented || !(event.target instanceof (view as Window & typeof globalThis).Element)) return;
    const entries = entriesAt(event.target, view);
    if (!entries.length) return;
    event.preventDefault();
    showMenu(entries, { at: { x: event.clientX, y: event.clientY }, name: 'text' });
  });
}
