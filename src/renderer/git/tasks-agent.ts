/** Who writes commit messages when the engine has an agent for such tasks. */
export interface TasksAgentHook {
  using(): string | null;
  /** Shows where the person chooses another one. */
  change(): void;
}
