// What Claude Code asks of the person before it uses a tool.
import type { ChatRequest, ChatSuggestion } from '../../../shared/chat.ts';
import { REFUSALS } from '../../../shared/refusals.ts';
import { fieldsOf, isRecord, type Fields } from '../../../shared/validate.ts';
import { clippedInput } from '../clipped.ts';
import type { RequestAnswer } from '../driver.ts';
import { someText } from '../loose.ts';

/**
 * The input is clipped for the page, so this request cannot serve to build the reply. Whoever
 * calls this must keep `asked` as it came and hand it to `permissionFor`.
 */
export function requestOf(id: string, asked: Fields): ChatRequest {
  // A missing tool name becomes an empty string, and the request is then an ordinary permission.
  const toolName = someText(asked.tool_name) ?? '';
  const [title, reason, toolUseID] = [asked.display_name, asked.decision_reason, asked.tool_use_id].map(someText);
  const suggestions = Array.isArray(asked.permission_suggestions) ? asked.permission_suggestions.filter(isRecord) : [];
  return {
    id,
    kind: toolName === 'AskUserQuestion' ? 'question' : 'permission',
    toolName,
    input: clippedInput(fieldsOf(asked.input)),
    ...(title && { title }),
    ...(reason && { reason }),
    ...(toolUseID && { toolUseID }),
    ...(suggestions.length > 0 && { suggestions: suggestions as unknown as ChatSuggestion[] }),
  };
}

/** `asked`: the request as the agent made it. */
export function permissionFor(asked: Fields, answer: RequestAnswer): Fields {
  // The denial always carries a message; without one from the person, the standard refusal is
  // sent.
  if (answer.kind === 'deny') return { behavior: 'deny', message: answer.message ?? REFUSALS.permission };
  // Taken from the agent's own request, not from the clipped copy that the page shows, so that the
  // tool runs with its whole input.
  const input = fieldsOf(asked.input);
  // The answers are added beside the original fields, so the questions go back to the tool
  // together with them.
  if (answer.kind === 'answer') return { behavior: 'allow', updatedInput: { ...input, answers: answer.answers } };
  const suggestions = Array.isArray(asked.permission_suggestions) ? asked.permission_suggestions : [];
  const chosen: unknown = answer.suggestion === undefined ? undefined : suggestions[answer.suggestion];
  return { behavior: 'allow', updatedInput: input, ...(isRecord(chosen) && { updatedPermissions: [chosen] }) };
}
