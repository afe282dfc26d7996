import type { SetupStep } from '../../shared/setup.ts';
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
    openSetup: () => extras.use(({ setup }) => setup.open()),
    endSetupScene: () => extras.now?.setup.hideScene(),
  };
}
