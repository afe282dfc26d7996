/*
 * Plays the steps of the setup from made-up data, so nothing is installed and nobody signs in.
 * Three states of a computer are written out as plain objects, and `scene` turns a step, a state
 * and an optional terminal text into a screen. The values travel as JSON inside a script that the
 * window runs, so they must survive being serialized. The announcement takes the same way with a
 * message in three languages.
 */
import type { SetupStep } from '../../../src/shared/setup.ts';
import type { Screen, Screens } from './stage.ts';

/**
 * `more` is spread last, so it adds fields such as `version` and would also win over `state`.
 */
const tool = (name: string, state: string, more = {}) => ({ tool: name, state, ...more });
const account = (agent: string, state: string, more = {}) => ({ agent, state, ...more });

const computer = { machine: 'ana-thinkpad', system: 'Ubuntu 24.04.3 LTS', person: 'Ana' };

/**
 * Has neither accounts nor a run: nothing is set up yet, and the tools are missing, being checked
 * or failed.
 */
const fresh = {
  ...computer,
  tools: [
    tool('tmux', 'missing', { installable: false }),
    tool('claude', 'missing'),
    tool('codex', 'checking'),
    tool('cursor', 'failed', { code: 127 }),
    tool('antigravity', 'missing'),
  ],
};

/**
 * In the middle of an installation: `run` names the tool whose state is 'installing', and the two
 * have to agree. It also serves the steps for accounts and voice.
 */
const busy = {
  ...computer,
  tools: [
    tool('tmux', 'installed', { version: '3.4' }),
    tool('claude', 'installing'),
    tool('codex', 'installed', { version: '0.90.1' }),
    tool('cursor', 'missing'),
    tool('antigravity', 'missing'),
  ],
  accounts: [
    account('claude', 'notInstalled'),
    account('codex', 'signedIn', { email: 'ana.beatriz@acme.com', plan: 'ChatGPT Plus' }),
    account('cursor', 'notInstalled'),
    account('antigravity', 'checking'),
  ],
  run: { purpose: 'install', tool: 'claude', running: true },
};

/**
 * The tools of `busy`, all installed. `state` comes after the spread, or the old one would win;
 * tmux keeps its version 3.4, and tools without a version still have none. The last step reuses it
 * with `run` set to null.
 */
const ready = {
  ...computer,
  tools: busy.tools.map((one) => ({ ...one, state: 'installed' })),
  accounts: [
    account('claude', 'signingIn'),
    account('codex', 'signedIn', { email: 'ana.beatriz@acme.com', plan: 'ChatGPT Plus' }),
    account('cursor', 'signedOut'),
    account('antigravity', 'signedOut'),
  ],
  run: { purpose: 'signIn', agent: 'claude', running: true },
};

/**
 * What the terminal shows, with its escape codes: `\x1b[2m` dims, `\x1b[32m` turns green and
 * `\x1b[0m` ends either.
 */
const INSTALLING = `\x1b[2m$ curl -fsSL https://claude.ai/install.sh | bash\x1b[0m

Setting up Claude Code...

Downloading 2.1.7  \x1b[32m██████████████\x1b[0m 71%
`;
const SIGNING_IN = `\x1b[2m$ claude auth login\x1b[0m

Opening browser to sign in…
If the browser didn't open, visit: https://claude.ai/oauth/authorize
`;

/**
 * Makes the screen but runs nothing until the gallery calls it. It returns no part, so the whole
 * window is pictured.
 */
const scene =
  (step: SetupStep, status: object, text?: string): Screen =>
  async (stage) => {
    // Set before the scene is shown, so the setup can be hidden even if showing it fails.
    stage.after = () => stage.app.run('__kest.hideSetup()');
    // JSON escapes the control characters and line breaks, which keeps the script valid. Without a
    // text the word `undefined` is pasted in, and the call gets no terminal.
    const terminal = text && JSON.stringify({ title: '', text });
    await stage.app.run(`__kest.setupScene('${step}', ${JSON.stringify(status)}, ${terminal})`);
  };

const runs = (...texts: object[]) => ({ kind: 'paragraph', runs: texts });
/**
 * One language of the announcement. Its body has each kind of run once: bold, plain, code and
 * link. A list item is itself an array of runs, hence the double brackets.
 */
const told = (title: string, ctaLabel: string, bold: string, rest: string, item: string, link: string) => ({
  title,
  ctaLabel,
  blocks: [
    runs({ text: bold, bold: true }, { text: rest }),
    {
      kind: 'list',
      items: [
        [{ text: item }],
        [{ text: 'systemd-inhibit', code: true }],
        [{ text: link, link: 'https://example.com/docs' }],
      ],
    },
  ],
});
/**
 * Carries its three languages at once, so the same object serves whichever one the window speaks.
 */
const latest = {
  id: 'setup',
  icon: 'sparkles',
  cta: { action: 'settings:energy' },
  locales: {
    pt: told(
      'Seu computador fica acordado enquanto os agentes trabalham',
      'Abrir os ajustes',
      'Vá almoçar:',
      ' o Kestrun cuida do resto.',
      'Com proteção de bateria e de calor',
      'Leia mais na documentação',
    ),
    en: told(
      'Your computer stays awake while the agents work',
      'Open the settings',
      'Go to lunch:',
      ' Kestrun takes care of the rest.',
      'It minds the battery and the heat',
      'Read more in the documentation',
    ),
    es: told(
      'Tu equipo sigue despierto mientras los agentes trabajan',
      'Abrir los ajustes',
      'Vete a comer:',
      ' Kestrun se ocupa del resto.',
      'Con protección de batería y de calor',
      'Más información en la documentación',
    ),
  },
};

export const setup: Screens = {
  announcement: async (stage) => {
    // Passed as the latest announcement with none pending.
    await stage.app.run(`__kest.announce(${JSON.stringify({ pending: null, latest })})`);
    await stage.sheet('announcement').waitFor();
    return stage.sheet('announcement');
  },
  'setup-welcome': scene('welcome', {}),
  'setup-tools': scene('tools', fresh),
  'setup-installing': scene('tools', busy, INSTALLING),
  'setup-accounts': scene('accounts', busy),
  'setup-signing-in': scene('accounts', ready, SIGNING_IN),
  'setup-voice': scene('voice', busy),
  'setup-done': scene('done', { ...ready, run: null }),
  'setup-done-bare': scene('done', {}),
};
