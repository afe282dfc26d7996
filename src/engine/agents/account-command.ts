// How an agent is told which account it runs in.
import type { VertexProject } from '../../shared/agent-accounts.ts';
import type { CodingAgent } from '../../shared/coding-agents.ts';
import type { Machine } from '../terminals/machine.ts';
import { FOLDER_VARIABLE } from './account-folders.ts';
import type { StoredAccount } from './accounts.ts';
import { agentCommand, startedCommand } from './agent-arguments.ts';
import { KEY_VARIABLE, printsKey } from './key-hand-over.ts';

/** Each of these would win over the account's own login, and something else would be billed. */
const RIVALS = ['ANTHROPIC_API_KEY', 'ANTHROPIC_AUTH_TOKEN', 'CLAUDE_CODE_USE_VERTEX', 'CLAUDE_CODE_USE_BEDROCK'];

/** The agents ask for the key in their own ways. */
const WITH_KEY: Readonly<Record<StoredAccount['agent'], (machine: Machine) => readonly string[]>> = {
  claude: (machine) => ['--settings', JSON.stringify({ apiKeyHelper: printsKey(machine) })],
  codex: () => [
    ...['-c', 'model_provider="openai-key"', '-c'],
    `model_providers.openai-key={name="OpenAI",base_url="https://api.openai.com/v1",wire_api="responses",env_key="${KEY_VARIABLE}"}`,
  ],
};

const inProject = ({ project, region, credentialPath }: VertexProject): string[] => [
  'CLAUDE_CODE_USE_VERTEX=1',
  `ANTHROPIC_VERTEX_PROJECT_ID=${project}`,
  ...(region ? [`CLOUD_ML_REGION=${region}`] : []), // the person's own otherwise
  ...(credentialPath ? [`GOOGLE_APPLICATION_CREDENTIALS=${credentialPath}`] : []),
];

function variables({ agent, folder, kind, vertex }: StoredAccount): string[] {
  const ownFolder = `${FOLDER_VARIABLE[agent]}=${folder}`;
  if (agent === 'codex') return [ownFolder];
  const unset = kind === 'subscription' || kind === 'apiKey' ? RIVALS.flatMap((name) => ['-u', name]) : [];
  return [...unset, ownFolder, ...(vertex ? inProject(vertex) : [])];
}

/** The variables are set after the shell's start-up files, which may set them too. */
export function commandIn(
  machine: Machine,
  account: StoredAccount | undefined,
  agent: CodingAgent,
  conversation: string | null,
  options: readonly string[],
): readonly string[] {
  const keyed = account?.kind === 'apiKey' ? WITH_KEY[account.agent](machine) : [];
  return inAccount(account, startedCommand(machine, agentCommand(agent, conversation, [...keyed, ...options])));
}

export const inAccount = (account: StoredAccount | undefined, command: readonly string[]): readonly string[] =>
  account ? ['env', ...variables(account), ...command] : command;
