// What Codex asks of the person.
import type { ChatRequest } from '../../../shared/chat.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import type { RequestAnswer } from '../driver.ts';
import { commandIn } from './items.ts';
import { records, text } from '../loose.ts';

/**
 * Kept whole while the person decides: the answer goes back under the very `id` that came, string
 * or number, and its shape depends on `method` and `params`.
 */
export interface Asked {
  readonly id: string | number;
  readonly method: string;
  readonly params: Fields;
}

/** Questions that the next message answers. */
export const QUESTIONS = 'questions';

/**
 * The one suggestion offered here, so answerFor need not look into it: that one was chosen is
 * enough for "acceptForSession".
 */
const FOR_SESSION = { type: 'session' } as const;

/** null for a question that has no card. `changes`: those of the item that waits. */
export function requestOf({ id, method, params }: Asked, changes: unknown): ChatRequest | null {
  const [reason, toolUseID] = [text(params.reason), text(params.itemId)];
  const request = { id: String(id), ...(reason && { reason }), ...(toolUseID && { toolUseID }) };
  switch (method) {
    case 'item/commandExecution/requestApproval': {
      const input = { command: commandIn(text(params.command)) };
      return { ...request, kind: 'permission', toolName: 'Bash', input, suggestions: [FOR_SESSION] };
    }
    case 'item/fileChange/requestApproval':
      // The changes are handed in by the caller, which takes them from the item on the page.
      return { ...request, kind: 'permission', toolName: 'Patch', input: { changes }, suggestions: [FOR_SESSION] };
    case 'item/permissions/requestApproval':
      // No suggestion is offered, since a grant is answered with the scope of one turn.
      return { ...request, kind: 'permission', toolName: 'Permissions', input: fieldsOf(params.permissions) };
    case 'item/tool/requestUserInput': {
      // A question without options gets an empty list, so that the card has a list in each case.
      const questions = records(params.questions).map((question) => ({ ...question, options: question.options ?? [] }));
      return { ...request, kind: 'question', toolName: 'AskUserQuestion', input: { questions } };
    }
    default:
      // The driver refuses such a request, so Codex is not left waiting for it.
      return null;
  }
}

/** The questions with their answers, as the person would write them. */
export const answersAsText = (answers: Readonly<Record<string, string>>): string =>
  Object.entries(answers)
    .map(([question, answer]) => `${question}\n${answer}`)
    .join('\n\n');

export function answerFor({ method, params }: Asked, answer: RequestAnswer): Fields {
  if (method === 'item/tool/requestUserInput') {
    const answers = answer.kind === 'answer' ? answer.answers : {};
    const given = records(params.questions).flatMap(({ id, question }) => {
      // The person's answers are filed under the question's words, but Codex wants them under its
      // id. With the question "Which?" of id "q1", { "Which?": "B" } becomes { q1: { answers:
      // ["B"] } }. Questions without an answer are left out.
      const said = answers[text(question)];
      return said === undefined ? [] : [[text(id), { answers: [said] }]];
    });
    return { answers: Object.fromEntries(given) as Fields };
  }
  const isAllowed = answer.kind === 'allow';
  if (method === 'item/permissions/requestApproval') {
    // There is no word for a refusal here: it is a grant of nothing, with empty permissions.
    return { permissions: isAllowed ? fieldsOf(params.permissions) : {}, scope: 'turn' };
  }
  if (!isAllowed) return { decision: 'decline' };
  return { decision: answer.suggestion === undefined ? 'accept' : 'acceptForSession' };
}
