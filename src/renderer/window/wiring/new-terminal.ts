// The New terminal sheet in its window: what it may ask of the parts around it.

import type { TmuxSession } from '../../../shared/running-sessions.ts';
import type { Target } from '../../../shared/target.ts';
import { api } from '../../base/api.ts';
import { has } from '../../base/features.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { SessionsSection } from '../../new-terminal/running-sessions.ts';
import { type NewTerminalOptions, NewTerminalPanel } from '../../new-terminal/sheet.ts';
import type { Parts, WindowParts } from '../parts.ts';

/**
 * Without the `adopt` feature the `sessions` key is absent altogether, so the sheet gets no
 * builder for that section. With it, the sheet passes in its own way to close.
 */
export function openNewTerminal(app: WindowParts, options: NewTerminalOptions): void {
  const { accounts, servers } = app;
  new NewTerminalPanel(
    {
      api,
      servers,
      accounts,
      machineName: (target) => cardHooks.placeName(target),
      goToCard: (workspace, card) => app.goTo(workspace, card),
      ...(has('adopt') && { sessions: (close) => runningSessions(app, close) }),
    },
    options,
  ).open();
}

/**
 * Joins the section to the window: it gets names and homes from here, and its choices come back as
 * calls to adopt, open or go to a card. The tmux installer is offered only with the `setup`
 * feature.
 */
function runningSessions(
  app: Parts<'canvas' | 'extras' | 'goTo' | 'outside' | 'servers' | 'sessionsChanged' | 'terminals' | 'workspaces'>,
  close: () => void,
): SessionsSection {
  return new SessionsSection({
    api,
    placeName: (target) => cardHooks.placeName(target),
    workspaceName: (workspace) => app.workspaces.name(workspace),
    show: (workspace, node) => app.goTo(workspace, node),
    bring: (target, session, convert) => bringSession(app, target, session, convert),
    ...(has('setup') && { installTmux: () => app.extras.use(({ setup }) => setup.open()) }),
    close,
    reopen: (target) => app.terminals.open(target),
    homes: (target) => machineHomes(app, target),
    onSessionsChanged: (listener) => app.sessionsChanged.on(listener),
  });
}

async function bringSession(
  app: Parts<'canvas' | 'outside' | 'terminals'>,
  target: Target,
  session: TmuxSession,
  convert: boolean,
): Promise<void> {
  // Taken before the wait below, because the person may switch to another workspace while the
  // session is being adopted.
  const workspace = app.canvas.current?.id;
  const card = await app.terminals.adopt(target, session.name);
  // Nobody has to sit and watch: the agent is left to finish what it does.
  if (card && workspace && convert && session.external && has('convert')) {
    // Reached only if a card came of the adoption, a workspace was open at the start, the person
    // asked for it, the session is external and the feature exists. Otherwise the session just
    // stays adopted as a terminal.
    await app.outside.convert(workspace, card.id, true);
  }
}

/** Where a person's home is on a server, by the name that they log in with. */
export function machineHomes({ servers }: Parts<'servers'>, target: Target): string[] {
  // A local target, an unknown alias and a server without a user name all end in an empty list.
  const user = target.kind === 'host' ? servers.byAlias(target.alias)?.user : undefined;
  if (!user) return [];
  // The server's system is not known here, so both the Linux and the macOS place are given: `ana`
  // yields `/home/ana` and `/Users/ana`, while `root` yields just `/root`.
  return user === 'root' ? ['/root'] : [`/home/${user}`, `/Users/${user}`];
}
