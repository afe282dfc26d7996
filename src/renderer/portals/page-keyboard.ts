import type { PortalInput } from '../../shared/portal-bridge.ts';
import { isFindKey } from '../ui/find-bar.ts';
import { h, listen } from '../ui/element.ts';
import { modifiers } from './page-mouse.ts';

type Edit = 'copy' | 'cut' | 'paste' | 'selectAll';

const EDITS: Readonly<Record<string, Edit>> = { KeyC: 'copy', KeyX: 'cut', KeyV: 'paste', KeyA: 'selectAll' };
/** The field knows what these write. The last is how letters come that no key of the keyboard has, from other programs. */
const NAMELESS: ReadonlySet<string> = new Set(['Dead', 'Process', 'Unidentified', '\0']);
const ALT = 1;
const CTRL = 2;

/**
 * An unseen field that has the keyboard in the page's place. Plain keys go on as they are; what an input method or a dead
 * key makes of several keys is written into the field first.
 */
export class PageKeyboard {
  readonly el = h('textarea', 'pt-keys');
  private readonly send: (input: PortalInput) => void;
  private readonly edit: (command: Edit) => void;

  constructor(send: (input: PortalInput) => void, edit: (command: Edit) => void) {
    this.send = send;
    this.edit = edit;
    const { el } = this;
    el.tabIndex = -1;
    el.autocapitalize = 'off';
    el.spellcheck = false;
    el.ariaHidden = 'true';
    listen(el, 'keydown', (event) => this.key(event, 'keyDown'));
    listen(el, 'keyup', (event) => this.key(event, 'keyUp'));
    listen(el, 'compositionupdate', ({ data }) => send({ kind: 'compose', text: data }));
    listen(el, 'compositionend', ({ data }) => this.write(data));
    listen(el, 'input', (event) => {
      const { isComposing, data } = event as InputEvent;
      if (!isComposing && data !== null && el.value !== '') this.write(data);
    });
    for (const type of ['copy', 'cut', 'paste'] as const) {
      listen(el, type, (event) => {
        event.preventDefault();
        this.edit(type);
      });
    }
  }

  focus(): void {
    this.el.focus({ preventScroll: true });
  }

  private write(text: string): void {
    this.el.value = '';
    this.send(text ? { kind: 'text', text } : { kind: 'compose', text: '' });
  }

  private key(event: KeyboardEvent, kind: 'keyDown' | 'keyUp'): void {
    const { key, code, keyCode, repeat } = event;
    if (event.isComposing || NAMELESS.has(key) || isFindKey(event)) return;
    event.stopPropagation();
    event.preventDefault();
    let mods = modifiers(event);
    if (event.getModifierState('AltGraph') || (mods & (ALT | CTRL)) === (ALT | CTRL)) mods &= ~(ALT | CTRL); // it writes
    const edit = mods === CTRL ? EDITS[code] : undefined;
    if (!edit) this.send({ kind, key, code, keyCode, repeat, mods });
    else if (kind === 'keyDown') this.edit(edit);
  }
}
