/*
 * Draws the bar over a page and passes what the person does there to the hooks. `show` brings in
 * the state from outside: it sets the buttons, the address and the row of tabs, and can be called
 * often, since it leaves an address being typed alone and rebuilds the tabs only when they differ.
 * The bar keeps the full address in `url`, while the field shows a short form until it has the
 * focus.
 */
import type { PortalPage, PortalTab } from '../../shared/portal-bridge.ts';
import type { PortalDevice } from '../../shared/portal-device.ts';
import { short, webAddress } from '../../shared/web-address.ts';
import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { iconButton, onClick } from '../ui/forms.ts';
import { icon, treeIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { drawUnpressed } from '../ui/press.ts';
import { tip } from '../ui/tip.ts';

export interface PortalBarHooks {
  go(to: { url: string } | 'back' | 'forward' | 'reload' | 'stop'): void;
  device(text: 'mobile' | null): void;
  tab(tab: number, close: boolean): void;
  /** The keyboard goes to the page. */
  leave(): void;
}

const RELOAD = treeIcon('reload', 14);
const STOP = treeIcon('xmark', 14);

/** Where the page is and how it is seen, over the page; below it the pop-ups that became tabs. */
export class PortalBar {
  readonly el = h('div', 'pt-bar');
  readonly address = h('input', 'pt-address');
  /**
   * The button handlers look up `hooks` when clicked, since these fields are made before the
   * constructor has set it.
   */
  readonly back = iconButton(treeIcon('chevronLeft', 15), { title: t('Voltar') }, () => this.hooks.go('back'), 'back');
  readonly forward = iconButton(
    treeIcon('chevronRight', 15),
    { title: t('Avançar') },
    () => this.hooks.go('forward'),
    'forward',
  );
  readonly reload = iconButton(RELOAD, { title: t('Recarregar') }, () => this.reloadOrStop(), 'reload');
  readonly devices = {
    desktop: iconButton(
      treeIcon('desktop', 15),
      { title: t('Ver como desktop') },
      () => this.hooks.device(null),
      'desktop',
    ),
    phone: iconButton(icon('phone', 15), { title: t('Ver como celular') }, () => this.hooks.device('mobile'), 'phone'),
  };
  readonly tabs = h('div', 'pt-tabs');
  private readonly hooks: PortalBarHooks;
  private url = '';
  private loading = false;
  private tabsKey = '';

  constructor(hooks: PortalBarHooks) {
    this.hooks = hooks;
    const { address, devices, el } = this;
    address.type = 'text';
    address.name = 'address';
    address.placeholder = t('Endereço da página');
    address.ariaLabel = address.placeholder;
    address.spellcheck = false;
    address.autocomplete = 'off';
    // Editing starts from the full address, all selected, so that typing replaces it.
    listen(address, 'focus', () => {
      address.value = this.url;
      address.select();
    });
    // Text that was typed but not entered is dropped here, and the short form of `url` comes back.
    listen(address, 'blur', () => {
      address.classList.remove('wrong');
      this.showAddress();
    });
    listen(address, 'input', () => address.classList.remove('wrong'));
    listen(address, 'keydown', (event) => this.key(event));
    el.append(this.back, this.forward, this.reload, address, devices.desktop, devices.phone);
    this.tabs.hidden = true;
  }

  /** Null: there is no page yet. */
  show(page: PortalPage | null, url: string, tabs: readonly PortalTab[], device: PortalDevice): void {
    this.url = url;
    this.back.disabled = !page?.back;
    this.forward.disabled = !page?.forward;
    this.reload.disabled = !url;
    drawUnpressed(this.reload, () => this.showLoading(page?.loading === true)); // who stops a page must not load it anew
    this.devices.desktop.ariaPressed = String(device.kind === 'desktop');
    this.devices.phone.ariaPressed = String(device.kind === 'phone');
    // A page that reports while the person types must not overwrite the text; the blur catches up
    // later.
    if (document.activeElement !== this.address) this.showAddress();
    this.showTabs(tabs, page?.tab ?? 0);
  }

  /**
   * The icon, the tip and `loading` change together, because `reloadOrStop` goes by `loading`.
   * Setting it earlier than the icon would make the click do something other than what the button
   * shows.
   */
  private showLoading(loading: boolean): void {
    if (loading === this.loading) return;
    this.loading = loading;
    this.reload.innerHTML = markup(loading ? STOP : RELOAD);
    tip(this.reload, { title: loading ? t('Parar') : t('Recarregar') });
  }

  private showAddress(): void {
    this.address.value = this.url && short(this.url);
  }

  private reloadOrStop(): void {
    this.hooks.go(this.loading ? 'stop' : 'reload');
  }

  private key(event: KeyboardEvent): void {
    // Keys typed here stay here, those of an input method included, so handlers further out do not
    // see them.
    event.stopPropagation();
    // An Enter that only confirms an input method's text must not open the address.
    if (event.isComposing) return;
    if (event.key === 'Escape') this.hooks.leave();
    if (event.key !== 'Enter') return;
    // Text that makes no address marks the field and keeps the keyboard there; the next input
    // clears the mark.
    const url = webAddress(this.address.value);
    this.address.classList.toggle('wrong', url === null);
    if (url === null) return;
    // Set before the keyboard leaves, so that the blur shows the new address and not the one
    // before.
    this.url = url;
    this.hooks.go({ url });
    this.hooks.leave();
  }

  private showTabs(tabs: readonly PortalTab[], current: number): void {
    // The chosen tab is part of the key, so a mere switch redraws too. When nothing differs the
    // old elements stay, and with them the focus or a press on one of their buttons.
    const key = JSON.stringify([current, tabs]);
    if (key === this.tabsKey) return;
    this.tabsKey = key;
    // A single page needs no row: it appears with the second tab and goes when one is left.
    this.tabs.hidden = tabs.length < 2;
    this.tabs.replaceChildren(...(tabs.length < 2 ? [] : tabs.map((tab) => this.tab(tab, tab.tab === current))));
  }

  private tab({ tab, title, url }: PortalTab, chosen: boolean): HTMLElement {
    const el = h('div', chosen ? 'pt-tab chosen' : 'pt-tab');
    // A tab without a title goes by its short address, and without that by a general name, which
    // the close button's title repeats.
    const name = title || short(url) || t('Nova página');
    const label = h('button', 'pt-tab-label cut', name);
    label.type = 'button';
    label.ariaPressed = String(chosen);
    onClick(label, () => this.hooks.tab(tab, false));
    const close = iconButton(treeIcon('xmark', 11), { title: t('Fechar “%@”', name) }, () => this.hooks.tab(tab, true));
    el.append(label, close);
    return el;
  }
}
