// Find and replace, over the text at its top right.
import {
  closeSearchPanel,
  findNext,
  findPrevious,
  getSearchQuery,
  replaceAll,
  replaceNext,
  SearchQuery,
  setSearchQuery,
} from '@codemirror/search';
import { EditorView, type Panel, type ViewUpdate } from '@codemirror/view';
import { button, el, iconButton, wrap } from './element.ts';
import { post } from './link.ts';
import { LOCALE, t } from './texts.ts';

/** Beyond this the number of hits helps nobody, and counting them would hold up the typing. */
const MOST = 10_000;

/**
 * These names are also properties of SearchQuery, so showQuery can read query[name] without a
 * table between them.
 */
type Option = 'caseSensitive' | 'wholeWord' | 'regexp';

/**
 * The editor's state holds the query, and the fields only mirror it. Typing or a toggle runs
 * search, which dispatches a new query; the editor then calls update, and showQuery, seek and
 * showCount follow from there. A query set from elsewhere takes the same path, so the panel stays
 * in step with it.
 */
class FindPanel implements Panel {
  readonly dom = el('div', 'find');
  readonly top = true;
  private readonly view: EditorView;
  private readonly field = input(t('Buscar'));
  private readonly other = input(t('Substituir por'));
  private readonly count = el('span', 'find-count');
  private readonly options = new Map<Option, HTMLButtonElement>();
  private readonly previous = iconButton('up', t('Anterior (Shift+Enter)'), () => findPrevious(this.view), 14);
  private readonly next = iconButton('down', t('Próximo (Enter)'), () => findNext(this.view), 14);
  private readonly replaceLine: HTMLElement;
  /**
   * Start positions of the hits in ascending order, at most MOST of them. They belong to the
   * current document and query, so a change of either needs seek before they are used.
   */
  private hits: readonly number[] = [];

  constructor(view: EditorView) {
    this.view = view;
    this.field.setAttribute('main-field', 'true'); // opening the search gives it the keyboard
    this.count.role = 'status';
    const options = [
      this.option('caseSensitive', 'Aa', t('Diferenciar maiúsculas de minúsculas')),
      this.option('wholeWord', 'ab', t('Só palavras inteiras')),
      this.option('regexp', '.*', t('Expressão regular')),
    ];
    const close = iconButton('close', t('Fechar (Esc)'), () => this.close(), 14);
    this.replaceLine = wrap(
      'find-line',
      this.other,
      button(t('Substituir'), 'small', () => replaceNext(view)),
      button(t('Todas'), 'small', () => replaceAll(view)),
    );
    this.dom.append(
      wrap('find-line', wrap('find-field', this.field, ...options), this.count, this.previous, this.next, close),
      this.replaceLine,
    );
    for (const field of [this.field, this.other]) field.addEventListener('input', () => this.search());
    this.dom.addEventListener('keydown', (event) => this.key(event));
    this.showQuery();
    this.showLocked();
  }

  /**
   * Selecting the field needs it in the page, so this waits for mount and is not done in the
   * constructor.
   */
  mount(): void {
    this.field.select();
    post({ type: 'find', open: true });
  }

  destroy(): void {
    post({ type: 'find', open: false });
  }

  update({ docChanged, selectionSet, startState, state, transactions }: ViewUpdate): void {
    // The branches go from the most work to the least: showQuery ends in seek, and seek ends in
    // showCount. A new query therefore needs only the first, and a moved selection counts no hits
    // again.
    const queried = transactions.some(({ effects }) => effects.some((effect) => effect.is(setSearchQuery)));
    if (queried) this.showQuery();
    else if (docChanged) this.seek();
    else if (selectionSet) this.showCount();
    if (startState.readOnly !== state.readOnly) this.showLocked();
  }

  private option(name: Option, label: string, title: string): HTMLButtonElement {
    const toggle = button(label, 'find-option', () => {
      // The pressed state lives in the attribute alone; search reads it back from there.
      toggle.ariaPressed = String(toggle.ariaPressed !== 'true');
      this.search();
      this.field.focus();
    });
    toggle.title = toggle.ariaLabel = title;
    toggle.ariaPressed = 'false';
    this.options.set(name, toggle);
    return toggle;
  }

