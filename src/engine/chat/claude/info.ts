// What Claude Code tells of itself, as the page reads it.
import type { ChatCommand, ChatContextPart, ChatInfo, ChatLimit, ChatModel } from '../../../shared/chat.ts';
import { fieldsOf, isRecord, type Fields } from '../../../shared/validate.ts';
import { given, records, someNumber, someText, texts } from '../loose.ts';

/** The answer to `initialize`. */
export function startInfo({ commands, models, account }: Fields): ChatInfo {
  const { subscriptionType, apiKeySource } = fieldsOf(account);
  return given<ChatInfo>({
    models: modelsIn(models),
    commands: commandsIn(commands),
    subscription: someText(subscriptionType)
      ?.toLowerCase()
      .replace(/^claude\s+/, ''),
    apiKeySource: someText(apiKeySource),
  });
}

/**
 * An entry without a usable `value` is dropped, since the value is what identifies a model and
 * also stands in for a missing display name. When nothing usable remains the result is undefined,
 * not an empty list.
 */
export function modelsIn(models: unknown): ChatModel[] | undefined {
  const found = records(models).flatMap((model): ChatModel[] => {
    const value = someText(model.value);
    if (!value) return [];
    const efforts = texts(model.supportedEffortLevels);
    return [
      given<ChatModel>({
        value,
        name: someText(model.displayName) ?? value,
        detail: someText(model.description),
        disabled: model.disabled === true || undefined,
        efforts: efforts.length > 0 ? efforts : undefined,
        fast: model.supportsFastMode === true || undefined,
        resolved: someText(model.resolvedModel),
      }),
    ];
  });
  return found.length > 0 ? found : undefined;
}

