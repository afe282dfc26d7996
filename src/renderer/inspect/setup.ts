import type { CodingAgent } from '../../shared/coding-agents.ts';
import type { SetupStep } from '../../shared/setup.ts';
import { machineTarget } from '../machines/choices.ts';
import type { WindowParts } from '../window/parts.ts';

/** The guided first setup, and what is new in a version. */
export function setupReaders({ extras }: WindowParts) {
  return {
    setup: () => {
      const { setup } = extras.now ?? {};
      if (!setup) return null;
      const { drawn, shown, status, step, terminal } = setup;
      const { channel = null, state = null, text = '' } = terminal ?? {};
      return { shown, step, drawn, status, terminal: terminal && { channel, state, text } };
    },
    /** A step with fixed states, and what its terminal would have printed. */
    setupScene: async (step: SetupStep, status: unknown, terminal?: { title: string; text: string }) =>
      (await extras.load()).setup.showScene(step, status, terminal),
    /** Shows the latest announcement of a state, as if the engine had told it. */
    announce: async (state: unknown) => {
      const { announcements } = await extras.load();
      announcements.changed(state);
      announcements.showLatest();
    },
    /** True when the agent may open there; else its installation is offered. */
    offerInstall: async (alias: string, agent: CodingAgent) =>
      (await extras.load()).installer.open({ target: machineTarget(alias), agent, directory: null, open: () => {} }),
    openSetup: () => extras.use(({ setup }) => setup.open()),
    hideSetup: () => extras.now?.setup.hideScene(),
  };
}
