import { t } from '../base/i18n.ts';
import { h, leavesKeyboard, listen } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { markup } from '../ui/markup.ts';
import type { CardView } from './card.ts';
import { cardHooks } from './card-hooks.ts';

const XMARK = drawing('<path d="m5 5 6 6M11 5l-6 6"/>', 16, { stroke: 1.5, grid: 16 });

const EYE_OFF = drawing(
  '<path d="M10.7 5.1A10.7 10.7 0 0 1 21.9 11.65a1 1 0 0 1 0 .7 10.7 10.7 0 0 1-1.44 2.49"/>' +
    '<path d="M14.08 14.16a3 3 0 0 1-4.24-4.24"/><path d="m2 2 20 20"/>' +
    '<path d="M17.48 17.5A10.75 10.75 0 0 1 2.06 12.35a1 1 0 0 1 0-.7 10.75 10.75 0 0 1 4.45-5.14"/>',
  30,
  { stroke: 1.6 },
);

/** The microphone of the buttons that dictate into a card. */
export const micIcon = (size: number, stroke = 1.6): string =>
  drawing('<rect x="9" y="2" width="6" height="13" rx="3"/><path d="M19 10v2a7 7 0 0 1-14 0v-2M12 19v3"/>', size, {
    stroke,
  });

/** A button of the card that the canvas does not see: a press on it neither selects nor drags the card. */
function cardButton(className: string, drawing: string, title: string, label: string, click: () => void) {
  const button = h('button', className);
  button.type = 'button';
  button.tabIndex = -1;
  button.innerHTML = markup(drawing);
  button.title = title;
  button.ariaLabel = label;
  for (const type of ['mousedown', 'dblclick'] as const) listen(button, type, (event) => event.stopPropagation());
  listen(button, 'click', (event) => {
    event.stopPropagation();
    click();
  });
  return button;
}

const unseen = (button: HTMLButtonElement) => {
  listen(button, 'pointerdown', (event) => event.stopPropagation());
  return button;
};

/** The canvas sees the press on this one: it selects the card. */
export function closeButton(card: CardView): HTMLButtonElement {
  const { kind } = card.node;
  const title =
    kind === 'terminal'
      ? t('Fechar o terminal (dá para trazer de volta)')
      : kind === 'note'
        ? t('Excluir a nota')
        : t('Excluir…');
  return cardButton('card-close', XMARK, title, t('Fechar'), () => cardHooks.close?.(card));
}

export const nameButtonTitle = (naming: boolean): string =>
  naming ? t('Dando o nome…') : t('Renomear com IA: um nome curto pelo que você escreveu');

export function nameButton(card: CardView): HTMLButtonElement {
  const drawing = icon('sparkles', 13, { stroke: 1.6 });
  const click = () => {
    if (!card.naming) cardHooks.nameByAI?.(card);
  };
  const button = cardButton('card-name-ai', drawing, nameButtonTitle(false), t('Renomear com IA'), click);
  button.hidden = true;
  return unseen(button);
}

/** Cards that take dictation put this where they want it; the style sheet shows it while there is voice. */
export function micButton(card: CardView, className: string): HTMLButtonElement {
  const title = t('Falar: ditar o texto com a voz');
  const click = () => cardHooks.voice?.(card);
  const button = unseen(cardButton(`card-mic ${className}`, micIcon(15), title, t('Falar'), click));
  leavesKeyboard(button); // who stops it by a click goes on writing
  return button;
}

/** Shows the content of a blurred card again. */
export function eyeButton(card: CardView): HTMLButtonElement {
  const title = t('Mostrar o conteúdo');
  return unseen(cardButton('blur-eye', EYE_OFF, title, title, () => cardHooks.unblur?.(card)));
}
