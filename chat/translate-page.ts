import { byId, present } from './element.ts';
import { LOCALE, pieces, t } from './texts.ts';

const TITLES: Readonly<Record<string, () => string>> = {
  jump: () => t('Ir para o fim'),
  'find-previous': () => t('Anterior (Shift+Enter)'),
  'find-next': () => t('Próximo (Enter)'),
  'find-close': () => t('Fechar (Esc)'),
  attach: () => t('Anexar arquivos'),
  'mode-chip': () => t('Modo de permissão'),
  'model-chip': () => t('Modelo'),
  'effort-chip': () => t('Effort: quanto o modelo pensa'),
};

/** Elements inside a text take its places in their order; those that it does not name stay before it. */
function translate(el: Element): void {
  const text = (el as HTMLElement).dataset.t!;
  const children = [...el.children];
  const parts = pieces(t(text), ...children);
  const rest = children.filter((child) => !parts.includes(child));
  el.replaceChildren(...rest, ...present(parts));
}

export function translatePage(): void {
  document.documentElement.lang = LOCALE;
  document.querySelectorAll('[data-t]').forEach(translate);
  for (const [id, title] of Object.entries(TITLES)) {
    const el = byId(id);
    el.title = title();
    if (!el.matches('.chip')) el.ariaLabel = el.title; // those are named by what was chosen
  }
  const field = byId<HTMLInputElement>('find-field');
  field.placeholder = field.ariaLabel = t('Buscar na conversa');
}
