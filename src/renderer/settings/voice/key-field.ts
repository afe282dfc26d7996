// The person's key of the speech service: typed here, sent to the vault, and tested. No page ever reads it back.
import type { KeyCheck } from '../../../shared/bridge.ts';
import { report } from '../../../shared/report.ts';
import { KEY_PAGE } from '../../../shared/voice/settings.ts';
import { saidText } from '../../base/engine-text.ts';
import { t } from '../../base/i18n.ts';
import { drawn, h, listen } from '../../ui/element.ts';
import { button, onClick, textInput } from '../../ui/forms.ts';
import { ICONS } from '../../ui/icons.ts';
import type { KeyFieldHost } from './host.ts';
import { EXTERNAL, OFFLINE, OK_CIRCLE, REFUSED } from './icons.ts';

/**
 * Shows one secret field with a button, a badge and a status line, and carries a key from the
 * field to the vault and on to a check by the service. The typed text, the state and `saved` live
 * in the object, so `draw` can rebuild the elements without losing them. Saving runs `store`,
 * `onSaved` and `test` in that order; removing ends with `onSaved` and a refresh. The progress of
 * a check goes through `show`, which sets the state before it asks the host to draw again.
 */
type KeyState =
  | { kind: 'unknown' | 'checking' | 'works' }
  /** By the service, by the vault, or by nobody: there was no answer. */
  | { kind: 'refused' | 'notStored' | 'offline'; message: string };

/**
 * A placeholder of fixed length: it tells that a key exists, and nothing about how long it is.
 */
const HIDDEN_KEY = '•'.repeat(16);

function stateOf(answer: KeyCheck): KeyState {
  if ('ok' in answer) return { kind: 'works' };
  const { error } = answer;
  // Taken out before the test for `message` below: a network error carries a message too, and
  // would otherwise be shown as a refused key.
  if (error.kind === 'network') return { kind: 'offline', message: saidText(error.message) };
  return 'message' in error ? { kind: 'refused', message: error.message } : { kind: 'offline', message: '' };
}

/** What it knows outlives its elements, which are made anew for every drawing. */
export class KeyField {
  /** Null until the engine has answered. */
  saved: boolean | null = null;
  /** Another key is in the vault. */
  onSaved: (() => void) | null = null;
  private readonly host: KeyFieldHost;
  private typed = '';
  private state: KeyState = { kind: 'unknown' };
  /**
   * Set at the first drawing and not reset, so the refresh that follows the answer does not ask a
   * second time.
   */
  private asked = false;

  constructor(host: KeyFieldHost) {
    this.host = host;
  }

  /** `full` also offers to remove the key. */
  draw(full: boolean): HTMLElement {
    if (!this.asked) void this.ask().catch(report);
    const input = textInput({
      secret: true,
      name: 'voice-key',
      value: this.typed,
      placeholder: this.saved ? HIDDEN_KEY : t('Cole a chave aqui'),
    });
    input.ariaLabel = t('API key do Gemini');
    const badge = drawn('vault-badge', ICONS.shield);
    badge.append(t('no cofre'));
    const main = button('', 'primary', () => void this.press().catch(report), 'voice-key-save');
    const show = () => {
      // Only an untouched field stands for the key in the vault. With a saved key, typing one
      // letter hides the badge and turns Testar into Salvar; emptying the field turns both back.
      const stored = this.saved === true && !this.typed;
      badge.hidden = !stored;
      main.textContent = stored ? t('Testar') : t('Salvar');
      main.disabled = this.state.kind === 'checking' || (!this.saved && !this.typed.trim());
    };
    listen(input, 'input', () => {
      this.typed = input.value;
      show();
    });
    listen(input, 'keydown', (event) => {
      // Enter saves and, unlike the button, does not test a stored key: with an empty field `save`
      // returns at once. An Enter that ends an IME composition is left alone.
      if (event.key === 'Enter' && !event.isComposing) void this.save().catch(report);
    });
    show();
    const box = h('div', 'voice-key-input');
    box.append(input, badge);
    const line = h('div', 'voice-key-line');
    line.append(box, main);
    if (full && this.saved) {
      line.append(button(t('Remover'), 'secondary', () => void this.remove().catch(report), 'voice-key-remove'));
    }
    const el = h('div', 'voice-key');
    el.append(line, this.status());
    return el;
  }

  private async ask(): Promise<void> {
    this.asked = true;
    const saved = await this.host.keySaved();
    // A key saved or removed during the wait has already set `saved`, and this older answer must
    // not overwrite it.
    this.saved ??= saved;
    this.host.refresh();
  }

  private press(): Promise<void> {
    return this.saved && !this.typed ? this.test() : this.save();
  }

  private async save(): Promise<void> {
    const key = this.typed.trim();
    // Enter gets here even while the button is disabled, so a running check has to be looked for
    // again.
    if (!key || this.state.kind === 'checking') return;
    if (!(await this.store(key))) return;
    // Comes before `test`, whose first refresh may draw the page: by then nothing should build on
    // what the old key allowed.
    this.onSaved?.();
    await this.test();
  }

  private async remove(): Promise<void> {
    if (!(await this.store(null))) return;
    this.onSaved?.();
    this.host.refresh();
  }

  /** A refused change leaves everything as it was, and says why. */
  private async store(key: string | null): Promise<boolean> {
    // `saveKey` answers undefined on success and the reason otherwise. A null key asks for the
    // removal.
    const message = await this.host.saveKey(key);
    if (message !== undefined) {
      this.show({ kind: 'notStored', message });
      return false;
    }
    this.typed = '';
    this.saved = key !== null;
    // The last verdict was about the previous key, so it goes together with the typed text.
    this.state = { kind: 'unknown' };
    return true;
  }

  private async test(): Promise<void> {
    this.show({ kind: 'checking' });
    // A rejected check ends as offline; left at checking, the state would keep the button
    // disabled.
    this.show(await this.host.check().then(stateOf, (error: Error) => ({ kind: 'offline', message: error.message })));
  }

  private show(state: KeyState): void {
    this.state = state;
    this.host.refresh();
  }

  private status(): HTMLElement {
    const el = h('div', 'voice-key-status');
    el.role = 'status';
    // In the unknown state, the link for making a key shows while `saved` is false or still null.
    // A stored key that was not tested leaves the line empty.
    const { state } = this;
    const tell = (icon: string, tone: string, text: string) => {
      const words = h('span', 'voice-key-words', text);
      if (tone !== 'running') words.title = text; // the service's own words may be cut
      el.append(drawn(`voice-status-icon ${tone}`, icon), words);
    };
    if (state.kind === 'checking') el.append(h('span', 'spinner'), t('Conferindo com o Google…'));
    else if (state.kind === 'works') tell(OK_CIRCLE, 'running', t('A chave funciona.'));
    else if (state.kind === 'refused') tell(REFUSED, 'error', t('O Google recusou esta chave: %@', state.message));
    else if (state.kind === 'notStored') tell(REFUSED, 'error', state.message);
    else if (state.kind === 'offline') tell(OFFLINE, 'waiting', t('Não deu para conferir agora: %@', state.message));
    else if (!this.saved) el.append(this.keyPage());
    return el;
  }

  private keyPage(): HTMLElement {
    const el = h('button', 'voice-link', t('Criar a chave no Google AI Studio'));
    el.type = 'button';
    el.name = 'voice-key-page';
    el.title = KEY_PAGE;
    el.append(drawn('', EXTERNAL));
    onClick(el, () => this.host.openExternal(KEY_PAGE));
    return el;
  }
}
