/*
 * Sets up the window's cloud accounts around one controller. The controller reaches the window
 * through callbacks, which read the current board when they run, so a board switch needs no
 * rewiring. Its own changes come back through `changed`, which updates the tool button. Only after
 * the controller exists can the card kind be registered, since new cloud cards take `cloud.cards`.
 */
import { api } from '../../base/api.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import { withKeys } from '../../base/shortcuts.ts';
import { cardKinds } from '../../canvas/card-kinds.ts';
import { CloudCard } from '../../cloud/card.ts';
import { CloudController } from '../../cloud/cloud.ts';
import { freeSpot } from '../../geometry/free-spot.ts';
import { byId, h } from '../../ui/element.ts';
import { onClick } from '../../ui/forms.ts';
import { cloudIcon } from '../../ui/icons.ts';
import { markup } from '../../ui/markup.ts';
import { tip } from '../../ui/tip.ts';
import { TIPS } from '../../ui/tips.ts';
import type { Parts } from '../parts.ts';
import { closeSidePanels } from '../side-panels.ts';

/** The cloud accounts in their window: the sidebar's button, the tool, and the cards of all open boards. */
export function cloudAccounts(
  app: Parts<'attention' | 'canvas' | 'extras' | 'history' | 'intents' | 'sidebar' | 'toasts'>,
): CloudController {
  const { canvas, intents, toasts } = app;
  // The arrow reads `cloud` only on a click. It is declared on the next statement, so calling the
  // arrow while the tool is being built would throw a ReferenceError.
  const tool = cloudTool(() => cloud.togglePanel());
  const cloud: CloudController = new CloudController({
    api,
    parent: byId('app'),
    toast: toasts.show,
    current: () => canvas.current,
    // Frames of the board's present cards count as taken, so the new card's place is sought around
    // them, from the board's camera and the canvas area.
    freeFrame(board, size) {
      const taken = [...board.cards.values()].map((card) => card.frame);
      return freeSpot(board.cam, canvas.areas.area, size, taken);
    },
    show(board, id) {
      const card = board.cards.get(id);
      // A request for a board that is no longer current, or for a card that is gone, does nothing.
      // In tabs mode the card's tab is shown instead of moving the canvas.
      if (canvas.current !== board || !card) return;
      if (canvas.tabsMode) return canvas.hooks.showTab?.(id, true);
      canvas.moves.centerOn(card);
      canvas.select([id]);
    },
    remove: (board, card) => intents.send(board, { kind: 'deleteNodes', nodes: [card] }, true),
    changed() {
      tool.hidden = !cloud.enabled;
      tool.ariaPressed = String(cloud.panelOpen);
    },
    closeOthers: () => closeSidePanels(app),
  });
  app.sidebar.sidebar.attachCloud(cloud.button);
  cardKinds.set('cloud', {
    shows: (node) => node.cloud !== undefined && has('cloud'),
    create: (node) => new CloudCard(node, cloud.cards),
  });
  // Boards opened before this point were drawn without the kind; drawing them again lets their
  // cloud nodes get cards.
  for (const board of canvas.boards.values()) board.render();
  return cloud;
}

function cloudTool(toggle: () => void): HTMLButtonElement {
  const el = h('button', 'tool');
  el.id = 'tool-cloud';
  el.type = 'button';
  el.hidden = true;
  el.dataset.cloudToggle = '';
  el.innerHTML = markup(cloudIcon('cloud', 20, { stroke: 1.45 }));
  const help = t('Contas na nuvem: um cartão com uma conta do Google Cloud ou da AWS, logada à parte (⇧⌘U)');
  tip(el, TIPS.cloud(), withKeys(help));
  onClick(el, toggle);
  const text = byId('tool-text');
  // The tool goes before the text tool. Without that one it follows the portal tool, or else the
  // file tree tool.
  if (text) text.before(el);
  else (byId('tool-portal') ?? byId('tool-tree')).after(el);
  return el;
}
