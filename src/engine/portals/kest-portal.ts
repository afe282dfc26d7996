// `kest portal`: agents use the web pages that a cable joins to their terminal.
import type { Node, Workspace } from '../../shared/workspace.ts';
import type { KestSubject } from '../agent-tool/index.ts';
import type { Messenger } from '../messenger/index.ts';
import { joinedCards, type Workspaces } from '../workspaces/index.ts';
import { COMMANDS } from './agent-commands.ts';
import { MESSENGER_COMMANDS, type Work } from './messenger-commands.ts';
import type { Pictures } from './pictures.ts';

const ALL = { ...COMMANDS, ...MESSENGER_COMMANDS };

const rows = (commands: Readonly<Record<string, { usage: string; help: string }>>): string =>
  Object.entries(commands)
    .map(([name, { usage, help }]) => `  ${`${name} ${usage}`.padEnd(22)}${help}`)
    .join('\n');

const HELP = `usage: kest portal COMMAND [--card ID]

${rows({ list: { usage: '', help: 'the portals that are joined to this terminal' }, ...COMMANDS })}

Where the page is WhatsApp and the person allows it:

${rows(MESSENGER_COMMANDS)}

A portal is a web page on the person's canvas. You reach those that a cable joins to the card of this terminal; --card may be
left out when there is only one. In place of what follows a command, or of TEXT, - reads it from the standard input.`;

const NO_PORTAL =
  'no portal is joined to this terminal: the person can add one to the canvas and pull a cable from it to this card';

export interface PortalSubjectOptions {
  readonly workspaces: Pick<Workspaces, 'find'>;
  readonly messenger: Messenger;
  readonly pictures: Pictures;
}

export function portalSubject({ workspaces, messenger, pictures }: PortalSubjectOptions): KestSubject {
  return {
    name: 'portal',
    summary: 'use the web pages that are joined to this terminal',
    async run(call) {
      const { name, card, words } = parsed(call.args);
      if (name === undefined || /^(help|-h|--help)$/.test(name) || words.join() === '--help') return HELP;
      const portals = joinedTo(call.card, workspaces.find(call.workspace));
      if (name === 'list') return portals.map(nameOf).join('\n') || NO_PORTAL;
      if (!Object.hasOwn(ALL, name)) throw new Error(`there is no command "${name}"\n\n${HELP}`);
      const isPiped = words.at(-1) === '-' && words.length === (name === 'send' ? 2 : 1);
      const told = isPiped ? [...words.slice(0, -1), (await call.input()).replace(/\r?\n$/, '')] : words;
      const work = workOf(name, told, pictures);
      if (!work) throw new Error(`usage: kest portal ${`${name} ${ALL[name]!.usage}`.trim()}`);
      const { card: agent, signal, workspace } = call;
      return work(messenger, { workspace, agent, portal: chosen(portals, card).id, signal });
    },
  };
}

/** Null when the words do not fit the command. */
function workOf(name: string, words: readonly string[], pictures: Pictures): Work | null {
  const command = COMMANDS[name];
  if (!command) return MESSENGER_COMMANDS[name]!.run(words);
  const args = command.args(words);
  if (!args) return null;
  return async (messenger, use) => {
    const answer = await messenger.ask(use, name, args);
    return name === 'shot' ? pictures.save(answer) : command.print(answer);
  };
}

interface Parsed {
  readonly name: string | undefined;
  readonly card: string | null;
  readonly words: readonly string[];
}

function parsed(args: readonly string[]): Parsed {
  const at = args.indexOf('--card');
  const [name, ...words] = at < 0 ? args : [...args.slice(0, at), ...args.slice(at + 2)];
  return { name, card: at < 0 ? null : (args[at + 1] ?? ''), words };
}

const joinedTo = (card: string, workspace: Workspace | undefined): readonly Node[] =>
  workspace ? joinedCards(workspace, card).filter(({ browser }) => browser) : [];

const nameOf = ({ id, title, browser }: Node): string => [id, title || 'Portal', browser?.url ?? ''].join('  ').trim();

function chosen(portals: readonly Node[], card: string | null): Node {
  if (portals.length === 0) throw new Error(NO_PORTAL);
  const found = card === null ? portals : portals.filter(({ id }) => card.length >= 4 && id.startsWith(card));
  if (found.length === 1) return found[0]!;
  const why = found.length === 0 ? 'no portal of this terminal has that id' : 'which portal? Name it with --card';
  throw new Error(`${why}:\n${portals.map((portal) => `  ${nameOf(portal)}`).join('\n')}`);
}
