// What a browser suggests for a field that has a <datalist>. The person goes on typing, so the list stands in the page itself.
import { setValue } from './fields.ts';
import { innermost } from './say.ts';

const TYPES = /^(text|search|url|tel|email|number)$/;
const MOST = 300;
/** What an option tells by. Pages may mark theirs in other ways whenever something comes, such as this list. */
const SAYS = ['disabled', 'label', 'value'];
const TALLEST = 240;
const GAP = 2;
/** Where such a field has its button. */
const BUTTON_WIDTH = 28;

const STYLE = `div { display: flex; justify-content: space-between; gap: 2em; padding: 4px 8px; white-space: nowrap }
span { opacity: 0.6 }
.on, div:hover { background: Highlight; color: HighlightText }`;
/** Of the list itself: whatever the page says of its elements does not count for this one. */
const LOOK = {
  all: 'initial',
  position: 'fixed',
  overflow: 'auto',
  'box-sizing': 'border-box',
  border: '1px solid GrayText',
  'border-radius': '4px',
  background: 'Canvas',
  color: 'CanvasText',
};

interface Open {
  readonly field: HTMLInputElement;
  readonly el: HTMLElement;
  readonly rows: readonly HTMLElement[];
  /**
   * An index into `rows`, or -1 while none is marked and what the person typed stands.
   */
  chosen: number;
}

let open: Open | null = null;

/**
 * Events that the page's scripts dispatch are not trusted and yield null. `field.list` still
 * answers after `take`, through the getter put on the field.
 */
const fieldOf = (event: Event): HTMLInputElement | null => {
  const field = event.isTrusted ? innermost(event) : null;
  const takes = field instanceof HTMLInputElement && TYPES.test(field.type) && !field.disabled && !field.readOnly;
  return takes && field.list ? field : null;
};

const { getAttribute, removeAttribute } = Element.prototype;
const OWN = ['list', 'getAttribute', 'removeAttribute'];

/**
 * The browser would open its own list where nobody sees it, and keep keys for it. So the field has none while the person is in it,
 * which the page does not notice.
 */
function take(field: HTMLInputElement): void {
  // Without the attribute there is nothing to take, so repeated calls from `focusin` and `input`
  // are harmless. If the page sets it anew, the next call redefines the properties, which
  // `configurable` allows.
  if (!field.hasAttribute('list')) return;
  const id = getAttribute.call(field, 'list')!;
  removeAttribute.call(field, 'list');
  Object.defineProperties(field, {
    list: { configurable: true, get: () => (field.getRootNode() as Document).getElementById(id) },
    getAttribute: {
      configurable: true,
      value: (name: string) => (name === 'list' ? id : getAttribute.call(field, name)),
    },
    removeAttribute: {
      configurable: true,
      value: (name: string) => {
        if (name === 'list') forget(field);
        removeAttribute.call(field, name);
      },
    },
  });
}

function forget(field: HTMLInputElement): void {
  for (const name of OWN) Reflect.deleteProperty(field, name);
}

function giveBack(field: HTMLInputElement): void {
  // An own `list` property is the mark of a field that `take` has changed.
  if (!Object.hasOwn(field, 'list')) return;
  const id = field.getAttribute('list')!;
  forget(field);
  field.setAttribute('list', id);
}

/** Many pages look for what they suggest only once something is typed. */
const changes = new MutationObserver(() => {
  const field = document.activeElement;
  if (field instanceof HTMLInputElement && field.list) show(field);
});

function offered({ list, value }: HTMLInputElement): HTMLOptionElement[] {
  const typed = value.toLowerCase();
  // An empty field fits every enabled option that has some text, because each string includes the
  // empty one.
  const fits = (option: HTMLOptionElement): boolean =>
    !option.disabled && [option.value, option.label].some((text) => text !== '' && text.toLowerCase().includes(typed));
  const options = [...(list as HTMLDataListElement).options].filter(fits).slice(0, MOST);
  // With "Berlin" typed and only "Berlin" left, there is nothing to suggest. If "Berlin West" fits
  // too, both stay.
  return options.length === 1 && options[0]!.value === value ? [] : options;
}

function row({ label, value }: HTMLOptionElement): HTMLElement {
  const el = document.createElement('div');
  el.append(value);
  if (label && label !== value) el.appendChild(document.createElement('span')).append(label);
  return el;
}

function close(): void {
  open?.el.remove();
  open = null;
  changes.disconnect();
}

