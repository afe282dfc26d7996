import type { PortalCard } from '../portals/card.ts';
import type { WindowParts } from '../window/parts.ts';

/** One portal in detail. */
function described(card: PortalCard) {
  const {
    agentDepth,
    bar,
    busy,
    console: lines,
    downloads,
    guestId,
    messageText,
    notices,
    pageSize,
    spec,
    stats,
  } = card;
  return {
    ...card.state(),
    spec,
    busy,
    stats,
    agentDepth,
    pageSize,
    guest: guestId,
    field: bar.address.value,
    message: messageText,
    notice: notices.text,
    question: notices.question,
    downloads: downloads.all,
    console: lines,
    pictureWidth: card.el.querySelector('canvas')?.width ?? 0,
    drawn: card.view.drawn,
  };
}

export function portalReaders({ extras }: WindowParts) {
  return {
    portal: (id: string) => {
      const card = extras.now?.portals.find(id);
      return card ? described(card) : null;
    },
    portalHub: () => {
      const hub = extras.now?.portals;
      return hub ? { ...hub.stats, isHosted: hub.isHosted, profiles: hub.profiles.list } : null;
    },
  };
}
