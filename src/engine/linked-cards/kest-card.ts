// `kest card`: an agent uses the cards that a cable joins to its own.
import type { How } from '../../shared/approvals.ts';
import { changeNode } from '../../shared/draft.ts';
import { isShellNode } from '../../shared/maestro.ts';
import { LOCAL } from '../../shared/target.ts';
import { disagree, joined } from '../../shared/text-changes.ts';
import type { Node, TerminalSpec } from '../../shared/workspace.ts';
import type { KestSubject, Outcome } from '../agent-tool/index.ts';
import type { Messages } from '../agents/messages.ts';
import { quoted } from '../quoted.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { actSubject, textOf, type Act } from './acts.ts';
import type { Consent } from './consent.ts';
import type { Copying, End } from './copying.ts';
import { aboutFor, found, kindOf, NOTHING, pathFor, titleOf } from './reached.ts';
import type { Shells } from './shells.ts';

const HELP = `usage: kest card COMMAND

  list                    the cards that you can use: id, kind, title, and where they are or what they do
  read ID                 a note's text, the path of a file or folder, what a terminal shows, what an agent said last
  write ID TEXT           puts this text in place of a note's; what the person has added since you read it stays
  run ID COMMAND          runs it in a shell, where the person sees it; prints what it printed, ends with its code
  run --apart ID COMMAND  runs it on the same machine and in the same folder, but beside the terminal
  key ID KEY…             presses keys in a shell (Enter, Escape, Up, C-c), or types a text
  copy FROM TO            copies a file or folder; a path on the machine of a shell is written ID:PATH
  tell ID TEXT            a message to the agent in a card

An ID may be shortened. - in place of the last text reads it from the standard input. The person may want to be asked first: the
command then waits for their answer. What runs in a shell goes on when you stop waiting for it, which is right for a server.`;

/** In bytes. No program takes much more as one argument. */
const LONGEST_COMMAND = 100_000;

/** How agents read what others do. */
const DOING = { working: 'works', asking: 'waits for the person', behind: 'rests', still: 'rests' };

export interface CardSubjectOptions {
  readonly workspaces: Workspaces;
  readonly shells: Shells;
  readonly messages: Pick<Messages, 'doing' | 'last' | 'tell'>;
  readonly copying: Copying;
  readonly consent: Consent;
  /** Where the file of a file card lies on this computer. */
  file(node: Node): string;
}

type Answer = string | Outcome;

/**
 * The agent's card is part of the key, so two agents that read the same note each keep their own
 * base for writing.
 */
const pairOf = ({ own }: Act, { id }: Node): string => `${own.id} ${id}`;

