// The whole kit on one screen, for looking at it: `kit.html?theme=light&lang=en`.

import strings from '../../../gen/strings.json';
import { setLanguage, t } from '../base/i18n.ts';
import { drawn, h } from './element.ts';
import { FindBar } from './find-bar.ts';
import { button, field, iconButton, Picker, row, Segmented, textArea, textInput, Toggle } from './forms.ts';
import { hicon, icon, ICONS, kestrunMark, moreIcon } from './icons.ts';
import { CardIcon, cardIcon } from './icons/card-icons.ts';
import { closeMenu, type MenuEntry, showMenu } from './menu.ts';
import { filterField, maestroPill, panelHeader, pill, rolePill, sectionTitle } from './panel.ts';
import { reorderable } from './reorder.ts';
import { ask, askText, confirm, message, Sheet } from './sheet.ts';
import { installTips, type TipText } from './tip.ts';
import { TIPS } from './tips.ts';
import { trafficLights } from './traffic-lights.ts';

const given = new URLSearchParams(location.search);
// The language is set before the first call of `t`, because `cardMenu` below translates its labels
// once, while the module loads, and keeps them. Without `lang` in the address, null is passed on.
setLanguage(given.get('lang'), strings);
document.documentElement.dataset.theme = given.get('theme') ?? 'dark';
installTips();

/**
 * The action of controls that are here just to be looked at.
 */
const nothing = () => {};

const svg = (drawing: string, className = '') => drawn(className, drawing);

function line(...children: readonly HTMLElement[]): HTMLElement {
  const el = h('div', 'kit-line');
  el.append(...children);
  return el;
}

function part(...children: readonly HTMLElement[]): HTMLElement {
  const el = h('section', 'kit-part');
  el.append(...children);
  return el;
}

function column(...parts: readonly HTMLElement[]): HTMLElement {
  const el = h('div', 'kit-column');
  el.append(...parts);
  return el;
}

/** A copy that stays where it is put, of something that floats. */
function still(el: HTMLElement): HTMLElement {
  const frame = h('div', 'kit-still');
  // `cloneNode` copies elements, classes and inline styles but no listeners, so the copy stays
  // inert and outlives the closing of the original.
  frame.append(el.cloneNode(true));
  return frame;
}

const workspaces = ['Acme Corp', 'Loja', 'Infra', 'Estudos'];

/**
 * Between them the entries show the states a row can have: with a hint, checked, disabled,
 * dangerous and leading to a submenu. The same list feeds the live menu in `buttons` and the
 * copies in `menus`.
 */
const cardMenu: MenuEntry[] = [
  { label: t('Renomear'), icon: cardIcon(CardIcon.rename), run: () => void askText({ title: t('Renomear') }) },
  { label: t('Duplicar'), icon: cardIcon(CardIcon.duplicate), hint: 'Ctrl⇧D', run: nothing },
  { label: t('Modo foco'), icon: cardIcon(CardIcon.focus), hint: 'Ctrl⇧↵', checked: true, run: nothing },
  'separator',
  {
    label: t('Mover para workspace'),
    icon: cardIcon(CardIcon.moveToWorkspace),
    // Being a function, this builds its entries when the submenu opens, not when the table is
    // made.
    submenu: () => workspaces.map((label) => ({ label, run: nothing })),
  },
  { label: t('Reconectar'), icon: cardIcon(CardIcon.reconnect), disabled: true, run: nothing },
  'separator',
  { label: t('Excluir'), icon: cardIcon(CardIcon.delete), hint: 'Delete', danger: true, run: nothing },
];

function buttons(): HTMLElement {
  const off = button(t('Salvar'), 'primary', nothing);
  off.disabled = true;
  // The callback may name `open` inside its own initializer because it runs on a click, when the
  // constant is long set. Measuring at that moment puts the menu beside the button even after
  // scrolling.
  const open = button(t('Mais'), 'secondary', () => showMenu(cardMenu, { at: open.getBoundingClientRect() }), 'menu');
  return part(
    line(
      button(t('Salvar'), 'primary', () => void confirm({ title: t('Salvar grupo'), confirm: t('Salvar') }), 'confirm'),
      button(t('Cancelar'), 'secondary', nothing),
      button(t('Excluir'), 'danger', deletion, 'ask'),
      button(t('Mais'), 'ghost', nothing),
    ),
    line(
      open,
      button(t('Conectar'), 'small secondary', nothing),
      button(t('Excluir'), 'small secondary danger-text', nothing),
      off,
    ),
    line(
      iconButton(icon('gear', 16), TIPS.settings(), nothing),
      iconButton(icon('moon', 16), TIPS.appearance(), nothing),
      iconButton(icon('globe', 16), TIPS.language(), nothing),
      iconButton(icon('sidebar', 16), TIPS.hideSidebar(), nothing),
      pill(t('Recarregar'), nothing, { icon: 'undo' }),
      pill(t('Conectar'), nothing, { filled: true }),
    ),
  );
}

