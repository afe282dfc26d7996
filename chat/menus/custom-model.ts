/*
 * Turns the open menu into a small form where the person types a model id. The id is trimmed and
 * checked here only for its shape; a good one is posted to the engine with custom set, and then
 * the menu closes and the message box gets the keyboard back. A bad one marks the form as wrong
 * until the person types again.
 */
import { byId, el, wrap } from '../element.ts';
import { post } from '../link.ts';
import { agentName } from '../names.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { closeMenu, openForm } from './menu.ts';

const LONGEST = 200;

const isModelId = (id: string): boolean => id !== '' && !/\s/.test(id) && id.length <= LONGEST;

/** The model menu becomes a field for the id of a model that is not in the list. */
export function openCustomModel(anchor: HTMLElement): void {
  const field = el('input');
  field.id = 'model-field';
  field.type = 'text';
  field.autocomplete = 'off';
  field.spellcheck = false;
  field.placeholder = field.ariaLabel = t('Id do modelo');
  const use = el('button', 'button primary', t('Usar'));
  const form = el('form', 'model-form');
  const note =
    state.info.agent === 'codex'
      ? t('Vai com a próxima mensagem. Se o Codex não conhecer o modelo, a mensagem volta com o erro.')
      : t('O {0} confere o modelo com o provedor antes de trocar.', agentName());
  form.append(el('b', '', t('Outro modelo')), wrap('div', 'model-line', field, use), el('p', 'hint', note));

  const close = (): void => {
    closeMenu();
    byId('input').focus();
  };
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    const value = field.value.trim();
    if (isModelId(value)) {
      post({ type: 'model', value, custom: true });
      close();
      return;
    }
    form.classList.add('wrong');
    field.focus();
  });
  field.addEventListener('input', () => form.classList.remove('wrong'));
  field.addEventListener('keydown', (event) => {
    // While an input method composes, Enter and Escape belong to it, so they must not close the
    // form.
    if (event.isComposing) return;
    if (event.key === 'Escape') close();
    if (event.key === 'Escape' || event.key === 'Enter') event.stopPropagation(); // they stop no agent
  });
  // The form has to stand in the visible menu box before its field can take the focus.
  openForm(anchor, form);
  field.focus();
}
