// What Codex tells of itself, as the page reads it.
import type { ChatInfo, ChatLimit, ChatModel } from '../../../shared/chat.ts';
import { fieldsOf, isRecord, type Fields } from '../../../shared/validate.ts';
import { CODEX_MODES, isCodexMode, type Choices } from '../../agents/choices.ts';
import { records, someText } from '../loose.ts';

/** Nearly: a month counts as one too. */
const WEEK_MINUTES = 10_000;

/** As a turn names what it may touch: "read-only" is "readOnly" there. */
const policy = (sandbox: string): string => sandbox.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());

export const CODEX_INFO: ChatInfo = {
  agent: 'codex',
  customModels: true,
  modelsReload: true,
  modes: Object.keys(CODEX_MODES),
  commands: [{ name: 'compact', action: 'compact' }],
};

/** What a conversation is begun or taken up with; nothing for what the person has not chosen. */
export function threadParams({ model, effort, mode }: Choices): Fields {
  // An unknown or absent mode leaves both values undefined, and the spread below then drops
  // sandbox and approvalPolicy together.
  const { sandbox, approval } = isCodexMode(mode) ? CODEX_MODES[mode] : {};
  return {
    ...(model && { model }),
    ...(effort && { config: { model_reasoning_effort: effort } }),
    ...(sandbox && { sandbox, approvalPolicy: approval }),
  };
}

/** The same for a turn and those after it. */
export function turnParams({ model, effort, mode }: Choices): Fields {
  const { sandbox, approval } = isCodexMode(mode) ? CODEX_MODES[mode] : {};
  // A turn takes the same choices in another shape: effort stands at the top instead of under
  // config, and the sandbox is an object whose type is the camel-case name.
  return {
    ...(model && { model }),
    ...(effort && { effort }),
    ...(sandbox && { sandboxPolicy: { type: policy(sandbox) }, approvalPolicy: approval }),
  };
}

/** The answer that begins or takes up a conversation. */
export function threadInfo({ thread, model, cwd, reasoningEffort, sandbox }: Fields): ChatInfo {
  const { type } = fieldsOf(sandbox);
  // Runs turnParams backwards: each mode's sandbox name is converted and compared with the type in
  // the answer. Approval is not compared, so the first mode with that sandbox wins; with no match,
  // permissionMode is left out.
  const [mode] = Object.entries(CODEX_MODES).find((one) => policy(one[1].sandbox) === type) ?? [];
  // The two lists are matched by position, so a field added to one needs its place in the other.
  const [id, name, folder, effort] = [fieldsOf(thread).id, model, cwd, reasoningEffort].map(someText);
  return {
    ...(id && { sessionID: id }),
    ...(name && { model: name, currentModel: name }),
    ...(folder && { cwd: folder }),
    ...(effort && { effort }),
    ...(mode && { permissionMode: mode }),
  };
}

export function modelsIn(data: unknown): ChatModel[] {
  return records(data).flatMap((model): ChatModel[] => {
    const value = someText(model.model) ?? someText(model.id);
    // An empty array makes flatMap drop the entry. Only a literal true hides a model; a missing
    // flag keeps it.
    if (!value || model.hidden === true) return [];
    const efforts = records(model.supportedReasoningEfforts).flatMap((one) => someText(one.reasoningEffort) ?? []);
    const [detail, defaultEffort] = [someText(model.description), someText(model.defaultReasoningEffort)];
    return [
      {
        value,
        name: someText(model.displayName) ?? value,
        ...(detail && { detail }),
        ...(efforts.length > 0 && { efforts }),
        ...(defaultEffort && { defaultEffort }),
      },
    ];
  });
}

export function limitsIn({ rateLimits }: Fields): ChatInfo {
  const { primary, secondary, planType } = fieldsOf(rateLimits);
  // A missing window is no record and falls out here; one without a numeric usedPercent falls out
  // below.
  const limits = [primary, secondary].filter(isRecord).flatMap((limit): ChatLimit[] => {
    const { usedPercent, windowDurationMins: minutes, resetsAt } = limit;
    if (typeof usedPercent !== 'number') return [];
    // Multiplied by 1000, as from seconds to milliseconds. Without a number this is false, and
    // spreading false adds no field.
    const reset = typeof resetsAt === 'number' && { resetsAt: resetsAt * 1000 };
    return [{ ...spanOf(Number(minutes)), share: usedPercent / 100, ...reset }];
  });
  const plan = someText(planType);
  // A window of 300 minutes becomes 5 hours and is the one found here. Its share may be 0, so the
  // result is checked against undefined below, not for truth.
  const window = limits.find(({ hours }) => hours === 5)?.share;
  return {
    ...(limits.length > 0 && { limits }),
    ...(window !== undefined && { usageWindow: window }),
    ...(plan && { subscription: plan }),
  };
}

function spanOf(minutes: number): Pick<ChatLimit, 'span' | 'hours'> {
  // Written as a negation so that NaN, which Number gives for a missing duration, lands here too;
  // a test for "at most 0" would let it through.
  if (!(minutes > 0)) return { span: 'other' };
  // For example, 10080 minutes is a week, while 300 gives 5 hours.
  return minutes >= WEEK_MINUTES ? { span: 'week' } : { span: 'hours', hours: Math.round(minutes / 60) };
}