/**
 * Shows the question with its buttons and drops the answer, so choosing the dangerous one deletes
 * nothing.
 */
function deletion(): void {
  void ask({
    icon: ICONS.warning,
    title: t('Excluir'),
    message: t('“%@” não está mais neste computador', 'api-1'),
    name: 'delete',
    danger: true,
    buttons: [
      { label: t('Excluir'), kind: 'danger' },
      { label: t('Abrir mesmo assim'), kind: 'secondary' },
    ],
    cancel: t('Cancelar'),
  });
}

function fields(): HTMLElement {
  const invalid = textInput({ mono: true, value: '~/ap i' });
  // The faulty look is put on by hand, here and on the note below: nothing on this page checks the
  // value.
  invalid.classList.add('invalid');
  const wrong = field(t('Mostrar na pasta'), invalid, t('Nada encontrado'));
  wrong.note.classList.add('warn');
  // The first two workspaces, Acme Corp and Loja, fall into group api-1, the other two into db-1,
  // so the picker has two groups to show.
  const choices = workspaces.map((label, index) => ({ value: label, label, group: index < 2 ? 'api-1' : 'db-1' }));
  return part(
    row(
      field(t('Texto'), textInput({ value: 'Claude Code' })).el,
      field(t('Terminal'), textInput({ mono: true, value: 'claude' })).el,
    ),
    row(field('Workspace', new Picker(choices, 'Loja', 'workspace').el).el, wrong.el),
    field(t('Nota'), textArea({ placeholder: t('Escreva direto no canvas'), rows: 2 })).el,
    filterField(t('Selecionar'), nothing).el,
  );
}

function choices(): HTMLElement {
  const views = [
    { value: 'chat', label: 'Chat', icon: moreIcon('chat', 14) },
    { value: 'terminal', label: 'Terminal', icon: icon('terminal', 14) },
  ];
  const counts = ['1', '2', '3', '4'].map((value) => ({ value, label: value }));
  const off = new Toggle(t('Terminal'), t('Os cartões vão para outro workspace'), false);
  // Just the class is set, to show the look of a switch that is off limits.
  off.el.classList.add('disabled');
  const tiles = h('div', 'tiles');
  for (const [name, label] of [
    ['seal', 'Claude Code'],
    ['brain', 'Codex'],
    ['terminal', 'Shell'],
  ] as const) {
    // One tile of the three is drawn as chosen, the one named seal; the buttons have no listeners,
    // so the choice stays put.
    const tile = h('button', name === 'seal' ? 'tile chosen' : 'tile');
    tile.append(svg(icon(name, 18, { stroke: 1.6 })), label);
    tiles.append(tile);
  }
  const swatches = h('div', 'swatches');
  for (const color of ['#B4B7CC', '#0A84FF', '#30D158', '#BF5AF2', '#FF9F0A', '#FF375F']) {
    const swatch = h('button', color === '#30D158' ? 'swatch chosen' : 'swatch');
    // The stylesheet gets the colour through this property, so one `swatch` class can serve six
    // colours.
    swatch.style.setProperty('--tint', color);
    swatches.append(swatch);
  }
  return part(
    line(new Segmented(views, 'chat').el, new Segmented(counts, '1').el),
    new Toggle(t('Ver como chat'), t('A mesma conversa, no chat do Kestrun'), true, 'chat').el,
    off.el,
    tiles,
    swatches,
  );
}

function marks(): HTMLElement {
  const asking = h('span', 'count asking', '2');
  const done = drawn('count done', hicon('check', 9, 3));
  return part(
    line(
      svg(kestrunMark(30)),
      trafficLights(document, 'app', t),
      asking,
      done,
      h('span', 'spinner'),
      h('i', 'dot halo waiting'),
      h('i', 'dot running'),
      h('i', 'dot failed'),
      h('kbd', '', 'Esc'),
    ),
    line(rolePill('Backend', 'orange'), rolePill('Frontend', 'blue'), rolePill('QA', 'yellow'), maestroPill()),
  );
}

/**
 * A panel whose rows can really be dragged. The order is not stored anywhere: it lives in the
 * argument of `draw`, which a drop calls again with the new order.
 */
