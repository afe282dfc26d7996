/*
 * Shows the two providers as a radio group and reports a click through the callback. A click does
 * not mark the tile by itself: the look changes when render() is called with the chosen provider,
 * which finds the buttons in the map that the constructor filled.
 */
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick, section } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import type { AccountDraft } from './account-draft.ts';

type Provider = AccountDraft['provider'];

/** The cloud that a new account is of. */
export class ProviderTiles {
  readonly el: HTMLElement;
  private readonly tiles = new Map<Provider, HTMLButtonElement>();

  constructor(choose: (provider: Provider) => void) {
    const tiles = h('div', 'tiles');
    tiles.role = 'radiogroup';
    tiles.ariaLabel = t('Provedor');
    const lines = {
      gcloud: ['Google Cloud', t('gcloud: entrar com a conta Google')],
      aws: ['AWS', t('AWS CLI v2: SSO da empresa, aws login ou chave de acesso')],
    } as const;
    for (const provider of ['gcloud', 'aws'] as const) {
      const el = h('button', 'tile cloud-tile');
      el.type = 'button';
      el.role = 'radio';
      el.value = provider;
      const [title, line] = lines[provider];
      const text = h('span');
      text.append(h('span', 'cloud-tile-title', title), h('span', 'kest-note', line));
      // The empty span holds the icon's place and must stay the first child, because render()
      // replaces whatever comes first.
      el.append(h('span', 'ico'), text);
      onClick(el, () => choose(provider));
      this.tiles.set(provider, el);
      tiles.append(el);
    }
    this.el = section(t('Provedor'), tiles);
  }

  /**
   * Needed once after construction too, since the tiles start with neither icon nor checked state.
   */
  render(chosen: Provider): void {
    for (const [provider, tile] of this.tiles) {
      const isChosen = provider === chosen;
      tile.classList.toggle('chosen', isChosen);
      tile.ariaChecked = String(isChosen);
      tile.firstElementChild!.replaceWith(drawn('ico', cloudIcon(isChosen ? 'checkCircle' : 'cloud', 18)));
    }
  }
}
