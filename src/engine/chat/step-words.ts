// What an agent's steps are called in the one line that stands for several of them. Always in Portuguese: the engine does
// not know the window's language.
import { capital } from '../../shared/capital.ts';
import type { ChatActivity, ChatTool } from '../../shared/chat.ts';
import { fieldsOf } from '../../shared/validate.ts';

/** What is counted together. */
export interface StepKind {
  readonly activity: ChatActivity['kind'];
  /** One of them that is known by name, such as a file. */
  readonly one: string;
  /** `#` stands for the number. */
  readonly some: string;
  readonly single: string;
  /** While it runs. */
  readonly now: string;
}

const kind = (activity: StepKind['activity'], one: string, single: string, some: string, now: string): StepKind => ({
  ...{ activity, one, single, some, now },
});

const READ = kind('read', 'leu', 'leu 1 arquivo', 'leu # arquivos', 'lendo');
const LOOK = kind('look', 'viu', 'viu 1 imagem', 'viu # imagens', 'vendo');
const EDIT = kind('edit', 'editou', 'editou 1 arquivo', 'editou # arquivos', 'editando');
const WRITE = kind('write', 'escreveu', 'escreveu 1 arquivo', 'escreveu # arquivos', 'escrevendo');
const RUN = kind('run', 'rodou', 'rodou 1 comando', 'rodou # comandos', 'rodando');
const SEARCH = kind('search', 'buscou', 'fez 1 busca', 'fez # buscas', 'buscando');
const WEB = kind('open', 'abriu', 'abriu 1 página', 'abriu # páginas', 'abrindo');
const OTHER = kind('use', 'usou', 'usou 1 ferramenta', 'usou # ferramentas', 'usando');

const KINDS: Readonly<Record<string, StepKind>> = {
  Read: READ,
  LS: READ,
  ImageView: LOOK,
  Edit: EDIT,
  MultiEdit: EDIT,
  NotebookEdit: EDIT,
  Patch: EDIT,
  Write: WRITE,
  Bash: RUN,
  BashOutput: RUN,
  Monitor: RUN,
  Glob: SEARCH,
  Grep: SEARCH,
  WebSearch: SEARCH,
  ToolSearch: SEARCH,
  WebFetch: WEB,
};

const LONGEST_NAME = 60;

export const stepKind = ({ name }: ChatTool): StepKind => (Object.hasOwn(KINDS, name) ? KINDS[name]! : OTHER);

/** What the step is about, in a few words: a file's name, a command's first line. */
export function stepSubject({ name, input }: ChatTool): string {
  const changes = Array.isArray(input.changes) ? input.changes.map((change) => fieldsOf(change).path) : [];
  const path = input.file_path ?? input.notebook_path ?? (changes.length === 1 ? changes[0] : undefined);
  const isFile = typeof path === 'string';
  const text = [path, input.command, input.pattern, input.query, input.url].find((value) => typeof value === 'string');
  const [line = ''] = String(text ?? name.replace(/^mcp__.*?__/, '')).split('\n');
  const short = isFile ? (line.split(/[\\/]/).findLast((part) => part !== '') ?? line) : line;
  return short.length > LONGEST_NAME ? `${short.slice(0, LONGEST_NAME)}…` : short;
}

const inWords = (parts: readonly string[]): string =>
  parts.length < 2 ? (parts[0] ?? '') : `${parts.slice(0, -1).join(', ')} e ${parts.at(-1)}`;

/** What the steps did, as one phrase that begins with a capital. */
export function stepsLabel(tools: readonly ChatTool[]): string {
  const counted = new Map<StepKind, Set<string>>();
  const calls = new Map<StepKind, number>();
  for (const tool of tools) {
    const of = stepKind(tool);
    counted.set(of, (counted.get(of) ?? new Set()).add(stepSubject(tool)));
    calls.set(of, (calls.get(of) ?? 0) + 1);
  }
  const parts = [...counted].map(([of, subjects]) => {
    // the same file read twice is one file; the same command run twice are two runs
    const count = [READ, LOOK, EDIT, WRITE].includes(of) ? subjects.size : calls.get(of)!;
    if (count > 1) return of.some.replace('#', String(count));
    return [READ, EDIT, WRITE].includes(of) ? `${of.one} ${[...subjects][0]}` : of.single;
  });
  return capital(inWords(parts));
}

/** What a step does now, in lower case. */
export const stepNow = (tool: ChatTool): string => `${stepKind(tool).now} ${stepSubject(tool)}`;

export const activityOf = (tool: ChatTool): ChatActivity => ({
  kind: stepKind(tool).activity,
  subject: stepSubject(tool),
});