export function cardSubject(options: CardSubjectOptions): KestSubject {
  const { workspaces, shells, messages, copying, consent } = options;
  /** By the cards of agent and note: the text as the agent knows it. */
  const known = new Map<string, string>();

  // The signal of the call goes along, so a question ends when the agent stops waiting for its
  // command.
  const need = ({ call, own }: Act, target: Node, how: How, command: string): Promise<void> =>
    consent.need({ workspace: call.workspace, asker: own, target, how, command, signal: call.signal });

  /** Once more, when it has waited: the person may have pulled the cable or blocked the card meanwhile. */
  const mustStill = ({ cards }: Act, card: Node): void => {
    // Taking cards out of the act reads the workspace at this moment, so the node found here is
    // the present one, while the card passed in may be out of date. Only the policy is checked
    // again; the person is not asked twice.
    const node = cards.find(({ id }) => id === card.id);
    if (!node) throw new Error(`nothing was done: ${titleOf(card)} is not joined to your card any more`);
    consent.mustBeOpen(node);
  };

  const describe = async (own: Node, node: Node): Promise<string> => {
    const doing = node.terminal && (await messages.doing(node.id));
    const words = [node.id.slice(0, 8), kindOf(node), titleOf(node), node.terminal?.role?.name, aboutFor(own, node)];
    // What is missing, such as a role or a state, drops out without leaving a gap.
    return [...words, doing && DOING[doing]].filter(Boolean).join('  ');
  };

  const read = async (act: Act, node: Node): Promise<string> => {
    if (node.note) {
      // Remembered as the base of a later write, which compares it with the note of that time to
      // find what the person has added.
      known.set(pairOf(act, node), node.note.text);
      return node.note.text;
    }
    if (node.file) return pathFor(act.own, LOCAL, options.file(node));
    if (node.fileTree) return pathFor(act.own, node.fileTree.target, node.fileTree.root);
    if (!node.terminal) throw new Error(`nothing of this card can be read here; ${aboutFor(act.own, node)}`);
    // Notes and paths were answered above without a question; what a terminal shows, or its agent
    // has said, needs consent.
    await need(act, node, 'screen', '');
    if (!node.terminal.chat) return shells.screen(node.id);
    const last = await messages.last(node.id);
    return last.map(({ mine, text }) => `${mine ? 'person' : 'agent'}: ${text}`).join('\n\n');
  };

  const write = async (act: Act): Promise<string> => {
    // Standard input may take long, so it is read before the note is looked up. From there to the
    // step nothing may be awaited: the step spreads the note found here, and would undo what was
    // typed meanwhile.
    const text = await textOf(act.call, act.words.slice(1));
    const node = found(act.cards, act.words[0]);
    const { note } = node;
    if (!note) throw new Error('only notes can be written; a file has a path: see "read"');
    const pair = pairOf(act, node);
    // Without an earlier read the present text counts as known, so nothing in it counts as added
    // since.
    const before = known.get(pair) ?? note.text; // the person may have gone on writing
    const whole = joined(before, note.text, text);
    // The second half refuses a write that would leave the note as it is although the agent wanted
    // another text; otherwise it would read "ok" for nothing.
    if (disagree(before, note.text, text) || (whole === note.text && whole !== text)) {
      throw new Error('nothing was written: the note has changed since you read it. "read" it again');
    }
    workspaces.step(act.call.workspace, 'edit', (draft) =>
      changeNode(draft, node.id, (now) => ({ ...now, note: { ...note, text: whole } })),
    );
    // The agent's own text is kept, not the joined one. If the person's line P was joined to the
    // agent's text B, the agent still knows only B, so its next write treats P as an addition
    // again and keeps it.
    known.set(pair, text);
    return 'ok';
  };

  const run = async (act: Act): Promise<Answer> => {
    const isApart = act.words[0] === '--apart';
    const [id, ...rest] = isApart ? act.words.slice(1) : act.words;
    // Several words are quoted one by one, so that the shell splits them as the agent's did: ls
    // "my dir" stays two words. A single word is taken as a whole command line, so "ls | wc" keeps
    // its pipe.
    const command = rest.length > 1 ? rest.map(word).join(' ') : await textOf(act.call, rest);
    const node = isApart ? terminalIn(act, id) : shellIn(act, id);
    // Bytes count, not characters: 60,000 times é makes 120,000 and is refused. This comes before
    // the question, so the person is not asked about a command that cannot run.
    if (Buffer.byteLength(command) > LONGEST_COMMAND) {
      throw new Error(`a command has ${LONGEST_COMMAND} bytes at most: "copy" this one as a file, and run the file`);
    }
    await need(act, node, isApart ? 'outOfSight' : 'card', command);
    const { signal } = act.call;
    // Only the run in the terminal gets the later check, which looks at cable and policy when it
    // is called, not now.
    return isApart
      ? shells.runApart(node.id, command, signal)
      : shells.run(node.id, command, signal, () => mustStill(act, node));
  };

  const press = async (act: Act): Promise<string> => {
    const [id, ...keys] = act.words;
    const node = shellIn(act, id);
    if (keys.length === 0) throw new Error('which keys?');
    await need(act, node, 'keys', keys.join(' '));
    await shells.press(node.id, keys);
    return 'ok';
  };

  const copy = async (act: Act): Promise<string> => {
    const [from, to, more] = act.words;
    if (!from || !to || more !== undefined) throw new Error('copy needs two paths');
    const ends: End[] = [];
    for (const path of [from, to]) {
      // An end is a card's only if 4 to 36 hex digits or dashes stand before the first colon.
      // 3f2a:src/a.txt gives the id 3f2a and the path src/a.txt, while C:\a has too few and stays
      // a path of the agent's machine. A local file called cafe:1 must be written ./cafe:1.
      const [, id, there] = /^([\da-f-]{4,36}):(.*)$/.exec(path) ?? [];
      if (id === undefined) {
        ends.push({ target: act.own.terminal!.target, folder: act.call.cwd, path });
        continue;
      }
      const node = terminalIn(act, id);
      // Asked for each end that names a card, so a copy between two cards needs both before
      // anything is copied. The person reads the whole copy each time.
      await need(act, node, 'copy', `${from} → ${to}`);
      ends.push({ target: node.terminal.target, folder: await shells.folder(node.id), path: there! });
    }
    // The loop keeps the order, so the first end is the source and the second the goal.
    return copying.copy(ends[0]!, ends[1]!, act.call.signal);
  };

  const tell = async (act: Act): Promise<string> => {
    const [id, ...rest] = act.words;
    const text = await textOf(act.call, rest);
    const node = terminalIn(act, id);
    await need(act, node, 'message', text);
    // The check goes along to be made again at delivery, since the cable or the policy may change
    // after consent was given.
    await messages.tell(node.id, act.own.title, text, act.call.signal, () => mustStill(act, node));
    return 'ok';
  };

  return actSubject({
    name: 'card',
    summary: 'use the notes, files, shells and agents that are joined to your card',
    help: HELP,
    workspaces,
    commands: {
      // The cards are described side by side but listed in their own order; with none, the empty
      // text gives way to NOTHING.
      list: async ({ own, cards }) =>
        (await Promise.all(cards.map((card) => describe(own, card)))).join('\n') || NOTHING,
      read: (act) => read(act, found(act.cards, act.words[0])),
      ...{ write, run, key: press, copy, tell },
    },
  });
}

/**
 * For what does not touch the keyboard of the card: messages, copies and commands run apart may go
 * to agents as well as shells.
 */
function terminalIn(act: Act, id: string | undefined): Node & { readonly terminal: TerminalSpec } {
  const node = found(act.cards, id);
  if (node.terminal) return node as Node & { readonly terminal: TerminalSpec };
  throw new Error(`${titleOf(node)} is no terminal`);
}

/**
 * Stricter than terminalIn, for whatever is typed into the terminal itself.
 */
function shellIn(act: Act, id: string | undefined): Node {
  const node = terminalIn(act, id);
  if (isShellNode(node)) return node;
  throw new Error(`an agent runs in "${node.title}", and only the person presses its keys: see "tell"`);
}

/**
 * Plain words stay as they are, which keeps the command readable for the person. An empty word
 * does not match and is quoted too, or it would vanish from the command.
 */
const word = (text: string): string => (/^[\w@%+=:,./-]+$/.test(text) ? text : quoted(text, 'sh'));
