// What agents do in the terminals of other cards.
//
// A command is typed where the person sees it. What it printed and its code are read from the screen: the typed line ends with
// an `echo` that tells both the end and the code.
import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { Outcome } from '../agent-tool/index.ts';
import { exitOf, Printed, startApart } from '../chat/shell-commands.ts';
import { Turns } from '../gate.ts';
import { quoted } from '../quoted.ts';
import { paneIn } from '../sessions/held-pane.ts';
import type { Pane } from '../sessions/pane.ts';
import type { RunningSession } from '../sessions/running.ts';
import type { Sessions } from '../sessions/sessions.ts';
import type { TerminalCard, TerminalCards } from '../sessions/terminal-cards.ts';
import type { Terminals } from '../terminals/index.ts';
import type { Place } from '../terminals/places.ts';
import { isBegun } from './begun-line.ts';

export interface ShellsOptions {
  readonly cards: TerminalCards;
  readonly sessions: Sessions;
  readonly terminals: Terminals;
}

/** For a shell's start-up files, or a person who types. */
const PROMPT_MS = 10_000;
/** For the last moments of another command. */
const BUSY_MS = 1000;
const TYPING_MS = 2000;
const LOOK_MS = 250;
const FIRST_LOOK_MS = 30;
const LONGEST_LOOK_MS = 1000;
/** Above the screen: the end of a command is looked for there, and all that it printed. */
const NEAR_LINES = 200;
const MOST_LINES = 3000;

/** Looks that find a shell without a program, though it has not told the end. */
const MOST_IDLE = 4;

/** Nothing can stand behind such a command on the same line, or the shell would change it where a person types. */
const OPEN_END = /[\n!]|(^|\s)#|[;&\\]\s*$/;

const KEYS =
  /^((C|M|S)-)*([^\s-]|Enter|Escape|Tab|BTab|Space|BSpace|DC|Up|Down|Left|Right|Home|End|PPage|NPage|F\d\d?)$/;

/** "kest portal" and people write `Control+C`. */
const keyNamed = (key: string): string =>
  key.replace(/^(control|ctrl)\+([a-z])$/i, (...[, , letter]: string[]) => `C-${letter!.toLowerCase()}`);

const TYPING = 'the person is typing there; try again later';
const BEGUN = 'the person has begun to type a command there; try again later';
const NO_TMUX = 'this machine has no tmux, which this needs; "run --apart" does without';

interface Open {
  readonly place: Place;
  readonly session: RunningSession;
  readonly pane: Pane;
}

export class Shells {
  private readonly options: ShellsOptions;
  private readonly turns = new Turns();
  /** When an agent has last pressed keys in a card, by the clock of `performance.now`. */
  private readonly pressed = new Map<string, number>();

  constructor(options: ShellsOptions) {
    this.options = options;
  }

  async screen(id: string): Promise<string> {
    const open = await this.open(id);
    if (!open) throw new Error('its terminal does not run');
    return (await open.pane.text()).trimEnd().replace(/^\s*\n/, '');
  }

  /**
   * In the person's sight. Resolves when the command has ended; one that goes on is not stopped by the signal. The shell may be
   * busy for long: `mustStill` throws when the agent may no longer use it.
   */
  run(id: string, command: string, signal: AbortSignal, mustStill: () => void): Promise<Outcome> {
    const typed = async (): Promise<Outcome> => {
      const { place, session, pane } = await this.prompt(id, signal);
      const checked = await place.machine.run([session.command, '-n', '-c', command]);
      if (checked.code !== 0 && checked.code < 126) return { out: '', err: checked.stderr, code: checked.code };
      if (await isBegun(pane)) throw new Error(BEGUN);
      const mark = randomUUID().slice(0, 4);
      const code = /^(fish|t?csh)$/.test(session.command) ? '$status' : '$?';
      const end = `echo "[Kestrun] ${mark} ${code}"`;
      const line = OPEN_END.test(command) ? `eval ${quoted(command, session.command)}` : command;
      signal.throwIfAborted();
      mustStill();
      await pane.paste(`${line}; ${end}`);
      await pane.press('Enter');
      await this.ended(id, pane, mark, signal);
      return outcomeIn(await pane.text(MOST_LINES), mark, `${mark} ${code}"`);
    };
    return this.turns.take(id, typed, signal);
  }

  /** On the card's machine and in its folder, where nobody sees it. */
  async runApart(id: string, command: string, signal: AbortSignal): Promise<Outcome> {
    const { terminal } = this.card(id);
    const place = await this.options.terminals.places.of(terminal.target);
    const folder = await this.folder(id);
    signal.throwIfAborted();
    const { child, stop } = await startApart(place, folder, command);
    signal.addEventListener('abort', stop, { once: true });
    if (signal.aborted) stop(); // meanwhile
    const printed = new Printed();
    const code = await exitOf(child, printed.add.bind(printed)).finally(() =>
      signal.removeEventListener('abort', stop),
    );
    return { out: printed.texts.stdout, err: printed.texts.stderr, code };
  }

