import { type Appearance, type LanguageChoice, LANGUAGES } from '../../shared/settings.ts';
import { t } from '../base/i18n.ts';
import { AppearanceTiles } from '../settings/appearance-tiles.ts';
import { languageName } from '../settings/language.ts';
import { AnchoredPanel } from '../ui/anchored-panel.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';

export interface FooterPanelsHost {
  /** In force now: one that was forced from outside wins over the person's choice. */
  appearance(): Appearance;
  language(): LanguageChoice;
  setAppearance(appearance: Appearance): Promise<void>;
  chooseLanguage(language: LanguageChoice): void;
  themeAnchor(): HTMLElement;
}

type Kind = 'appearance' | 'language';

const flag = (body: string) =>
  `<svg class="flag" viewBox="0 0 18 13" width="18" height="13" aria-hidden="true">${body}</svg>`;
const stripes = [0, 2, 4, 6, 8, 10, 12].map((y) => `<path fill="#B22234" d="M0 ${y}h18v1H0z"/>`).join('');

export const FLAGS: Readonly<Partial<Record<LanguageChoice, string>>> = {
  'pt-BR': flag(
    '<path fill="#009C3B" d="M0 0h18v13H0z"/><path fill="#FFDF00" d="M9 1.5 16.5 6.5 9 11.5 1.5 6.5z"/>' +
      '<circle cx="9" cy="6.5" r="2.6" fill="#002776"/>',
  ),
  en: flag(`<path fill="#fff" d="M0 0h18v13H0z"/>${stripes}<path fill="#3C3B6E" d="M0 0h8v7H0z"/>`),
  es: flag('<path fill="#AA151B" d="M0 0h18v13H0z"/><path fill="#F1BF00" d="M0 3.25h18v6.5H0z"/>'),
};

/** The panels of the sidebar's foot. Both open at the same spot, above the button that asked for them. */
export class FooterPanels {
  private readonly host: FooterPanelsHost;
  private readonly panel = new AnchoredPanel();
  private kind: Kind | null = null;

  constructor(host: FooterPanelsHost) {
    this.host = host;
  }

  get shown(): Kind | null {
    return this.panel.shown ? this.kind : null;
  }

  toggle(kind: Kind, button: HTMLElement): void {
    this.kind = kind;
    const make = () => (kind === 'appearance' ? this.appearances() : this.languages());
    this.panel.toggle(button, make, (el, anchor) => {
      const theme = this.host.themeAnchor().getBoundingClientRect();
      const left = (theme.width > 0 ? theme : anchor).left - 6;
      el.style.left = `${Math.max(8, left)}px`;
      el.style.bottom = `${Math.max(8, innerHeight - anchor.top + 8)}px`;
    });
  }

  close(): void {
    this.panel.close();
  }

  private appearances(): HTMLElement {
    const { host } = this;
    const tiles = new AppearanceTiles(host.appearance(), (appearance) => {
      tiles.set(appearance);
      void host.setAppearance(appearance).then(() => tiles.set(host.appearance()));
    });
    return footerPanel('appearance', t('Aparência'), tiles.el);
  }

  private languages(): HTMLElement {
    const list = h('div', 'fp-list');
    list.role = 'radiogroup';
    const nameOf = (value: LanguageChoice) => (value === 'system' ? systemLanguage() : languageName(value));
    const rows = LANGUAGES.map((value) => {
      const row = radio('panel-row', value);
      const check = drawn('fp-check', icon('check', 14, { stroke: 2.1 }));
      row.append(drawn('ico', FLAGS[value] ?? icon('laptop', 16)), h('span', 'grow cut', nameOf(value)), check);
      onClick(row, () => {
        this.close();
        if (value !== this.host.language()) this.host.chooseLanguage(value);
      });
      return row;
    });
    list.append(...rows);
    choose(rows, this.host.language());
    const note = h('p', 'kest-note', t('O Kestrun reabre para trocar o idioma. Seus cartões continuam onde estão.'));
    return footerPanel('language', t('Idioma'), list, note);
  }
}

function footerPanel(kind: Kind, title: string, ...content: readonly HTMLElement[]): HTMLElement {
  const el = h('div', `footer-panel panel fp-${kind}`);
  el.dataset.panel = kind;
  el.role = 'dialog';
  el.ariaLabel = title;
  el.append(h('div', 'fp-title', title), ...content);
  return el;
}

function radio(className: string, value: string): HTMLButtonElement {
  const el = h('button', className);
  el.type = 'button';
  el.role = 'radio';
  el.dataset.value = value;
  return el;
}

function choose(buttons: readonly HTMLElement[], value: string): void {
  for (const button of buttons) {
    const chosen = button.dataset.value === value;
    button.classList.toggle('chosen', chosen);
    button.ariaChecked = String(chosen);
  }
}

function systemLanguage(): string {
  const { platform } = document.body.dataset;
  if (platform === 'win32') return t('Igual ao Windows');
  return platform === 'darwin' ? t('Igual ao Mac') : t('Igual ao sistema');
}