/** Summarizing has its own place in the page. */
function commandsIn(commands: unknown): ChatCommand[] {
  return records(commands).flatMap((command): ChatCommand[] => {
    // The leading slash goes, so '/compact' and 'compact' both give the name that is compared with
    // 'compact' below to choose the action.
    const name = someText(command.name)?.replace(/^\//, '');
    if (!name) return [];
    const aliases = texts(command.aliases);
    return [
      given<ChatCommand>({
        name,
        detail: someText(command.menuDescription) ?? someText(command.description),
        hint: someText(command.argumentHint),
        aliases: aliases.length > 0 ? aliases : undefined,
        action: name === 'compact' ? 'compact' : undefined,
      }),
    ];
  });
}

/** The message with which each turn begins. */
export function turnInfo(record: Fields, { models = [], currentModel }: ChatInfo): ChatInfo {
  const model = someText(record.model);
  // A turn may name the model by the value it was chosen with or by the one that value resolves
  // to. With a model of value 'a' that resolves to 'a-1', a turn naming 'a-1' keeps `model` as
  // 'a-1' but sets `currentModel` to 'a'. A model not in the list leaves the earlier
  // `currentModel` standing.
  const known = models.find(({ value, resolved }) => value === model || resolved === model);
  return given<ChatInfo>({
    cwd: someText(record.cwd)?.replace(/(?<=.)\/$/, ''),
    sessionID: someText(record.session_id),
    apiKeySource: someText(record.apiKeySource),
    permissionMode: someText(record.permissionMode),
    terminalCommands: texts(record.terminal_slash_commands),
    fastMode: someText(record.fast_mode_state),
    model,
    currentModel: known?.value ?? currentModel,
  });
}

/** The answer to `get_context_usage`. */
export function contextInfo(usage: Fields): ChatInfo {
  const parts = records(usage.categories).flatMap(({ name, tokens, isDeferred }): ChatContextPart[] => {
    // Free space is not a part of what fills the context, so it is left out along with entries
    // that lack a name or a count.
    if (typeof name !== 'string' || typeof tokens !== 'number' || name === 'Free space') return [];
    // These names are compared exactly. Any other category counts as used unless it is marked as
    // deferred.
    const isFree = isDeferred === true || name === 'Autocompact buffer';
    return [{ name, tokens, kind: isFree ? 'reserved' : 'used' }];
  });
  // Only an explicit false hides the threshold; when the flag is missing, the threshold is still
  // told.
  const threshold = usage.isAutoCompactEnabled === false ? undefined : someNumber(usage.autoCompactThreshold);
  return given<ChatInfo>({
    contextUsed: someNumber(usage.totalTokens),
    contextWindow: someNumber(usage.rawMaxTokens) ?? someNumber(usage.maxTokens),
    autoCompactAt: threshold,
    contextParts: parts.length > 0 ? parts : undefined,
  });
}

/** What the last answer's question held is what the context holds now. */
export function contextUsed(usage: Fields): number | undefined {
  // The API counts cached input apart from `input_tokens`, so all three inputs are needed for the
  // size of the question; the output joins the context after it. For example 10 + 5000 + 200 + 90
  // gives 5300.
  const counts = ['input_tokens', 'cache_read_input_tokens', 'cache_creation_input_tokens', 'output_tokens'];
  const sum = counts.reduce((total, name) => total + (someNumber(usage[name]) ?? 0), 0);
  // No counts at all means unknown, not an empty context.
  return sum > 0 ? sum : undefined;
}

/** The total that comes with it counts on from one start to the next. */
export function turnCost({ model_usage_since_last_result: usage }: Fields): number | undefined {
  // Undefined means that no cost was told, whereas an empty record below gives a cost of 0.
  if (!isRecord(usage)) return undefined;
  // The record holds one entry per model, so a turn that used two models at 0.02 and 0.01 costs
  // 0.03. An entry without a cost adds nothing.
  return Object.values(usage).reduce<number>((sum, one) => sum + (someNumber(fieldsOf(one).costUSD) ?? 0), 0);
}

/**
 * Span and name together tell one limit from another; `limitInfo` replaces an earlier limit by
 * comparing just these two.
 */
type LimitKind = Pick<ChatLimit, 'span' | 'hours' | 'name'>;

const LIMITS: Readonly<Record<string, LimitKind>> = {
  five_hour: { span: 'hours', hours: 5 },
  seven_day: { span: 'week' },
  seven_day_opus: { span: 'week', name: 'Opus' },
  seven_day_sonnet: { span: 'week', name: 'Sonnet' },
  overage: { span: 'extra' },
};

/** The answer to `get_usage`. */
export function usageInfo({ rate_limits: limits }: Fields, info: ChatInfo): ChatInfo {
  // Each step hands `limitInfo` the limits gathered so far, laid over those in `info`. Without
  // `told` in that mix each step would start again from the old list, and only the last limit
  // would be new. Types that `LIMITS` does not know are passed over here, although `limitInfo`
  // itself accepts them.
  return Object.entries(fieldsOf(limits)).reduce<ChatInfo>((told, [rateLimitType, limit]) => {
    const { utilization, resets_at: reset } = fieldsOf(limit);
    // `limitInfo` expects seconds and multiplies by 1000, so a date in text is brought to seconds
    // first: one minute past the epoch parses to 60000 and becomes 60.
    const resetsAt = typeof reset === 'string' ? Date.parse(reset) / 1000 : reset;
    const one = { rateLimitType, utilization, resetsAt };
    return {
      ...told,
      ...(Object.hasOwn(LIMITS, rateLimitType) && limitInfo({ rate_limit_info: one }, { ...info, ...told })),
    };
  }, {});
}

export function limitInfo({ rate_limit_info: told }: Fields, { limits = [] }: ChatInfo): ChatInfo {
  const { rateLimitType, utilization, resetsAt } = fieldsOf(told);
  const type = someText(rateLimitType);
  const used = someNumber(utilization);
  // Without a type or a utilization nothing is returned, so merging the result leaves the earlier
  // limits as they were.
  if (!type || used === undefined) return {};
  // An unknown type carries its own name, which keeps two unknown types from replacing each other.
  const kind = LIMITS[type] ?? { span: 'other', name: type };
  // A value above 1 is read as a percentage: 42 becomes 0.42, while 0.42 stays as it is.
  const share = used > 1 ? used / 100 : used;
  const seconds = someNumber(resetsAt);
  const limit = given<ChatLimit>({ ...kind, share, resetsAt: seconds === undefined ? undefined : seconds * 1000 });
  // The newer state of the same limit takes the place of the older one and moves to the end. A
  // week for 'Opus' and a week without a name differ in name, so both stay.
  const others = limits.filter(({ span, name }) => span !== kind.span || name !== kind.name);
  return { limits: [...others, limit], ...(type === 'five_hour' && { usageWindow: share }) };
}
