// What an agent's steps are, for the one line that stands for several of them.
import type { ChatActivity, ChatSteps, ChatTool } from '../../shared/chat.ts';
import { fieldsOf } from '../../shared/validate.ts';

type Kind = ChatSteps['kind'];

const KINDS: Readonly<Record<string, Kind>> = {
  Read: 'read',
  LS: 'read',
  ImageView: 'look',
  Edit: 'edit',
  MultiEdit: 'edit',
  NotebookEdit: 'edit',
  Patch: 'edit',
  Write: 'write',
  Bash: 'run',
  BashOutput: 'run',
  Monitor: 'run',
  Glob: 'search',
  Grep: 'search',
  WebSearch: 'search',
  WebFetch: 'open',
};

/** The same file read twice is one file; the same command run twice are two runs. */
const ABOUT_FILES: ReadonlySet<Kind> = new Set(['read', 'look', 'edit', 'write']);

const LONGEST_NAME = 60;

export const stepKind = (tool: string): Kind => (Object.hasOwn(KINDS, tool) ? KINDS[tool]! : 'use');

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

export function stepsDone(tools: readonly ChatTool[]): ChatSteps[] {
  const subjects = new Map<Kind, string[]>();
  for (const tool of tools.filter(isStep)) {
    const kind = stepKind(tool.name);
    subjects.set(kind, [...(subjects.get(kind) ?? []), stepSubject(tool)]);
  }
  return [...subjects].map(([kind, all]) => {
    const files = ABOUT_FILES.has(kind) ? new Set(all) : null;
    const [subject] = files?.size === 1 ? files : [];
    return { kind, count: files?.size ?? all.length, ...(subject !== undefined && { subject }) };
  });
}

/** An agent that only looks for a tool has not done anything with it yet. */
export const isStep = ({ name }: Pick<ChatTool, 'name'>): boolean => name !== 'ToolSearch';

export const activityOf = (tool: ChatTool): ChatActivity =>
  isStep(tool) ? { kind: stepKind(tool.name), subject: stepSubject(tool) } : { kind: 'think' };
