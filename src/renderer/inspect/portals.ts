/*
 * Describes portal cards and their hub by combining the card's fields, what its bar and foot show,
 * and where the page stands in the window. Much is read from the drawn elements on purpose of
 * showing what a person sees, so the readers depend on the class names and button order of the
 * card.
 */
import { storageName } from '../../shared/portal-bridge.ts';
import type { PortalCard } from '../portals/card.ts';
import type { WindowParts } from '../window/parts.ts';
import { screenRect } from './canvas.ts';

/** One portal in detail. */
function described(card: PortalCard) {
  const { active, agentDepth, bar, busy, downloads, guestId, messageText, node, notices } = card;
  const { pageSize, spec, stats, view } = card;
  const foot = card.el.querySelector<HTMLElement>('.pt-foot')!;
  // Told apart by order alone: the first button of the foot is the machine, the second the
  // profile. Another button placed before them would shift both.
  const [machine, profile] = foot.querySelectorAll<HTMLElement>('button');
  // Read once, so that state and url in the record belong to the same moment.
  const state = card.state();
  // Without a guest id, partition, guest and web are null. A card with no profile passes its own
  // id to storageName, with false as the second argument; one with a profile passes the profile's
  // name and true.
  return {
    ...{ spec, state, title: node.title, busy, active, agentDepth },
    url: state.url,
    address: bar.address.value,
    placeholder: bar.address.placeholder,
    buttons: { back: !bar.back.disabled, forward: !bar.forward.disabled, reload: bar.reload.ariaLabel },
    device: Object.values(bar.devices).map((button) => button.ariaPressed === 'true'),
    // the foot
    footer: foot.textContent,
    target: machine?.textContent ?? '',
    profile: profile && !profile.hidden ? profile.textContent : null,
    partition: guestId ? storageName(spec.profile ?? card.id, spec.profile !== null, spec.target) : null,
    hint: foot.querySelector('.pt-hint')?.textContent || null,
    // over the page
    message: messageText || null,
    notice: notices.text,
    permission: notices.question,
    downloads: structuredClone(downloads.all),
    // the page
    guest: guestId || null,
    web: guestId ? { ...screenRect(view.el), cssW: pageSize.w, cssH: pageSize.h } : null,
    phone: bar.devices.phone.ariaPressed === 'true' ? screenRect(view.el) : null,
    pageSize,
    pictureWidth: card.el.querySelector('canvas')?.width ?? 0,
    drawn: view.drawn,
    stats: structuredClone(stats),
  };
}

export function portalReaders({ canvas, extras }: WindowParts) {
  return {
    portal: (id: string) => {
      const card = extras.now?.portals.find(id);
      // Without a board the empty object leaves selection undefined, and open becomes false. It is
      // true only when this card is the sole one selected, so two selected portals are both not
      // open.
      const { selection } = canvas.current?.chosen ?? {};
      return card ? { ...described(card), open: selection?.size === 1 && selection.has(id) } : null;
    },
    portals: () => {
      const hub = extras.now?.portals;
      // The hub's counters are cloned, but profiles is its own list.
      return hub ? { ...structuredClone(hub.stats), hosted: hub.isHosted, profiles: hub.profiles.list } : null;
    },
  };
}
