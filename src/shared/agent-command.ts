// Recognises the command line that starts or resumes a coding agent, as a person pastes it. Recognition is strict: a
// line with anything that a shell would act on, or in any other form than these, is a command of its own.

export type LineAgent = 'claude' | 'codex' | 'cursor' | 'antigravity';

export type AgentStart =
  | { readonly kind: 'new' }
  /** The folder's last conversation. */
  | { readonly kind: 'last' }
  | { readonly kind: 'conversation'; readonly id: string };

export interface AgentLine {
  readonly agent: LineAgent;
  readonly start: AgentStart;
}

const SHELL_SYNTAX = /[;|&<>$`\\(){}*?#\n]/;

/** Splits as a shell would; none for a line that a shell would do more with than split. */
export function words(line: string): string[] | undefined {
  const found: string[] = [];
  let word: string | undefined;
  let quote: string | undefined;
  for (const character of line.trim()) {
    if (quote !== undefined) {
      if (character === quote) quote = undefined;
      else if (quote === '"' && /[$`\\]/.test(character)) return undefined;
      else word += character;
    } else if (character === "'" || character === '"') {
      quote = character;
      word ??= '';
    } else if (character === ' ' || character === '\t') {
      if (word !== undefined) found.push(word);
      word = undefined;
    } else if (SHELL_SYNTAX.test(character)) {
      return undefined;
    } else {
      word = (word ?? '') + character;
    }
  }
  if (quote !== undefined) return undefined;
  if (word !== undefined) found.push(word);
  return found.length > 0 ? found : undefined;
}

export function conversationID(word: string): string | undefined {
  return /^[A-Za-z0-9][A-Za-z0-9._:-]{0,199}$/.test(word) ? word : undefined;
}

interface Program {
  readonly agent: LineAgent;
  /** The whole arguments that continue the last conversation, each joined by blanks. */
  readonly last: readonly string[];
  /** The words before an id that stands alone. */
  readonly resume: readonly string[];
  /** The option that may carry its id behind "=". */
  readonly option?: string;
}

const cursor: Program = {
  agent: 'cursor',
  last: ['--continue', 'resume'],
  resume: ['--resume'],
  option: '--resume=',
};

const PROGRAMS: ReadonlyMap<string, Program> = new Map([
  [
    'claude',
    { agent: 'claude', last: ['--continue', '-c'], resume: ['--resume', '-r'], option: '--resume=' } satisfies Program,
  ],
  ['codex', { agent: 'codex', last: ['resume --last'], resume: ['resume'] } satisfies Program],
  ['cursor-agent', cursor],
  ['agent', cursor],
  [
    'agy',
    {
      agent: 'antigravity',
      last: ['-c', '--continue'],
      resume: ['--conversation'],
      option: '--conversation=',
    } satisfies Program,
  ],
]);

function startOf(program: Program, args: readonly string[]): AgentStart | undefined {
  const [first, second] = args;
  if (first === undefined) return { kind: 'new' };
  if (program.last.some((form) => form === args.join(' ') && form.split(' ').length === args.length)) {
    return { kind: 'last' };
  }
  let id: string | undefined;
  if (args.length === 1 && program.option && first.startsWith(program.option)) id = first.slice(program.option.length);
  else if (args.length === 2 && program.resume.includes(first)) id = second;
  return id !== undefined && conversationID(id) !== undefined ? { kind: 'conversation', id } : undefined;
}

export function parseAgentLine(line: string): AgentLine | undefined {
  const [name = '', ...args] = words(line) ?? [];
  const program = PROGRAMS.get(name);
  const start = program && startOf(program, args);
  return start && { agent: program.agent, start };
}

/** The conversation that a pasted text names: a resuming command line, or the bare id. */
export function pastedConversation(text: string): string | undefined {
  const line = parseAgentLine(text);
  if (line) return line.start.kind === 'conversation' ? line.start.id : undefined;
  const split = words(text);
  return split?.length === 1 ? conversationID(split[0]!) : undefined;
}
