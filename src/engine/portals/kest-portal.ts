// `kest portal`: agents use the web pages that a cable joins to their terminal.
import type { Node, Workspace } from '../../shared/workspace.ts';
import type { KestSubject } from '../agent-tool/index.ts';
import type { WindowCalls } from '../window-calls.ts';
import { joinedCards, type Workspaces } from '../workspaces/index.ts';
import { COMMANDS } from './agent-commands.ts';
import type { Pictures } from './pictures.ts';

const rows = [
  ['list', 'the portals that are joined to this terminal'],
  ...Object.entries(COMMANDS).map(([name, { usage, help }]) => [`${name} ${usage}`, help] as const),
] as const;

const HELP = `usage: kest portal COMMAND [--card ID]

${rows.map(([name, help]) => `  ${name.padEnd(22)}${help}`).join('\n')}

A portal is a web page on the person's canvas. You reach those that a cable joins to the card of this terminal; --card may be
left out when there is only one. In place of what follows a command, - reads it from the standard input.`;

const NO_PORTAL =
  'no portal is joined to this terminal: the person can add one to the canvas and pull a cable from it to this card';

/** The person's messages are not for agents. */
const isMessenger = (address: unknown): boolean =>
  typeof address === 'string' && /^\s*(https?:\/\/)?web\.whatsapp\.com(?![\w.-])/i.test(address);

export interface PortalSubjectOptions {
  readonly workspaces: Pick<Workspaces, 'find'>;
  readonly calls: WindowCalls;
  readonly pictures: Pictures;
}

export function portalSubject({ workspaces, calls, pictures }: PortalSubjectOptions): KestSubject {
  return {
    name: 'portal',
    summary: 'use the web pages that are joined to this terminal',
    async run(call) {
      const { name, card, words } = parsed(call.args);
      if (name === undefined || /^(help|-h|--help)$/.test(name) || words.join() === '--help') return HELP;
      const portals = joinedTo(call.card, workspaces.find(call.workspace));
      if (name === 'list') return portals.map(nameOf).join('\n') || NO_PORTAL;
      const command = Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : undefined;
      if (!command) throw new Error(`there is no command "${name}"\n\n${HELP}`);
      const isPiped = words.join() === '-';
      const args = command.args(isPiped ? [(await call.input()).replace(/\r?\n$/, '')] : words);
      if (!args) throw new Error(`usage: kest portal ${`${name} ${command.usage}`.trim()}`);
      const node = chosen(portals, card);
      if (isMessenger(node.browser?.url) || ('url' in args && isMessenger(args.url))) {
        throw new Error('agents may not use WhatsApp');
      }
      const answer = await calls.ask({ workspace: call.workspace, node: node.id, op: name, args }, call.signal);
      return name === 'shot' ? pictures.save(answer) : command.print(answer);
    },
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
  const found = card === null ? portals : portals.filter(({ id }) => card !== '' && id.startsWith(card));
  if (found.length === 1) return found[0]!;
  const why = found.length === 0 ? 'no portal of this terminal has that id' : 'which portal? Name it with --card';
  throw new Error(`${why}:\n${portals.map((portal) => `  ${nameOf(portal)}`).join('\n')}`);
}
