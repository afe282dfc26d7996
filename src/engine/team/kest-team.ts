// `kest team`: a Maestro recruits agents, gives them work and hears of it. Its recruits are ordinary cards, which the person may
// read, use and close.
import { canBeginWith, codingAgent, CODING_AGENTS, type CodingAgent } from '../../shared/coding-agents.ts';
import { changeNode } from '../../shared/draft.ts';
import { makeRole, recruitsOf } from '../../shared/maestro.ts';
import { LOCAL, sameTarget, type Target } from '../../shared/target.ts';
import { webAddress } from '../../shared/web-address.ts';
import type { Node, TerminalSpec } from '../../shared/workspace.ts';
import type { KestSubject } from '../agent-tool/index.ts';
import type { Messages } from '../agents/messages.ts';
import { chatAgent } from '../chat/index.ts';
import { fromAgent } from '../chat/from-agent.ts';
import { fullPath } from '../full-path.ts';
import { actSubject, found, textOf, titleOf, type Act, type Consent } from '../linked-cards/index.ts';
import type { ServerSettings } from '../machines/server-book.ts';
import type { EngineServer } from '../server.ts';
import { hasFolder } from '../terminals/in-folder.ts';
import type { Terminals } from '../terminals/index.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { addBeside, type Made } from './beside.ts';
import type { Teams } from './teams.ts';

const HELP = `usage: kest team COMMAND

  recruit [--agent A] [--role NAME] [--folder F] [--machine M] TASK
                        a new agent in a card beside yours; prints its id. It knows nothing but what TASK tells it
  wait [ID…]            until one of your recruits has finished or needs the person; prints what it said last
  role ID NAME [TEXT]   gives an agent a role, and instructions for it
  connect ID ID         joins two cards: the agent in one can then use the other. "disconnect" parts them
  note TEXT             a new note beside your card
  portal ADDRESS        a new web page beside your card
  show ID               brings a card before the person
  close ID…             closes cards: do so when you need a recruit no longer

"kest card" works with all cards of your workspace: "kest card tell ID TEXT" gives a recruit more to do.
A is one of ${CODING_AGENTS.join(', ')}. - in place of the last text reads it from the standard input.`;

/**
 * For one Maestro. Recruits that have finished count until their cards are closed.
 */
const MOST_RECRUITS = 8;
/**
 * In characters, without the ellipsis that follows a cut.
 */
const LONGEST_TITLE = 40;
/** In bytes. It comes with the command line, of which tmux takes little more. */
const LONGEST_TASK = 10_000;

/** Behind a recruit's first task: nobody else tells it who reads its words. */
const REPORT = '(What you say last goes back to this agent.)';

export interface TeamSubjectOptions {
  readonly workspaces: Workspaces;
  readonly terminals: Pick<Terminals, 'wake' | 'places'>;
  readonly messages: Pick<Messages, 'tell'>;
  readonly consent: Consent;
  readonly teams: Teams;
  readonly server: Pick<EngineServer, 'send'>;
  servers(): readonly ServerSettings[];
}

/**
 * Every command gets the same Act (the call, the Maestro's own card, the cards it can reach, the
 * words) and answers with the text that the agent reads. What cannot be done is thrown as an error
 * whose message tells the agent what to do instead. New cards go through `beside`, other changes
 * of the canvas mostly through `intend`.
 */
