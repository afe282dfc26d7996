// Which cards wait for the person or work, and what the engine asks the window to do about it.

import type { ChatActivity } from './chat-status.ts';
import { arr, fieldsOf, groupMap, num, obj, optStr, ProtocolError, str, strings } from './validate.ts';

/** A card that waits for the person, or has finished. */
export interface AttentionItem {
  readonly kind: 'asking' | 'done';
  readonly node: string;
  readonly workspace: string;
  readonly reason: string;
  readonly text: string;
  /** ISO time */
  readonly since: string;
}

/** What a working chat card does. */
export interface WorkStatus {
  /** "workflow", "activity", "agents" or "background"; any other: it works. */
  readonly kind: string;
  readonly activity?: ChatActivity;
  readonly done?: number;
  readonly total?: number;
  readonly count?: number;
}

/** What runs in the agents' cards now. */
export interface Work {
  readonly cards: readonly string[];
  readonly groups: readonly string[];
  readonly workspaces: readonly string[];
  /** Those whose agent waits for an answer, whether or not the person has seen it. */
  readonly asking?: readonly string[];
  /** ISO times by card id. */
  readonly since?: Readonly<Record<string, string>>;
  /** Of all chats in the middle of something, also of those that wait for an answer. */
  readonly status?: Readonly<Record<string, WorkStatus>>;
}

export type Effect =
  | {
      readonly kind: 'notify';
      readonly title: string;
      readonly body: string;
      readonly node: string | null;
      readonly workspace: string | null;
    }
  | { readonly kind: 'sound' }
  | { readonly kind: 'badge'; readonly count: number }
  | { readonly kind: 'unknown'; readonly name: string };

export function parseAttentionItem(value: unknown, path = 'item'): AttentionItem {
  const { kind, node, workspace, reason, text, since } = obj(value, path);
  return {
    kind: str(kind, `${path}.kind`) === 'done' ? 'done' : 'asking',
    node: str(node, `${path}.node`),
    workspace: str(workspace, `${path}.workspace`),
    reason: optStr(reason, `${path}.reason`) ?? '',
    text: optStr(text, `${path}.text`) ?? '',
    since: optStr(since, `${path}.since`) ?? '',
  };
}

export function parseAttention(value: unknown, path = 'attention'): AttentionItem[] {
  const { items } = obj(value, path);
  const list = items == null ? [] : arr(items, `${path}.items`);
  return list.map((item, index) => parseAttentionItem(item, `${path}.items[${index}]`));
}

function parseActivity(value: unknown): ChatActivity | null {
  const { kind, subject } = fieldsOf(value);
  if (typeof kind !== 'string') return null;
  return { kind: kind as ChatActivity['kind'], ...(typeof subject === 'string' && { subject }) };
}

/** Never throws: what one card does must not hide that the others work. */
function parseWorkStatus(value: unknown): WorkStatus | null {
  const { kind, activity, done, total, count } = fieldsOf(value);
  if (typeof kind !== 'string') return null;
  const doing = parseActivity(activity);
  return {
    kind,
    ...(doing && { activity: doing }),
    ...(typeof done === 'number' && { done }),
    ...(typeof total === 'number' && { total }),
    ...(typeof count === 'number' && { count }),
  };
}

export function parseWork(value: unknown, path = 'work'): Work {
  const { cards, groups, workspaces, asking, since, status } = obj(value, path);
  const work = {
    cards: strings(cards, `${path}.cards`),
    groups: strings(groups, `${path}.groups`),
    workspaces: strings(workspaces, `${path}.workspaces`),
    ...(asking != null && { asking: strings(asking, `${path}.asking`) }),
    ...(since != null && { since: groupMap(since, `${path}.since`) }),
  };
  if (status == null) return work;
  const entries = Object.entries(obj(status, `${path}.status`)).flatMap(([card, entry]) => {
    const read = parseWorkStatus(entry);
    return read ? [[card, read] as const] : [];
  });
  return { ...work, status: Object.fromEntries(entries) };
}

export function parseEffect(value: unknown, path = 'effect'): Effect {
  const effect = obj(value, path);
  const kind = str(effect.kind, `${path}.kind`);
  if (kind === 'notify') {
    return {
      kind,
      title: optStr(effect.title, `${path}.title`) ?? '',
      body: optStr(effect.body, `${path}.body`) ?? '',
      node: optStr(effect.node, `${path}.node`),
      workspace: optStr(effect.workspace, `${path}.workspace`),
    };
  }
  if (kind === 'sound') return { kind };
  if (kind === 'badge') {
    const count = num(effect.count, `${path}.count`);
    if (count < 0) throw new ProtocolError(`${path}.count: contagem negativa`);
    return { kind, count: Math.trunc(count) };
  }
  return { kind: 'unknown', name: kind };
}
