/*
 * Sets up web pages as a card kind and ties their hub to the window. Engine events and deletions
 * flow into the hub, while each card reaches back through a host bound to its own board. Setup
 * order matters: the tool button is added before the tools are offered, and the card kind is
 * registered before the boards render again.
 */
import { report } from '../../../shared/report.ts';
import { api } from '../../base/api.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import type { Board } from '../../canvas/board.ts';
import { cardKinds } from '../../canvas/card-kinds.ts';
import { isOnScreen } from '../../card-actions/card-on-screen.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { machineChoices } from '../../machines/choices.ts';
import { trustHostKey } from '../../machines/host-key.ts';
import { PortalCard } from '../../portals/card.ts';
import type { PortalHost } from '../../portals/host.ts';
import { PortalHub } from '../../portals/hub.ts';
import { byId, h, listen } from '../../ui/element.ts';
import { onClick } from '../../ui/forms.ts';
import { icon } from '../../ui/icons.ts';
import { markup } from '../../ui/markup.ts';
import { tip } from '../../ui/tip.ts';
import { TIPS } from '../../ui/tips.ts';
import type { Parts, WindowParts } from '../parts.ts';

/** The web pages of the window. From now on their cards show. */
export function portals(app: WindowParts): PortalHub {
  const { canvas, engine, events, intents, switching, theme, toasts, tools, workspaces } = app;
  addTool(() => tools.toggle('portal'));
  const hub = new PortalHub({
    api,
    canvas,
    toast: toasts.show,
    ready: () => engine.ready,
    // Tries the boards already there, then loads a known workspace hidden; an unknown id gives
    // null.
    board: async (id) => canvas.boards.get(id) ?? (workspaces.has(id) ? switching.loadHidden(id) : null),
  });
  // Stands where `events.on` takes a parser, so these payloads reach the hub unparsed.
  const asItIs = (payload: unknown) => payload;
  events.on('portal.call', asItIs, (call) => void hub.call(call).catch(report));
  events.on('whatsapp.job', asItIs, (job) => hub.whatsAppJob(job));
  events.on('portal.profiles.changed', asItIs, (list) => hub.profiles.receive(list));
  // Deleted nodes are dropped from the hub too, whichever board the intent was for.
  intents.made.on(({ intent }) => intent.kind === 'deleteNodes' && hub.forget(intent.nodes));
  // Each card gets a host made for its board, so its later changes go to that board even when
  // another is current.
  cardKinds.set('browser', {
    shows: (node) => node.browser !== undefined && has('portals'),
    create: (node, board) => hub.greet(new PortalCard(node, board.id, portalHost(app, hub, board))),
  });
  listen(document, 'visibilitychange', () => hub.selectionChanged(canvas.current));
  theme.changed.on(() => hub.selectionChanged(canvas.current));
  // Boards that were there before the kind was registered need this render to show their portal
  // cards.
  for (const board of canvas.boards.values()) board.render();
  tools.offer();
  return hub;
}

/**
 * The tree tool's button must already be in the page, as the new one is placed right after it.
 */
function addTool(choose: () => void): void {
  const el = h('button', 'tool');
  el.id = 'tool-portal';
  el.type = 'button';
  el.innerHTML = markup(icon('globe', 20, { stroke: 1.45 }));
  tip(el, TIPS.portal(), t('Portal: uma página da web no canvas'));
  onClick(el, choose);
  byId('tool-tree').after(el);
}

/** What the portals of one workspace ask of the window. */
function portalHost(
  { canvas, intents, servers, toasts }: Parts<'canvas' | 'intents' | 'servers' | 'toasts'>,
  hub: PortalHub,
  board: Board,
): PortalHost {
  return {
    request: api.request,
    toast: toasts.show,
    profiles: hub.profiles,
    ready: () => intents.ready,
    set(node, fields) {
      // Waits until the running code has finished, then checks that the node still stands. A card
      // that reports a change while it is being removed thus sends no intent for a node that is
      // gone.
      queueMicrotask(() => {
        const stands = board.store.view.nodes.some(({ id }) => id === node);
        if (stands) intents.send(board, { kind: 'setPortal', node, ...fields });
      });
    },
    machineName: (target) => cardHooks.placeName(target),
    machines: () => machineChoices(servers),
    // Undefined for a local target and for an alias without a status, so neither has a key
    // waiting.
    waitingKey: (target) => (target.kind === 'host' ? servers.status.get(target.alias)?.hostKey : undefined),
    trustKey: (key) => trustHostKey(api, key, toasts.show),
    async reach(target) {
      // A local target matches no server, so nothing is requested for it.
      const server = servers.servers.find(({ alias }) => target.kind === 'host' && target.alias === alias);
      if (server) await api.request('server.connect', { id: server.id }); // the page itself tells what is wrong
    },
    touched: (id) => canvas.use(board, id),
    // A hidden document makes every card count as not shown, wherever it lies on the canvas.
    isShown: (id) => !document.hidden && isOnScreen(canvas, board, id),
    forwarded: () => hub.stats.forwarded++,
    notify: (card, notice) => hub.pageNotification(card, notice),
  };
}