export function teamSubject(options: TeamSubjectOptions): KestSubject {
  const { workspaces, terminals, messages, consent, teams, server } = options;

  /** A card beside the Maestro's. The window brings it into view while the person is with the Maestro. */
  const beside = ({ call, own }: Act, ...made: Made): string => {
    const node = addBeside(workspaces, call, ...made);
    server.send('maestro.made', { workspace: call.workspace, maestro: own.id, node });
    return node;
  };

  // Reads the workspace anew at each call, so a count taken after a long wait is up to date.
  const recruits = ({ call, own }: Act): Node[] => recruitsOf(workspaces.find(call.workspace)!, own.id);

  // Without a name it is the Maestro's own machine. An alias wins over a name: if one server has
  // the alias `web` and another the name `web`, the first is taken.
  const machineOf = (name: string | undefined, own: Target): Target => {
    if (name === undefined) return own;
    if (/^(local|localhost)$/.test(name)) return LOCAL;
    const known = options.servers();
    const one = known.find(({ alias }) => alias === name) ?? known.find((other) => other.name === name);
    if (one) return { kind: 'host', alias: one.alias };
    throw new Error(
      `there is no machine "${name}"; there are: ${['local', ...known.map(({ alias }) => alias)].join(', ')}`,
    );
  };

  /** On a machine where agents ask, the person is asked. */
  const needMachine = async (
    { call, own }: Act,
    target: Target,
    how: 'recruit' | 'connect',
    title: string,
    command: string,
  ) => {
    // Consent is asked about a card, and for a machine there is none: a copy of the Maestro's
    // card, with the other target and title, takes its place. It does not enter the workspace.
    const there: Node = { ...own, title, terminal: { target, agent: null, chat: false, color: null } };
    await consent.need({ workspace: call.workspace, asker: own, target: there, how, command, signal: call.signal });
  };

  // The checks come first and the card last, so that a wrong option, a refusal or a missing folder
  // leaves nothing behind on the canvas. Then the agent gets its task, and from there on `teams`
  // follows it.
  const recruit = async (act: Act): Promise<string> => {
    const { call, own } = act;
    const mine = own.terminal!;
    const { given, rest } = optionsOf(act.words);
    const task = await textOf(call, rest);
    const agent = agentNamed(given.agent ?? mine.agent);
    // A recruit is a chat only if its Maestro is one and the chosen agent can be one; otherwise it
    // runs in a terminal.
    const isChat = mine.chat && chatAgent(agent) !== undefined;
    // Bytes, not characters: an "é" counts as two. A chat gets its task as a message, not with a
    // command line, so this limit does not hold for it.
    if (!isChat && Buffer.byteLength(task) > LONGEST_TASK) {
      throw new Error(`a task has ${LONGEST_TASK} bytes at most: write this one into a file, and name the file`);
    }
    const target = machineOf(given.machine, mine.target);
    const isHere = sameTarget(target, mine.target);
    // The Maestro's folder is the default on its own machine only; elsewhere that path may not
    // exist, so the home folder is taken.
    const directory = given.folder === undefined ? (isHere ? mine.directory : '~') : folderOf(given.folder, call.cwd);
    const place = options.servers().find(({ alias }) => target.kind === 'host' && alias === target.alias)?.name ?? '';
    await needMachine(act, target, 'recruit', place, task);
    // before there is a card: a server may be out of reach, or lack the folder
    const { machine } = await terminals.places.of(target);
    // A Maestro without a known folder gives none to check, and the field is then left out or
    // empty below.
    if (directory && !(await hasFolder(machine, directory))) {
      throw new Error(`there is no folder "${directory}" on that machine`);
    }
    // Counted behind the waits above, as other recruits may have come while the person was asked.
    // From here until the card is made nothing is awaited, so two calls at once cannot both take
    // the last place.
    if (recruits(act).length >= MOST_RECRUITS) {
      throw new Error(`you have ${MOST_RECRUITS} recruits, which is the most: close those that have finished`);
    }
    // The account goes along only if agent and machine are the Maestro's own, since it belongs to
    // that pair. `recruiter` is what later lets the Maestro close this card without asking.
    const terminal: TerminalSpec = {
      ...{ target, agent, chat: isChat, color: null, recruiter: own.id },
      ...(directory != null && { directory }),
      ...(mine.account && agent === mine.agent && isHere && { account: mine.account }),
      ...(given.role && { role: makeRole(given.role, { ...own, id: '' }, workspaces.find(call.workspace)!) }),
    };
    const first = `${task}\n\n${REPORT}`;
    // An agent in a terminal gets its first words as it is launched. A chat is made without any
    // and is told below, once its card exists.
    const launch = isChat ? {} : { message: fromAgent(own.title, first) };
    const card = beside(act, { kind: 'terminal', title: titleFor(task), terminal }, launch);
    if (isChat) await messages.tell(card, own.title, first, call.signal);
    else await terminals.wake({ workspace: call.workspace, node: card });
    // Reached only when the task has been handed over without an error.
    teams.follow(card);
    // Agents see the first eight characters of an id; `wait` prints the same ones.
    return card.slice(0, 8);
  };

  const wait = async (act: Act): Promise<string> => {
    const all = recruits(act);
    if (all.length === 0) throw new Error('you have no recruits');
    // Looked up among the Maestro's own recruits, not among all cards it can reach.
    const cards = act.words.length > 0 ? act.words.map((id) => found(all, id)) : all;
    const news = await teams.wait(
      act.own.id,
      cards.map(({ id }) => id),
      act.call.signal,
    );
    // Three outcomes: null when nothing is left to wait for, an empty list when the patience of
    // one call ran out, and otherwise the news. The second asks the agent to call again.
    if (!news) return 'no news: all of them rest, and you know how each has ended';
    if (news.length === 0) return 'no news yet: they go on. Wait again';
    return news
      .map(({ card, what, said }) => {
        // `cards` was read before the wait, so a recruit that was closed meanwhile still has its
        // title here.
        const node = cards.find(({ id }) => id === card)!;
        // Empty last words drop out, and the colon and blank line with them.
        return [`${card.slice(0, 8)}  ${titleOf(node)} ${what}`, said].filter(Boolean).join(':\n\n');
      })
      .join('\n\n');
  };

  const giveRole = async (act: Act): Promise<string> => {
    const [id, name, ...text] = act.words;
    const instructions = text.length > 0 ? await textOf(act.call, text) : undefined;
    const node = found(act.cards, id);
    if (!node.terminal || !name?.trim()) throw new Error('role needs the id of an agent, and a name');
    const { signal, workspace } = act.call;
    // The person sees the name and the instructions together, as one text.
    const command = [name, instructions].filter(Boolean).join('\n\n');
    await consent.need({ workspace, asker: act.own, target: node, how: 'message', command, signal }); // its agent is told
    workspaces.step(act.call.workspace, 'edit', (draft) => {
      // Instructions from the command replace those that `makeRole` brings; without any, its own
      // stay.
      const role = { ...makeRole(name, node, draft), ...(instructions && { instructions }) };
      // The terminal is looked at again, as the card may have changed while the person was asked.
      changeNode(draft, node.id, (now) => (now.terminal ? { ...now, terminal: { ...now.terminal, role } } : now));
    });
    return 'ok';
  };

  // The Maestro's own card may be one of the two. The order of the words is kept, so the first
  // becomes `from` in a new cable.
  const ends = ({ cards, own, words }: Act): [Node, Node] => {
    if (words.length !== 2) throw new Error('two cards are needed');
    const [one, other] = words.map((id) => found([...cards, own], id));
    // Compares the cards found, not the words, so a short id and the full one of the same card
    // count as one.
    if (one === other) throw new Error('these are the same card');
    if (!one!.terminal && !other!.terminal)
      throw new Error('one of them must be a terminal, whose agent uses the other');
    if (one!.kind === 'draw' || other!.kind === 'draw') throw new Error('drawings need no cable: see "kest draw"');
    return [one!, other!];
  };

  const connect = async (act: Act): Promise<string> => {
    const [one, other] = ends(act);
    const title = `${titleOf(one)} ↔ ${titleOf(other)}`;
    // One after the other: the second question waits for the answer to the first. A card without a
    // terminal counts as local.
    for (const { terminal } of [one, other]) await needMachine(act, terminal?.target ?? LOCAL, 'connect', title, '');
    const connectionKind = one.terminal && other.terminal ? 'agentLink' : 'context';
    intend(act, { kind: 'connectNodes', from: one.id, to: other.id, connectionKind });
    return 'ok';
  };

  const disconnect = (act: Act): string => {
    const pair = ends(act).map(({ id }) => id);
    const { connections } = workspaces.find(act.call.workspace)!;
    // A cable counts in either direction, and if several join the pair, they go together. The two
    // ids differ, as `ends` has made sure.
    const cables = connections.filter(({ from, to }) => pair.includes(from) && pair.includes(to)).map(({ id }) => id);
    if (cables.length === 0) throw new Error('no cable joins them');
    intend(act, { kind: 'disconnect', connections: cables });
    return 'ok';
  };

  // Takes the revision at the moment of the change. One read earlier could be out of date after a
  // wait for the person's consent.
  const intend = ({ call }: Act, intent: Parameters<Workspaces['intent']>[2]): void =>
    void workspaces.intent(call.workspace, workspaces.open(call.workspace).rev, intent);

  // Asks about all cards first and closes them afterwards in one intent, so an error on the way
  // leaves every one of them open. The Maestro's own recruits need no consent.
  const close = async (act: Act): Promise<string> => {
    if (act.words.length === 0) throw new Error('which cards?');
    const nodes = act.words.map((id) => found(act.cards, id));
    for (const card of nodes) {
      if (card.terminal?.recruiter !== act.own.id) await consent.needToClose(act.call, act.own, card);
    }
    // The person may have closed some while they were asked. If none is left, the answer is "ok"
    // all the same, as the wish is fulfilled.
    const closed = nodes.map(({ id }) => id).filter((id) => workspaces.node(act.call.workspace, id));
    if (closed.length > 0) intend(act, { kind: 'archiveNodes', nodes: closed, keepRunning: false });
    return 'ok';
  };

  const note = async (act: Act): Promise<string> => {
    const text = await textOf(act.call, act.words);
    return beside(act, { kind: 'note', title: '', note: { text, color: null } }).slice(0, 8);
  };

  const portal = (act: Act): string => {
    const url = webAddress(act.words.join(' '));
    if (!url) throw new Error('portal needs a web address');
    // The page opens from the machine on which the Maestro runs, so a local address means that
    // machine.
    const browser = { target: act.own.terminal!.target, url, device: null, named: false };
    return beside(act, { kind: 'browser', title: '', browser }).slice(0, 8);
  };

  const show = ({ call, cards, words }: Act): string => {
    server.send('maestro.focus', { workspace: call.workspace, node: found(cards, words[0]).id });
    return 'ok';
  };

  const subject = actSubject({
    name: 'team',
    summary: 'recruit agents and lead them (only a Maestro)',
    help: HELP,
    workspaces,
    commands: { recruit, wait, role: giveRole, connect, disconnect, note, portal, show, close },
  });
  return {
    ...subject,
    run(call) {
      // Checked at each call: a card that stops being a Maestro is refused from its next command
      // on.
      if (workspaces.node(call.workspace, call.card)?.terminal?.maestro) return subject.run(call);
      throw new Error('you are no Maestro, so you lead no team: only the person can make you one');
    },
  };
}