  private search(): void {
    const on = (name: Option) => this.options.get(name)!.ariaPressed === 'true';
    // Without regexp, literal makes a typed \n stand for those two characters and not for a line
    // break.
    const query = new SearchQuery({
      search: this.field.value,
      replace: this.other.value,
      caseSensitive: on('caseSensitive'),
      wholeWord: on('wholeWord'),
      regexp: on('regexp'),
      literal: !on('regexp'),
    });
    // An unchanged query is not dispatched, so the selection does not jump for nothing.
    if (query.eq(getSearchQuery(this.view.state))) return;
    // The dispatch runs update before it returns, so hits already fit the new query when showNear
    // reads them.
    this.view.dispatch({ effects: setSearchQuery.of(query) });
    this.showNear();
  }

  /** While the person types, the first hit from here on is chosen, and the field keeps the keyboard. */
  private showNear(): void {
    const { state } = this.view;
    const { from } = state.selection.main;
    // With hits at 10, 40 and 90, a selection from 40 keeps 40 while the word grows, one from 50
    // goes to 90, and one from 95 wraps round to 10. Without hits the selection stays where it is.
    const near = this.hits.find((hit) => hit >= from) ?? this.hits[0];
    if (near === undefined) return;
    // The list holds only where hits begin, so the query runs once more from there to learn where
    // this one ends.
    const { value } = getSearchQuery(state).getCursor(state, near).next();
    const selection = { anchor: value.from, head: value.to };
    this.view.scrollDOM.scrollLeft = 0; // the beginnings of lines stay in sight where the hit allows it
    this.view.dispatch({ selection, effects: EditorView.scrollIntoView(value.from, { y: 'center' }) });
  }

  private showQuery(): void {
    const query = getSearchQuery(this.view.state);
    // Writing a value moves the caret in its field, so it is written only when it differs, as
    // after a change from outside the panel.
    if (query.search !== this.field.value) this.field.value = query.search;
    if (query.replace !== this.other.value) this.other.value = query.replace;
    for (const [name, toggle] of this.options) toggle.ariaPressed = String(query[name]);
    this.seek();
  }

  private seek(): void {
    const query = getSearchQuery(this.view.state);
    const hits: number[] = [];
    // An empty search or a broken regular expression is not valid and leaves the list empty.
    if (query.valid) {
      const cursor = query.getCursor(this.view.state);
      for (let hit = cursor.next(); !hit.done && hits.length < MOST; hit = cursor.next()) hits.push(hit.value.from);
    }
    this.hits = hits;
    this.showCount();
  }

  private showCount(): void {
    const { hits } = this;
    const query = getSearchQuery(this.view.state);
    // indexOf gives -1 when the selection starts at no hit, which becomes 0 here and shows the
    // total alone. A selection at the second of three hits gives 2, shown as 2 de 3.
    const index = hits.indexOf(this.view.state.selection.main.from) + 1;
    const total = hits.length.toLocaleString(LOCALE) + (hits.length === MOST ? '+' : '');
    const found = index > 0 ? t('{0} de {1}', index.toLocaleString(LOCALE), total) : total;
    const missing = query.search !== '' && hits.length === 0;
    this.count.textContent = query.search === '' ? '' : missing ? t('Nada') : found;
    this.dom.classList.toggle('missing', missing);
    this.previous.disabled = this.next.disabled = hits.length === 0;
  }

  private showLocked(): void {
    this.replaceLine.hidden = this.view.state.readOnly;
  }

  private close(): void {
    closeSearchPanel(this.view);
    this.view.focus();
  }

  private key(event: KeyboardEvent): void {
    // While an input method composes, Enter and Escape belong to it.
    if (event.isComposing) return;
    const { key, shiftKey, target } = event;
    if (key === 'Escape') this.close();
    else if (key === 'Enter' && target === this.other) replaceNext(this.view);
    else if (key === 'Enter' && target === this.field) (shiftKey ? findPrevious : findNext)(this.view);
    else if (event.code === 'KeyF' && (event.ctrlKey || event.metaKey)) this.field.select();
    else return;
    // Only keys handled above get here. They stop at the panel, so the page's own listener does
    // not act on them again; others pass on, and Ctrl+S still saves from a field.
    event.preventDefault();
    event.stopPropagation();
  }
}

function input(label: string): HTMLInputElement {
  const field = el('input');
  field.type = 'text';
  field.placeholder = field.ariaLabel = label;
  field.spellcheck = false;
  field.autocomplete = 'off';
  return field;
}

export const findPanel = (view: EditorView): Panel => new FindPanel(view);