function list(): HTMLElement {
  const el = h('div', 'panel kit-panel');
  const rows = h('div');
  rows.style.padding = '0 6px 8px';
  const draw = (names: readonly string[]) => {
    // The name doubles as the id, so names must differ: a drop takes out whatever equals the
    // dragged one.
    const items = names.map((name) => ({ id: name, els: [h('div', 'kest-menu-item', name)] }));
    for (const { id, els } of items) {
      reorderable(els[0]!, id, {
        axis: 'y',
        items: () => items,
        drop(dragged, _math, slot) {
          // The dragged name is taken out first, so `slot` counts places among the others.
          // Dragging Acme Corp to slot 2 leaves Loja, Infra, Estudos and gives Loja, Infra, Acme
          // Corp, Estudos.
          const others = names.filter((name) => name !== dragged);
          draw(others.toSpliced(slot, 0, dragged));
        },
      });
    }
    // This empties the container, so the title has to be put in again along with the rows. The old
    // rows go away with their listeners, and `draw` has made new ones reorderable.
    rows.replaceChildren(sectionTitle('Workspaces'), ...items.flatMap((item) => item.els));
  };
  draw(workspaces);
  const head = {
    icon: 'stack',
    title: t('Grupos salvos'),
    subtitle: t('Para abrir de novo depois'),
    closeTitle: t('Fechar'),
  };
  el.append(panelHeader({ ...head, close: nothing }), rows);
  return part(el);
}

function findBar(): HTMLElement {
  // The type is written out because the initializer refers to `bar` itself. The number of hits is
  // made up from the length of the text: three letters give 4, six give 1, and more than six give
  // 0, which shows the bar without a result.
  const bar: FindBar = new FindBar(
    { find: (text) => bar.say({ index: 1, count: text.length > 6 ? 0 : 7 - text.length }), closed: nothing },
    t('Texto'),
    'kit',
  );
  bar.el.classList.add('kit-find');
  bar.el.hidden = false;
  // Setting a value from code fires no input event, so the count is given by hand. It is 4, as
  // `find` would report for a text of three letters.
  bar.field.value = 'npm';
  bar.say({ index: 2, count: 4 });
  const toast = h('div', 'toast panel');
  toast.append(
    svg(moreIcon('info', 16), 'toast-icon'),
    h('span', '', t('“%@” copiado', 'Login')),
    pill(t('Recarregar'), nothing),
  );
  return part(bar.el, toast);
}

/**
 * Opens the real menu with its submenu, copies both and closes them again, so the page shows what
 * `showMenu` draws and not an imitation. The copies must be taken before `closeMenu`, which
 * removes the originals from the document.
 */
function menus(): HTMLElement {
  const root = showMenu(cardMenu, { at: { x: 0, y: 0 } });
  // A click opens the submenu at once; hovering would wait for a timer, and the query on the next
  // line would find one menu.
  root.querySelector<HTMLElement>('.has-submenu')!.click();
  const copies = [...document.querySelectorAll<HTMLElement>('.kest-menu')].map(still);
  closeMenu();
  const el = line(...copies);
  el.style.alignItems = 'flex-end';
  return part(el);
}

function sheets(): HTMLElement {
  const sheet = new Sheet({ icon: ICONS.warning, title: `${t('Excluir')} “db-1”?`, width: 420, danger: true });
  sheet.body.append(message(t('Só esta vai para o histórico')));
  // The footer is filled while the sheet is open, and the copy is taken last so that it includes
  // it.
  sheet.footerRight.append(button(t('Cancelar'), 'secondary', nothing), button(t('Excluir'), 'danger', nothing));
  sheet.close();
  return part(still(sheet.el));
}

function tips(): HTMLElement {
  // Rebuilds a tip from its texts. `line` gets another name here so that it does not hide the
  // function `line`; a missing key or line leaves its element empty but in place.
  const copy = ({ title, key = '', line: text = '' }: TipText) => {
    const el = h('div', 'kest-tip');
    const first = h('div', 'kest-tip-row');
    first.append(h('span', 'kest-tip-name', title), h('span', 'kest-tip-key', key));
    el.append(first, h('div', 'kest-tip-line', text));
    return still(el);
  };
  return part(line(copy(TIPS.asChat()), copy(TIPS.shellBeside())));
}

function cardIcons(): HTMLElement {
  const el = h('div', 'kit-line');
  el.style.color = 'var(--muted)';
  // Several names may stand for the same symbol; the set keeps the first of each, so a drawing
  // does not appear twice.
  el.append(...[...new Set(Object.values(CardIcon))].map((symbol) => svg(cardIcon(symbol))));
  return part(el);
}

// The columns are built while the arguments are evaluated, before anything is attached. So the
// search in `menus` for open menus in the document cannot meet copies made here.
document
  .getElementById('app')!
  .append(
    column(buttons(), fields(), choices()),
    column(marks(), sheets(), findBar(), list()),
    column(menus(), tips(), cardIcons()),
  );
