export { AgentCommands } from './agent-commands.ts';
export { cloudArea } from './area.ts';
export { CloudAccounts } from './cloud-accounts.ts';
export { CloudTools } from './tools.ts';
