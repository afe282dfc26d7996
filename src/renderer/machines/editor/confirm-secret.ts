/*
 * Puts a yes-or-no question about showing or copying a secret over an open sheet, and hands back
 * the promised answer with a way to cancel. The sheet's other children are inert while the
 * question stands. The buttons, the keys and cancel() run through one function, which removes the
 * listener and the layer, wakes the children and settles the promise.
 */
import type { SecretKind } from '../../../shared/bridge.ts';
import { t } from '../../base/i18n.ts';
import { drawn, h, listen } from '../../ui/element.ts';
import { button } from '../../ui/forms.ts';
import { cardIcon } from '../../ui/icons/card-icons.ts';
import type { Sheet } from '../../ui/sheet.ts';

type Title = (server: string) => string;

const TITLES: Readonly<Record<SecretKind, readonly [show: Title, copy: Title]>> = {
  password: [(name) => t('Mostrar a senha de “%@”?', name), (name) => t('Copiar a senha de “%@”?', name)],
  privateKey: [
    (name) => t('Mostrar a chave privada de “%@”?', name),
    (name) => t('Copiar a chave privada de “%@”?', name),
  ],
  passphrase: [
    (name) => t('Mostrar a senha da chave de “%@”?', name),
    (name) => t('Copiar a senha da chave de “%@”?', name),
  ],
};

export interface SecretQuestion {
  answer: Promise<boolean>;
  cancel(): void;
}

/** Asks over the editor's panel, which stays open beneath. */
export function confirmSecret(sheet: Sheet, kind: SecretKind, copy: boolean, server: string): SecretQuestion {
  const layer = h('div', 'secret-confirm');
  layer.dataset.sheet = 'secret-confirm';
  layer.role = 'alertdialog';
  // A fixed copy, taken before the layer joins the sheet, so the same elements are put to sleep
  // and woken again.
  const below = [...sheet.el.children] as HTMLElement[];
  let settle: (yes: boolean) => void = () => {};
  const answer = new Promise<boolean>((resolve) => (settle = resolve));
  // A promise settles once, so a cancel() that comes after a yes does not turn it into a no.
  const end = (yes: boolean) => {
    stop();
    layer.remove();
    for (const el of below) el.inert = false;
    settle(yes);
  };
  // Captured at the window, so that Escape and Enter answer the question before a handler inside
  // the sheet sees them.
  const stop = listen(
    window,
    'keydown',
    (event) => {
      if (event.key !== 'Escape' && event.key !== 'Enter') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      // Enter is a yes unless the focus is on the cancel button. The target may be something
      // without matches, such as the document.
      const onCancel = (event.target as HTMLElement).matches?.('button[name=cancel]');
      end(event.key === 'Enter' && !onCancel);
    },
    true,
  );

  const title = TITLES[kind][copy ? 1 : 0](server);
  layer.ariaLabel = title;
  const ico = drawn('sheet-icon', cardIcon('lock.shield', 18));
  const message = copy
    ? t(
        'Este computador não tem como pedir a sua senha do sistema (Windows Hello ou polkit). Confirme para copiar. Ela sai da área de transferência em 60 s.',
      )
    : t(
        'Este computador não tem como pedir a sua senha do sistema (Windows Hello ou polkit). Confirme para mostrar. Ela some em 30 s.',
      );
  const yes = button(copy ? t('Copiar') : t('Mostrar'), 'primary', () => end(true), 'confirm');
  const buttons = h('div', 'secret-confirm-buttons');
  buttons.append(
    button(t('Cancelar'), 'secondary', () => end(false), 'cancel'),
    yes,
  );
  const card = h('div', 'secret-confirm-card panel');
  card.append(ico, h('strong', 'sheet-title', title), h('p', 'sheet-message', message), buttons);
  layer.append(card);
  for (const el of below) el.inert = true;
  sheet.el.append(layer);
  yes.focus();
  return { answer, cancel: () => end(false) };
}