  /** Never to an agent: it could take them for the person's answer. */
  async press(id: string, keys: readonly string[]): Promise<void> {
    await this.wake(id);
    const open = await this.open(id);
    if (!open) throw new Error(NO_TMUX);
    if (open.session.agent) throw new Error('an agent runs there: only the person presses its keys; see "tell"');
    await this.mustRest(id, open);
    this.pressed.set(id, performance.now());
    for (const key of keys.map(keyNamed)) await (KEYS.test(key) ? open.pane.press(key) : open.pane.type(key));
  }

  /** An Enter would run what the person has begun to type. */
  private async mustRest(id: string, { pane, session }: Open): Promise<void> {
    const { terminals } = this.options;
    if (terminals.typedIn(id, TYPING_MS)) throw new Error(TYPING);
    const sinceKeys = performance.now() - (this.pressed.get(id) ?? -Infinity);
    if (session.prompting && terminals.typedIn(id, sinceKeys) && (await isBegun(pane))) throw new Error(BEGUN);
  }

  /** Where the card's shell is now. */
  async folder(id: string): Promise<string> {
    return (await this.open(id))?.session.path ?? this.card(id).terminal.directory ?? '~';
  }

  private card(id: string): TerminalCard {
    const card = this.options.cards.get(id);
    if (!card) throw new Error('the card is no longer there');
    return card;
  }

  private async wake(id: string): Promise<boolean> {
    const { terminals } = this.options;
    const { terminal, workspace } = this.card(id);
    if (!(await terminals.places.of(terminal.target)).tmux) throw new Error(NO_TMUX);
    return terminals.wake({ workspace, node: id });
  }

  private async open(id: string): Promise<Open | null> {
    const { sessions, terminals } = this.options;
    const card = this.card(id);
    const { target } = card.terminal;
    const place = await terminals.places.of(target);
    const session = sessions.ofCard(card, await sessions.at(place, target));
    return session ? { place, session, pane: paneIn(place, session.server, `${session.id}:`) } : null;
  }

  /** Resolves when the shell has told the end, and shows its prompt again. */
  private async ended(id: string, pane: Pane, mark: string, signal: AbortSignal): Promise<void> {
    const { terminals } = this.options;
    const began = performance.now();
    let idle = 0;
    for (let wait = FIRST_LOOK_MS; ; wait = Math.min(wait * 1.5, LONGEST_LOOK_MS)) {
      await pause(wait, null, { signal });
      const text = await pane.text(NEAR_LINES);
      const end = endIn(text, mark);
      if (end && text.slice(end.index + end[0].length).trim() !== '') return;
      if (wait < LONGEST_LOOK_MS) continue;
      if (end) return; // a shell without a prompt
      const open = await this.open(id);
      if (!open) throw new Error('the shell has ended');
      idle = open.session.prompting ? idle + 1 : 0;
      if (idle < MOST_IDLE) continue;
      if (terminals.typedIn(id, performance.now() - began))
        throw new Error('the person has stopped it there: see "read"');
      await pane.press('C-c'); // it may wait for the rest of a command
      throw new Error('it was stopped there, or is no whole command: see "read"');
    }
  }

  /** The card's terminal, when its shell waits for a command and the person types nothing. */
  private async prompt(id: string, signal: AbortSignal): Promise<Open> {
    const { terminals } = this.options;
    const isNew = await this.wake(id);
    for (const began = performance.now(); ; await pause(LOOK_MS, null, { signal })) {
      const open = await this.open(id);
      const isTyping = terminals.typedIn(id, TYPING_MS);
      if (open?.session.prompting && !isTyping) return open;
      if (open?.session.agent) throw new Error('an agent runs there: see "tell"');
      if (performance.now() - began < (isNew || isTyping ? PROMPT_MS : BUSY_MS)) continue;
      if (isTyping) throw new Error(TYPING);
      if (!open) throw new Error(NO_TMUX);
      throw new Error(
        `${open.session.command} runs there: "read" shows it, "key" answers it, "run --apart" goes around it`,
      );
    }
  }
}

const endIn = (text: string, mark: string): RegExpExecArray | null =>
  new RegExp(`\\[Kestrun\\] ${mark} (\\d+)`).exec(text);

/** `typed`: how the typed line ends. A narrow terminal may have broken it, and behind a long one a shell leaves old letters. */
function outcomeIn(text: string, mark: string, typed: string): Outcome {
  const end = endIn(text, mark)!;
  const letters = [...typed].map((letter) => letter.replace(/[$?"]/, '\\$&'));
  const begin = new RegExp(`${letters.join('\\n?')}.*\\n`).exec(text);
  const out = text.slice(begin ? begin.index + begin[0].length : 0, end.index).replace(/ +$/gm, '');
  return { out: begin ? out : `[what came before is no longer there]\n${out}`, code: Number(end[1]) };
}
