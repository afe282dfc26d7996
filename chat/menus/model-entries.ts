// What the model menu offers.
import type { ChatPageMessage } from '../../src/shared/chat.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { currentModel } from './levels.ts';
import type { ChatMenuEntry } from './menu.ts';

/** A message for the engine, or something the menu does itself. */
export type ModelChoice = ChatPageMessage | 'custom' | 'reload';
type Entry = ChatMenuEntry<ModelChoice>;

const SEPARATOR: Entry = { separator: true };

export const noModels = (): string => t('O agente ainda não disse quais modelos oferece.');

/**
 * Builds the menu's entries in order: a typed model, the listed ones, the fast mode, then the
 * extra actions behind a rule. Values that are objects go to the engine as they are; the plain
 * words are handled by the menu.
 */
export function modelEntries(reloading: boolean): Entry[] {
  const { models = [], model, customModels, modelsReload, fastMode } = state.info;
  const current = currentModel();
  const entries: Entry[] = [];
  // A model that matches nothing in the list gets its own checked entry on top, so the menu still
  // shows what is in use. With an empty list it is left out.
  if (!current && model && customModels && models.length > 0) {
    const value = { type: 'model', value: model };
    entries.push({ name: model, detail: t('Modelo digitado'), mono: true, checked: true, value, key: 'typed' });
  }
  for (const one of models) {
    const { value, name, detail, disabled } = one;
    const choice = { type: 'model', value };
    // The prefix keeps a model's key apart from fixed keys such as fast or reload.
    entries.push({ name, detail, disabled, checked: one === current, value: choice, key: `model:${value}` });
  }
  if (current?.fast) {
    // Choosing the entry posts the opposite of the present state.
    const on = fastMode === 'on';
    const detail = t('Respostas mais rápidas, com custo maior');
    entries.push(SEPARATOR, {
      name: t('Modo rápido'),
      detail,
      checked: on,
      value: { type: 'fast', on: !on },
      key: 'fast',
    });
  }
  const extra: Entry[] = [];
  if (customModels) {
    const detail = t('Digite o id de um modelo que não está na lista');
    extra.push({ name: t('Outro modelo…'), detail, value: 'custom', key: 'custom' });
  }
  if (modelsReload) extra.push(reloadEntry(reloading));
  // With no extra actions an empty list may go back as it is, because openMenu then shows its
  // empty text. With extras the menu is not empty, so the same text has to come in as a disabled
  // entry.
  if (extra.length === 0) return entries;
  if (models.length === 0) entries.push({ name: noModels(), disabled: true, key: 'none' });
  return [...entries, SEPARATOR, ...extra];
}

function reloadEntry(reloading: boolean): Entry {
  const key = 'reload';
  if (reloading) return { name: t('Atualizando a lista…'), busy: true, disabled: true, key };
  const name = t('Atualizar lista');
  if (state.info.modelsReload !== 'restart') {
    return { name, detail: t('Pergunta de novo ao agente quais modelos ele tem'), value: 'reload', key };
  }
  const { status, requests, connection } = state;
  // Where a reload restarts the agent, it is offered only while nothing would be interrupted: no
  // turn, no background work, no open request, and no start under way.
  const rests = !status.busy && !status.background?.length && requests.length === 0 && connection.state !== 'starting';
  return rests
    ? { name, detail: t('Reinicia o agente e continua esta conversa'), value: 'reload', key }
    : { name, detail: t('Quando o agente parar: ele reinicia e continua esta conversa'), disabled: true, key };
}