/** The options at the beginning, and the words behind them. */
function optionsOf(words: readonly string[]): { given: Partial<Record<string, string>>; rest: readonly string[] } {
  // Options come in pairs of name and value, and the first word without dashes ends them: `--role
  // Tester Fix --all` gives the role "Tester" and the rest "Fix --all". An option given twice
  // keeps its last value.
  const given: Record<string, string> = {};
  let at = 0;
  for (; words[at]?.startsWith('--'); at += 2) {
    const [, name = ''] = /^--(agent|role|folder|machine)$/.exec(words[at]!) ?? [];
    // Both an unknown option and a known one without a value end here.
    if (!name || words[at + 1] === undefined) throw new Error(`recruit does not know "${words[at]}"`);
    given[name] = words[at + 1]!;
  }
  return { given, rest: words.slice(at) };
}

/**
 * Being a known agent is not enough: it must also be one that can begin with a task. The error
 * lists just those.
 */
function agentNamed(name: string | null): CodingAgent {
  const agent = codingAgent(name);
  const able = CODING_AGENTS.filter(canBeginWith);
  if (agent && able.includes(agent)) return agent;
  throw new Error(`"${name}" cannot be recruited; choose one with --agent: ${able.join(', ')}`);
}

/**
 * Paths from the root or the home folder stay as they are; others start from the folder in which
 * the command was called.
 */
const folderOf = (folder: string, cwd: string): string => (/^[/~]/.test(folder) ? folder : fullPath(folder, cwd));

/** The beginning of the task, in whole words. */
function titleFor(task: string): string {
  // Trimmed first, so that blank lines at the start do not give an empty title.
  const [line = ''] = task.trim().split('\n');
  if (line.length <= LONGEST_TITLE) return line;
  // The last word goes even if the cut falls right behind it: "Fix the login form, then write
  // tests for it" is cut after "for" and becomes "Fix the login form, then write tests…". A single
  // word longer than the limit is cut in its middle.
  return `${line.slice(0, LONGEST_TITLE).replace(/[\s,.;:]+\S*$/, '')}…`;
}
