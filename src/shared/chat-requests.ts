// What an agent asks of the person: leave to use a tool, or an answer to its questions.

export interface ChatRequest {
  readonly id: string;
  readonly kind: 'permission' | 'question';
  readonly toolName: string;
  /** The name of a tool that the page does not know. */
  readonly title?: string;
  readonly input: Readonly<Record<string, unknown>>;
  readonly reason?: string;
  readonly suggestions?: readonly ChatSuggestion[];
  /** The item of the tool that waits. */
  readonly toolUseID?: string;
}

/** An element of `questions` in the input of a question request. */
export interface ChatQuestion {
  /** Unique within its request: the answer's key. */
  readonly question: string;
  readonly header?: string;
  readonly multiSelect?: boolean;
  readonly options: readonly ChatQuestionOption[];
}

export interface ChatQuestionOption {
  readonly label: string;
  readonly description?: string;
  readonly preview?: string;
}

export interface ChatSuggestion {
  readonly label?: string;
  /** "session", "localSettings", "projectSettings" or "userSettings". */
  readonly destination?: string;
  /** "setMode", "addRules" or "addDirectories"; "session": the same may be done again until the agent ends. */
  readonly type: string;
  readonly mode?: string;
  /** "deny" for a rule that forbids. */
  readonly behavior?: string;
  readonly rules?: readonly ChatRule[];
  readonly directories?: readonly string[];
}

export interface ChatRule {
  readonly toolName: string;
  readonly ruleContent?: string;
}