function show(field: HTMLInputElement): void {
  close();
  // Observed before the early return below: a list with nothing fitting yet can open once the page
  // adds options. `close` has ended the observation of the previous list.
  changes.observe(field.list!, { attributeFilter: SAYS, childList: true, subtree: true });
  const options = offered(field);
  if (options.length === 0) return;
  const el = document.createElement('div');
  const inside = el.attachShadow({ mode: 'closed' });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(STYLE);
  inside.adoptedStyleSheets = [sheet];
  const rows = options.map(row);
  inside.append(...rows);
  for (const [index, one] of rows.entries()) {
    one.addEventListener('click', () => {
      setValue(field, options[index]!.value);
      close();
    });
  }
  for (const type of ['pointerdown', 'mousedown', 'mouseup', 'click']) {
    el.addEventListener(type, (event) => {
      event.preventDefault(); // the field keeps the keyboard
      event.stopPropagation();
    });
  }
  // A manual popover is not closed by the browser on a press elsewhere or on Escape, so the
  // listeners here do that.
  el.popover = 'manual';
  put(el, LOOK);
  // While a modal dialog is open, the rest of the page is inert, so the list has to stand inside
  // it.
  (field.closest('dialog, [popover]') ?? document.documentElement).append(el);
  el.showPopover();
  // Only now, as an element outside the document has no size to measure.
  place(el, field);
  open = { field, el, rows, chosen: -1 };
}

function put({ style }: HTMLElement, look: Readonly<Record<string, string>>): void {
  for (const [name, value] of Object.entries(look)) style.setProperty(name, value, 'important');
}

function place(el: HTMLElement, field: HTMLInputElement): void {
  const { bottom, left, top, width } = field.getBoundingClientRect();
  const { colorScheme, font } = getComputedStyle(field);
  // Set before measuring, since font and width change the list's size.
  put(el, { 'color-scheme': colorScheme, font, 'min-width': `${width}px` });
  const below = innerHeight - bottom;
  // Below if the list fits there, or if there is at least as much room as above. A list 180 high
  // with 150 below and 400 above needs 182, so it goes above.
  const isBelow = below >= Math.min(TALLEST, el.offsetHeight + GAP) || below >= top;
  put(el, {
    'max-height': `${Math.min(TALLEST, (isBelow ? below : top) - 2 * GAP)}px`,
    left: `${Math.max(0, Math.min(left, innerWidth - el.offsetWidth))}px`,
    ...(isBelow ? { top: `${bottom + GAP}px` } : { bottom: `${innerHeight - top + GAP}px` }),
  });
}

/** Up and down go round, by way of what the person has typed. */
function step(list: Open, by: 1 | -1): void {
  const { rows } = list;
  rows[list.chosen]?.classList.remove('on');
  const places = rows.length + 1;
  // Shifted by one so that -1 takes part in the round. With 3 rows, up from -1 gives (0 - 1 + 4) %
  // 4 - 1 = 2, the last row; down from 2 gives -1 again.
  list.chosen = ((list.chosen + 1 + by + places) % places) - 1;
  rows[list.chosen]?.classList.add('on');
  rows[list.chosen]?.scrollIntoView({ block: 'nearest' });
}

/** Before the page: its form would be sent, its dialog closed. */
function takeKey(event: KeyboardEvent): void {
  // During composition the keys belong to the input method.
  if (!open || event.isComposing) return;
  const { key } = event;
  if (key === 'ArrowDown' || key === 'ArrowUp') step(open, key === 'ArrowDown' ? 1 : -1);
  else if (key === 'Enter' && open.chosen >= 0) open.rows[open.chosen]!.click();
  else if (key === 'Escape') close();
  else return;
  // Reached only for keys that the list has used. Enter with no row marked goes on to the page.
  event.preventDefault();
  event.stopImmediatePropagation();
}

function pressed(event: MouseEvent): void {
  // Kept before `close` clears it: a press on the field while its list is open only closes the
  // list.
  const wasOpen = open;
  const field = event.button === 0 ? fieldOf(event) : null;
  if (innermost(event) !== open?.el) close();
  if (!field || wasOpen) return;
  // With the field's right edge at 500, a press at 480 is on the button. Elsewhere the first press
  // only gives focus, which comes after `mousedown`; a further one opens the list.
  const isOnButton = field.getBoundingClientRect().right - event.clientX < BUTTON_WIDTH;
  if (isOnButton || field.matches(':focus')) show(field);
}

export function tellSuggestions(): void {
  addEventListener('keydown', takeKey, true);
  // Not capturing, so the page can use the key first. With a list open, `takeKey` has already
  // stopped it.
  addEventListener('keydown', (event) => {
    const field = event.key === 'ArrowDown' && !event.defaultPrevented ? fieldOf(event) : null;
    if (!field) return;
    event.preventDefault();
    show(field);
  });
  for (const type of ['focusin', 'input']) {
    addEventListener(
      type,
      (event) => {
        const field = fieldOf(event);
        if (field) take(field);
      },
      true,
    );
  }
  // In the bubbling phase, after the capturing listener above has taken the field and the page's
  // own handlers on it have run.
  addEventListener('input', (event) => {
    const field = fieldOf(event);
    if (field) show(field);
    else close();
  });
  addEventListener('mousedown', pressed, true);
  addEventListener(
    'focusout',
    (event) => {
      const field = innermost(event);
      close();
      if (field instanceof HTMLInputElement) giveBack(field);
    },
    true,
  );
  // Captured because an element's scroll does not bubble. The list has a fixed position and would
  // part from its field, but scrolling the list or the field's own text moves neither.
  addEventListener('scroll', ({ target }) => target !== open?.el && target !== open?.field && close(), true);
  addEventListener('resize', close);
}
