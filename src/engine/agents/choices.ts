// What the person has chosen for a card's agent. It holds when the agent starts again, in the terminal as in the chat.
import type { ChatInfo } from '../../shared/chat.ts';
import type { CodingAgent } from '../../shared/coding-agents.ts';

export interface Choices {
  readonly model?: string;
  readonly effort?: string;
  readonly mode?: string;
  /** When the mode was chosen, in milliseconds since 1970. */
  readonly modeAt?: number;
  readonly fast?: boolean;
}

/** Codex's modes: what a command may touch, and when Codex asks first. */
export const CODEX_MODES = {
  readOnly: { sandbox: 'read-only', approval: 'on-request' },
  workspace: { sandbox: 'workspace-write', approval: 'on-request' },
  fullAccess: { sandbox: 'danger-full-access', approval: 'never' },
} as const;

export const isCodexMode = (mode: string | undefined): mode is keyof typeof CODEX_MODES =>
  mode !== undefined && Object.hasOwn(CODEX_MODES, mode);

const LEVEL = /^[a-z]{1,20}$/;
/** Claude Code takes it only once it runs; in a terminal the person turns it on. */
export const ULTRACODE = 'ultracode';
const MODE = /^[A-Za-z]{1,40}$/;

/** As a chat's page shows them. */
export function shownChoices({ model, effort, mode, fast }: Choices, { models }: ChatInfo): Partial<ChatInfo> {
  return {
    ...(model && { model, currentModel: models?.find(({ value }) => value === model)?.value }),
    ...(effort && (effort === ULTRACODE ? { ultracode: true } : { effort, ultracode: false })),
    ...(mode && { permissionMode: mode }),
    ...(fast !== undefined && { fastMode: fast ? 'on' : 'off' }),
  };
}

/** Each value is one argument with its option, so that none can pass for another option. */
export function chosenOptions(agent: CodingAgent, { model, effort, mode }: Choices): string[] {
  const level = effort !== undefined && effort !== ULTRACODE && LEVEL.test(effort) ? effort : null;
  if (agent === 'claude') {
    return [
      ...(model ? [`--model=${model}`] : []),
      ...(level ? [`--effort=${level}`] : []),
      ...(mode && MODE.test(mode) && !isCodexMode(mode) ? [`--permission-mode=${mode}`] : []),
    ];
  }
  if (agent !== 'codex') return [];
  const { sandbox, approval } = isCodexMode(mode) ? CODEX_MODES[mode] : {};
  return [
    ...(model ? [`--model=${model}`] : []),
    ...(level ? ['-c', `model_reasoning_effort="${level}"`] : []),
    ...(sandbox ? [`--sandbox=${sandbox}`, `--ask-for-approval=${approval}`] : []),
  ];
}
