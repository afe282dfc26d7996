/*
 * Wires the first-start setup and the agent installer to the window. The setup's actions go
 * through inWorkspace, which makes a workspace first when there is none, so a terminal always has
 * a place to open. The installer works on the board shown at that moment and finds a free spot
 * there for its card.
 */
import { LOCAL } from '../../../shared/target.ts';
import { api } from '../../base/api.ts';
import { t } from '../../base/i18n.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { nextSpot } from '../../geometry/free-spot.ts';
import { KeyField } from '../../settings/voice/key-field.ts';
import { AgentInstaller } from '../../setup/agent-installer.ts';
import { SetupController } from '../../setup/controller.ts';
import { byId } from '../../ui/element.ts';
import type { Parts } from '../parts.ts';
import { showsSetup } from './first-start.ts';
import { voicePageHost } from './voice-page.ts';
import { newWorkspace } from './workspaces.ts';

/** Terminals need a workspace to stand in: a new person makes one first. */
function inWorkspace(app: Parts<'switching' | 'workspaces'>, run: () => void): void {
  // With one workspace or more the action runs at once. With none it is handed to newWorkspace as
  // its follow-up.
  if (app.workspaces.items.length > 0) run();
  else newWorkspace(app, run);
}

export function setupController(
  app: Parts<
    | 'engineSettings'
    | 'preferences'
    | 'settings'
    | 'sidebar'
    | 'switching'
    | 'terminals'
    | 'theme'
    | 'toasts'
    | 'workspaces'
  >,
): SetupController {
  const setup = new SetupController({
    api,
    app: byId('app'),
    autoShow: showsSetup(),
    installKind: new URLSearchParams(location.search).get('install') ?? 'dev',
    // The empty action is deliberate: finishing only has to make sure that a workspace exists.
    finished: () => inWorkspace(app, () => {}),
    // A null agent becomes undefined, so the call reads as if that argument were left out.
    newTerminal: (agent) => inWorkspace(app, () => app.terminals.open(LOCAL, undefined, agent ?? undefined)),
    newServer: () => inWorkspace(app, () => app.sidebar.editServer(null)),
    newWorkspace: () => newWorkspace(app),
    keys: (kind) => (kind === 'agent' ? 'Ctrl⇧T' : 'Ctrl⇧N'),
    toast: app.toasts.show,
    shownChanged(shown) {
      document.body.classList.toggle('setup-shown', shown);
      // Only on hiding, not on showing, is the engine asked to look again.
      if (!shown) void app.engineSettings.lookAgain(); // agents may have been installed
    },
    // The field is made once per call; the function returned draws that same field again.
    voiceField: (refresh) => {
      const key = new KeyField(voicePageHost(app, refresh));
      return () => key.draw(false);
    },
  });
  app.theme.changed.on(() => setup.retheme());
  return setup;
}

export function agentInstaller(app: Parts<'canvas' | 'terminals' | 'toasts'>): AgentInstaller {
  const { canvas, terminals, toasts } = app;
  return new AgentInstaller({
    api,
    board: () => canvas.current,
    placeName: (target) => cardHooks.placeName(target),
    frame: (board) => {
      // The frames of all cards on the board count as taken, so the new one is placed with them in
      // view.
      const taken = [...board.cards.values()].map((card) => card.frame);
      return nextSpot(board.cam, canvas.areas.area, terminals.size, taken);
    },
    openShell: (target, directory) => terminals.create({ target, agent: null, title: t('Terminal'), directory }),
    show(board, id) {
      const card = board.cards.get(id);
      // The card may be gone, or another board shown, by the time this is called. Moving the view
      // then would act on the wrong board.
      if (!card || canvas.current !== board) return;
      canvas.moves.reveal(card);
      canvas.focusCard(card);
    },
    toast: toasts.show,
  });
}
