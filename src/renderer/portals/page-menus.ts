// Menus and lists that a browser window would open for a page.
import type { PortalChoice, PortalSigned } from '../../shared/portal-bridge.ts';
import { report } from '../../shared/report.ts';
import type { Point } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { h, listen } from '../ui/element.ts';
import { showMenu, withGroupHeaders, type MenuEntry } from '../ui/menu.ts';
import type { GuestView } from './guest-view.ts';

export interface PageAround {
  readonly view: GuestView;
  /** Where in the window the menu belongs, and how much larger than in the page things are there. */
  readonly at: Point;
  readonly zoom: number;
  readonly back: boolean;
  readonly forward: boolean;
}

type Sign<K extends PortalSigned['kind']> = Extract<PortalSigned, { kind: K }>;

/**
 * Groups are gathered by what lies under the pointer: a link, an image, then either the editing
 * commands or a lone copy. Navigation is offered only when none of these applied, so a click on
 * bare page gets it and a click on a link does not.
 */
export function pageMenu({ link, image, editable, selection }: Sign<'menu'>, around: PageAround): void {
  const { view, at, back, forward } = around;
  const edit = (command: 'copy' | 'cut' | 'paste' | 'selectAll') => () => void view.edit(command).catch(report);
  const go = (to: Parameters<GuestView['go']>[0]) => () => void view.go(to).catch(report);
  const groups: MenuEntry[][] = [];
  if (/^https?:/i.test(link)) {
    groups.push([
      { label: t('Abrir link'), run: go({ url: link }) },
      { label: t('Copiar link'), run: () => native().writeClipboard(link) },
    ]);
  }
  if (image) groups.push([{ label: t('Copiar imagem'), run: () => void view.copyImage(image).catch(report) }]);
  if (editable) {
    groups.push([
      { label: t('Recortar'), disabled: !selection, run: edit('cut') },
      { label: t('Copiar'), disabled: !selection, run: edit('copy') },
      { label: t('Colar'), run: edit('paste') },
      { label: t('Selecionar tudo'), run: edit('selectAll') },
    ]);
  } else if (selection) groups.push([{ label: t('Copiar'), run: edit('copy') }]);
  if (groups.length === 0) {
    groups.push([
      { label: t('Voltar'), disabled: !back, run: go('back') },
      { label: t('Avançar'), disabled: !forward, run: go('forward') },
      { label: t('Recarregar'), run: go('reload') },
    ]);
  }
  // A separator goes before each group but the first, so none stands at the top.
  const entries = groups.flatMap((group, index) => (index === 0 ? group : ['separator' as const, ...group]));
  showMenu(entries, { at, name: 'page' });
}

/**
 * The sign's width is in the page's measures, so 120 at a zoom of 1.5 makes a menu at least 180
 * wide. The anchor has no height: top and bottom are the same line.
 */
export function pageList(sign: Sign<'choices'>, { view, at: { x: left, y: top }, zoom }: PageAround): void {
  const width = sign.width * zoom;
  const choose = (index: number) => () => view.choose(sign, sign.id, index);
  const entry = ({ label, disabled, selected }: PortalChoice, index: number) => ({
    label: label || ' ',
    disabled,
    checked: selected === true,
    run: choose(index),
  });
  // The page is answered with the position in `sign.choices`, which group headers in the menu must
  // not shift. The choices themselves are the keys, so two with the same label stay apart, and the
  // lookup needs the very same objects back.
  const indexed = new Map(sign.choices.map((choice, index) => [choice, index]));
  const entries = withGroupHeaders(sign.choices, (choice) => entry(choice, indexed.get(choice)!));
  showMenu(entries, { at: { left, top, right: left + width, bottom: top }, minWidth: width, name: 'page-list' });
}

/** Dates and colours: this window's own browser has the pickers that the page's cannot show. */
export function pagePicker(sign: Sign<'value'>, { view, at }: PageAround): void {
  const field = h('input', 'pt-picker');
  // The value is assigned last, so the browser checks it against the type and limits already set.
  Object.assign(field, { type: sign.type, min: sign.min, max: sign.max, value: sign.value });
  field.style.left = `${at.x}px`;
  field.style.top = `${at.y}px`;
  listen(field, 'change', () => view.choose(sign, sign.id, field.value));
  listen(field, 'blur', () => field.remove());
  // The field has to be in the document before it can take the focus; losing that focus is what
  // removes it again.
  document.body.append(field);
  field.focus({ preventScroll: true });
  try {
    field.showPicker();
  } catch (error) {
    field.remove(); // the page asked without the person
    report(error);
  }
}
